// The life of one socket: hello, its answers, and what the service says about the login itself.
import { isRecord } from '../json.ts'
import { userRecord } from './friends.ts'
import { amount, type FrameTable, listOf, optional, type Reader, reason, recordOf, text, UNSOUND } from './readers.ts'
import { secretThreads } from './secret.ts'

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
  mediaRerequest?: boolean
  deviceKeys?: boolean
  fileP2p?: boolean
  fileRelay?: boolean
  /** The largest file that the server relays to a friend. Check that it is a number. */
  relayMaxBytes?: number
  unifiedFiles?: boolean
  videoAttachments?: boolean
  voiceNotes?: boolean
  videoNotes?: boolean
  secretChats?: boolean
  secretV2?: boolean
  secretText?: boolean
  myEvents?: boolean
  eventRinging?: boolean
  eventAllDay?: boolean
  /** The `freq`s by which events can repeat. Check that it is a list. */
  eventRepeatFreqs?: string[]
  callbackRequests?: boolean
  remoteControlPerm?: boolean
  aiDms?: boolean
  aiSettings?: boolean
  aiReach?: boolean
  holidays?: boolean
  flexHours?: boolean
  scheduleImpact?: boolean
  recentCorrections?: boolean
  teamAbsences?: boolean
  leaveSpans?: boolean
  leaveCancel?: boolean
  leaveSetupList?: boolean
  leaveApprovedList?: boolean
  leaveCarry?: boolean
  leavePayouts?: boolean
  leaveBuckets?: boolean
  leavePayroll?: boolean
  sickReports?: boolean
  sickPot?: boolean
  sickRetention?: boolean
  workLocations?: boolean
  workPatterns?: boolean
  workLimits?: boolean
}

/** Not checked flag by flag: whoever reads one compares it with true. */
const features: Reader<ServerFeatures> = (value) => (isRecord(value) ? value : UNSOUND)

export interface IceServer {
  urls: string | string[]
  username?: string
  credential?: string
}

const iceServer = recordOf<IceServer>({
  urls: (urls) =>
    Array.isArray(urls) && urls.length > 0 && urls.every((url) => text(url) === url) ? urls : text(urls),
  username: optional(text),
  credential: optional(text),
})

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

export const SESSION_FRAMES = {
  pong: {},
  'auth-ok': {
    self: userRecord,
    sessionId: optional(text),
    deviceKeyId: optional(text),
    secretNonce: optional(text),
    features: optional(features),
  },
  'bot-auth-ok': {},
  /** "update-required" (with `minVersion`) keeps the login; "expired" and every other reason end it. */
  'auth-failed': { reason, minVersion: optional(text) },
  /** A reason that begins with "session-" ends the login: "session-expired", "session-revoked". */
  rejected: { reason },
  'session-token': { token: text },
  'turn-credentials': { iceServers: listOf(iceServer), ttlSec: optional(amount) },
  'features-update': { features: optional(features), secretNonce: optional(text), secretThreads },
  'self-updated': { self: userRecord },
  'update-available': { version: text },
} satisfies FrameTable
