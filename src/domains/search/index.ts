export { SearchContext, useSearchApi, useSearchSync } from './context.ts'
export type { SearchStatus } from './search-sync.ts'
