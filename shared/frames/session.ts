// The life of one socket: hello, its answers, and what the service says about the login itself.
import { userRecord } from './friends.ts'
import {
  amount,
  type FieldsOf,
  type FrameTable,
  listOf,
  optional,
  type Reader,
  reason,
  recordOf,
  text,
} from './readers.ts'
import { secretThreads } from './secret.ts'

/** Only `true` switches a feature on. */
const switchedOn: Reader<boolean | undefined> = (value) => value === true || undefined

const FEATURES = {
  chatSendNonce: switchedOn,
  jumpToMessage: switchedOn,
  longMessages: switchedOn,
  search: switchedOn,
  forwarding: switchedOn,
  forwardMedia: switchedOn,
  schedulingZone: switchedOn,
  avatars: switchedOn,
  mediaAttachments: switchedOn,
  mediaTiers: switchedOn,
  mediaEpochs: switchedOn,
  mediaDirect: switchedOn,
  mediaRerequest: switchedOn,
  deviceKeys: switchedOn,
  fileP2p: switchedOn,
  fileRelay: switchedOn,
  unifiedFiles: switchedOn,
  videoAttachments: switchedOn,
  voiceNotes: switchedOn,
  videoNotes: switchedOn,
  secretChats: switchedOn,
  secretV2: switchedOn,
  secretText: switchedOn,
  myEvents: switchedOn,
  eventRinging: switchedOn,
  eventAllDay: switchedOn,
  callbackRequests: switchedOn,
  remoteControlPerm: switchedOn,
  aiDms: switchedOn,
  aiSettings: switchedOn,
  aiReach: switchedOn,
  holidays: switchedOn,
  flexHours: switchedOn,
  scheduleImpact: switchedOn,
  recentCorrections: switchedOn,
  teamAbsences: switchedOn,
  leaveSpans: switchedOn,
  leaveCancel: switchedOn,
  leaveSetupList: switchedOn,
  leaveApprovedList: switchedOn,
  leaveCarry: switchedOn,
  leavePayouts: switchedOn,
  leaveBuckets: switchedOn,
  leavePayroll: switchedOn,
  sickReports: switchedOn,
  sickPot: switchedOn,
  sickRetention: switchedOn,
  workLocations: switchedOn,
  workPatterns: switchedOn,
  workLimits: switchedOn,
  /** The largest file that the server relays to a friend. */
  relayMaxBytes: optional(amount),
  /** The `freq`s by which events can repeat. */
  eventRepeatFreqs: optional(listOf(text)),
}

/** What the service can do. */
export type ServerFeatures = FieldsOf<typeof FEATURES>

const features = recordOf<ServerFeatures>(FEATURES)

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
