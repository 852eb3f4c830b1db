// The records that cross between the page and the main process.

/** Status 0: no answer came, or the request was never made. */
export interface HttpResult {
  status: number
  body: unknown
  /** The server's time of day, with an answer that names an `expiresAt`: this device's clock may be wrong. */
  servedAt?: number
}

export interface SignupPayload {
  joinToken: string
  displayName: string
  email: string
  password: string
  inviteCode?: string
}

export interface LoginPayload {
  email: string
  password: string
}

export interface LoginResult extends HttpResult {
  /** After a successful login: whether it will outlive this run. */
  remembered?: boolean
}

export type PortalResult = { ok: true } | { ok: false; reason: 'not-authenticated' | 'network' }

export interface NotifyShowOptions {
  title?: string
  body?: string
  /** What a click opens. */
  tag?: string
  /** The time of the message that the notification is about. */
  ts?: number
  /** Leaves the taskbar entry calm. */
  noFlash?: boolean
  /** An ordinary message: one counted notification for each tag, held while the screen is locked. */
  coalesce?: boolean
  /** Never times out, and is never coalesced. */
  sticky?: boolean
  /** Reading the conversation takes it down. */
  readClears?: boolean
  dropWhileLocked?: boolean
}

export interface CallToastOptions {
  title?: string
  body?: string
  roomId: string
  fromUserId: string
}

export interface CallLinkAction {
  action: 'accept' | 'accept-video' | 'decline' | 'open'
  roomId: string
  fromUserId: string
}

export type { BotLink } from '../shared/bot-link.ts'

export interface UpdateStatus {
  state: 'downloading' | 'downloaded' | 'unverified' | 'error'
  version?: string
  percent?: number
  message?: string
}

export type RestartResult = { ok: true } | { ok: false; code: string }

export type UpdateCheckResult =
  { checked: true } | { checked: false; reason: 'not-packaged' | 'not-installed' | 'throttled' }

export interface FailedInstall {
  version: string
  runningVersion: string
}

/** What a call needs to be joined again after a restart for an update. */
export interface UpdateRejoinMarker {
  roomId: string
  clientId: string
  name: string
  micOn: boolean
  camOn: boolean
  communityId?: string
  channelId?: string
  binding?: { kind: 'dm'; withUserId: string } | { kind: 'group'; groupId: string }
  chat?: { kind: 'dm'; userId: string } | { kind: 'group'; groupId: string }
  callLog?: {
    roomId: string
    withUserId: string
    direction: 'outgoing' | 'incoming'
    kind: 'voice' | 'video'
    connectedAt: number | null
    group: boolean
  }
}

export type LogLevel = 'info' | 'warn' | 'error'

export interface PageErrorReport {
  kind: 'renderer-error' | 'renderer-unhandledrejection'
  message?: string
  stack?: string
  details?: object
}

export interface CrashReportSummary {
  id: string
  ts: string
  kind: string
  message?: string
}

export interface DiagnosticsState {
  logDir: string
  reports: CrashReportSummary[]
}

export interface ScreenSource {
  id: string
  name: string
  /** A PNG data URL. */
  thumbnail: string
  /** A window whose own sound can't be captured. */
  isSilent?: boolean
}

export interface Autojoin {
  room: string | null
  name: string | null
}

/** Told as the computer falls asleep, and again with its end. Both by the time of day. */
export interface Sleep {
  from: number
  to?: number
}

/** The facts of one right-click, from which the page draws its menu. */
export interface ContextMenuRequest {
  x: number
  y: number
  selectionText: string
  isEditable: boolean
  canEditRichly: boolean
  canCut: boolean
  canCopy: boolean
  canPaste: boolean
  canSelectAll: boolean
  canUndo: boolean
  canRedo: boolean
  isImage: boolean
  imageUrl: string | null
  misspelledWord: string
  suggestions: string[]
}

export type EditVerb = 'cut' | 'copy' | 'paste' | 'selectAll' | 'undo' | 'redo'

export interface NoiseSuppressionAssets {
  wasm: ArrayBuffer
  model: ArrayBuffer
}

export interface AudioApp {
  pid: number
  name: string
}

export type AudioCaptureTarget = { system: true } | { windowSourceId: string } | { pid: number }

export interface KeybindRequest {
  press: { accelerator: string; action: string; vk?: number }[]
  holdVks: number[]
}

export interface KeybindAnswer {
  holdHook: 'live' | 'unavailable' | 'none'
  /** The accelerators that were not registered. */
  refused?: string[]
}

export interface KeyHold {
  vk: number
  down: boolean
  synthetic?: boolean
}

export type Bytes = Uint8Array | ArrayBuffer
export type MediaOrigin = 'own' | 'received'

export interface MediaTally {
  count: number
  bytes: number
}
