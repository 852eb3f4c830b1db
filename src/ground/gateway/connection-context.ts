import { createContext } from 'react'
import type { IceServer } from '../../../shared/frames/index.ts'
import type { ConnectionState } from './connection.ts'
import { useDomain } from './slice.ts'

export interface ConnectionApi extends ConnectionState {
  getIceServers(): IceServer[]
  getSessionId(): string | null
}

export const ConnectionContext = createContext<ConnectionApi | null>(null)

export const useConnectionApi = (): ConnectionApi => useDomain(ConnectionContext, 'useConnectionApi')
