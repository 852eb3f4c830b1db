export { SessionsContext, useSessionsApi } from './context.ts'
export type { SessionSyncOptions, SessionsApi } from './types.ts'
export { useSessionSync } from './use-session-sync.ts'
