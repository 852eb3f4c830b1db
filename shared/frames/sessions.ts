// The account's logins on all of its devices.

export interface SessionRecord {
  id: string
  label: string
  platform: string
  createdAt: number
  lastUsed: number
  online: boolean
  /** The login of the connection that asked. */
  current: boolean
}

export type SessionsClientFrame =
  { type: 'sessions-req' } | { type: 'session-revoke'; sessionId: string } | { type: 'session-revoke-others' }

export type SessionsServerFrame = { type: 'sessions'; sessions: SessionRecord[] }
