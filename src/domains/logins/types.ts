import type { SessionRecord } from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'

/** None of these is queued while the connection is down. */
export interface SessionActions {
  /** Asks for the list, and again after every reconnect until `releaseSessions`. */
  requestSessions(): void
  releaseSessions(): void
  /** Both answer whether the request went out. */
  revokeSession(sessionId: string): boolean
  revokeOtherSessions(): boolean
}

export interface SessionsApi extends SessionActions {
  /** The account's logins on all devices; null until the first answer. */
  sessions: readonly SessionRecord[] | null
}

export interface SessionSyncOptions {
  send: Send
}
