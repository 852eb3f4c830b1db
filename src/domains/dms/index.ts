export { DmsContext, useDmsApi } from './context.ts'
export type { DmActions, DmSyncOptions, DmsApi, DmsState } from './types.ts'
export { useDmSync } from './use-dm-sync.ts'
