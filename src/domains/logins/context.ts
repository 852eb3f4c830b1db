import { createContext } from 'react'
import { useDomain } from '../../ground/gateway/slice.ts'
import type { SessionsApi } from './types.ts'

export const SessionsContext = createContext<SessionsApi | null>(null)

export const useSessionsApi = (): SessionsApi => useDomain(SessionsContext, 'useSessionsApi')
