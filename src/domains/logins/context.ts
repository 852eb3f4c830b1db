/*
 * Ties the sessions API to a context and to the hook that reads it.
 */
import { domainContext, selectorHook } from '../../ground/gateway/slice.ts'
import type { SessionsApi } from './types.ts'

export const SessionsContext = domainContext<SessionsApi>('useSessionsApi')
export const useSessionsApi = selectorHook(SessionsContext)
