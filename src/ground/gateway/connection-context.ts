import type { IceServer } from '../../../shared/frames/index.ts'
import type { ConnectionState } from './connection.ts'
import { domainContext, selectorHook } from './slice.ts'

export interface ConnectionApi extends ConnectionState {
  getIceServers(): IceServer[]
  getSessionId(): string | null
  /** Whether a sign-out would lose something that the person did. */
  hasUnsentActions(): boolean
}

export const ConnectionContext = domainContext<ConnectionApi>('useConnectionApi')
export const useConnectionApi = selectorHook(ConnectionContext)
