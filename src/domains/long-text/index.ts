export { LongTextContext, useLongTextApi, useLongTextSync } from './context.ts'
