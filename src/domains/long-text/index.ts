export { LongTextContext, useLongTextApi, useLongTextSync } from './context.ts'
export type { LongTextApi } from './long-text-sync.ts'
