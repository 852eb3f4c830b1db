// The account's logins on all of its devices.
import { type FrameTable, flag, id, optional, orElse, recordOf, text, time, uniqueListOf } from './readers.ts'

export interface SessionRecord {
  id: string
  label: string
  platform: string
  createdAt: number
  lastUsed: number
  online: boolean
  /** The login of the connection that asked. */
  current: boolean
  /** Since when it holds the account's media keys. */
  mediaKeysAt?: number
}

const session = recordOf<SessionRecord>({
  id,
  label: orElse(text, ''),
  platform: orElse(text, ''),
  createdAt: time,
  lastUsed: time,
  online: orElse(flag, false),
  current: orElse(flag, false),
  mediaKeysAt: optional(time),
})

export type SessionsClientFrame =
  { type: 'sessions-req' } | { type: 'session-revoke'; sessionId: string } | { type: 'session-revoke-others' }

export const SESSIONS_FRAMES = {
  sessions: { sessions: uniqueListOf(session, 'id') },
} satisfies FrameTable
