export { SearchContext, useSearchApi, useSearchSync } from './context.ts'
export type { SearchApi, SearchStatus } from './search-sync.ts'
