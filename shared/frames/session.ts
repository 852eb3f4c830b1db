// The life of one socket: hello, its answers, and what the service says about the login itself.
import type { UserRecord } from './friends.ts'

/** What the service can do. A flag counts only when it is exactly true. */
export interface ServerFeatures {
  chatSendNonce?: boolean
  jumpToMessage?: boolean
  longMessages?: boolean
  search?: boolean
  forwarding?: boolean
  forwardMedia?: boolean
  schedulingZone?: boolean
  avatars?: boolean
  mediaAttachments?: boolean
  mediaTiers?: boolean
  mediaEpochs?: boolean
  mediaDirect?: boolean
  unifiedFiles?: boolean
  videoAttachments?: boolean
  voiceNotes?: boolean
  videoNotes?: boolean
  myEvents?: boolean
  aiDms?: boolean
  aiSettings?: boolean
  aiReach?: boolean
}

export interface IceServer {
  urls: string | string[]
  username?: string
  credential?: string
}

export interface HelloFrame {
  type: 'hello'
  /** The build's join token; the login is `sessionToken`. */
  token?: string
  appVersion?: string
  appBuild?: string
  mediaKinds?: string[]
  sessionToken?: string
  botToken?: string
  deviceLabel?: string
  presence?: string
  platform: string
  rotateTokens?: true
  privateReplies?: true
  timeNotices?: true
  sickSteps?: true
  leaveCancels?: true
  sickReportNotices?: true
  leaveExpiryNotices?: true
  longText?: true
  secretChats?: true
  secretV2?: true
  secretText?: true
  aiDms?: true
  aiDeclines?: true
}

export type SessionClientFrame =
  HelloFrame | { type: 'ping' } | { type: 'session-token-ack' } | { type: 'turn-request' }

export type SessionServerFrame =
  | { type: 'pong' }
  | { type: 'auth-ok'; self: UserRecord; sessionId?: string; features?: ServerFeatures }
  | { type: 'bot-auth-ok' }
  /** "update-required" (with `minVersion`) keeps the login; "expired" and every other reason end it. */
  | { type: 'auth-failed'; reason: string; minVersion?: string }
  /** A reason that begins with "session-" ends the login: "session-expired", "session-revoked". */
  | { type: 'rejected'; reason: string }
  | { type: 'session-token'; token: string }
  | { type: 'turn-credentials'; iceServers: IceServer[]; ttlSec?: number }
  | { type: 'features-update'; features?: ServerFeatures }
  | { type: 'self-updated'; self: UserRecord }
  | { type: 'update-available'; version: string }
