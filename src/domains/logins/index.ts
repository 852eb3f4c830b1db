export { SessionsContext, useSessionsApi } from './context.ts'
export type { SessionsApi } from './types.ts'
export { useSessionSync } from './use-session-sync.ts'
