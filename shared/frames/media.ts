// Attachments: their grants and keys, copies served again, evidence for reports, and Direct only.
import { MEDIA_RETENTION_TIERS, type MediaRetentionPick } from '../media/retention.ts'
import { type AttachmentKind, attachments, type MediaKeyFields, mediaId } from './messages.ts'
import {
  amount,
  byId,
  type FieldsOf,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Reader,
  reason,
  recordOf,
  text,
  time,
  UNSOUND,
  uniqueListOf,
} from './readers.ts'

const MEDIA_UNAVAILABLE_REASONS = [
  'deleted',
  'expired',
  'not-allowed',
  'retry',
  'need-key',
  'key-unavailable',
  'requested',
] as const

const MEDIA_REQUEST_STATES = ['waiting', 'available', 'deleted', 'not-allowed', 'unservable', 'retry'] as const

const MEDIA_DIRECT_STATES = [
  'waiting',
  'sending',
  'delivered',
  'tap',
  'phone-too-large',
  'unservable',
  'deleted',
  'not-allowed',
  'retry',
] as const

/** "channel-key" is the client's own: no server sends it. */
const MEDIA_UPLOAD_REFUSED_REASONS = [
  'quota',
  'ceiling',
  'rate',
  'storage-off',
  'too-large',
  'denied',
  'channel-key',
  'kind-off',
  'direct-off',
] as const

const MEDIA_UPLOAD_REFUSED_FALLBACK = 'denied'

export type MediaUnavailableReason = (typeof MEDIA_UNAVAILABLE_REASONS)[number]
export type MediaRequestState = (typeof MEDIA_REQUEST_STATES)[number]
export type MediaDirectState = (typeof MEDIA_DIRECT_STATES)[number]
export type UploadRefusedReason = (typeof MEDIA_UPLOAD_REFUSED_REASONS)[number]
type DirectOutcome = 'delivered' | 'failed' | 'gone' | 'declined'

// What a newer server may add reads as the value that does no harm.
const knownMediaReason = orElse(oneOf(...MEDIA_UNAVAILABLE_REASONS), 'retry')
const knownMediaRequestState = orElse(oneOf(...MEDIA_REQUEST_STATES), 'retry')
const knownMediaDirectState = orElse(oneOf(...MEDIA_DIRECT_STATES), 'retry')
const knownUploadRefusedReason = orElse(oneOf(...MEDIA_UPLOAD_REFUSED_REASONS), MEDIA_UPLOAD_REFUSED_FALLBACK)
const knownMediaRetention = optional(oneOf(...MEDIA_RETENTION_TIERS))
const knownEndReason = optional(oneOf('left', 'failed', 'gone'))

const finite: Reader<number> = (value) => (typeof value === 'number' ? value : UNSOUND)

/** The headers that an upload must carry. */
export const putHeaders: Reader<Record<string, string>> = (value) => byId(text)(value ?? {})

/** For a list whose items count by their place, or must all be served: one unsound item spoils it. */
const wholeListOf =
  <Item>(read: Reader<Item>): Reader<Item[]> =>
  (value) => {
    const items = listOf(read)(value)
    return items !== UNSOUND && Array.isArray(value) && items.length === value.length ? items : UNSOUND
  }

export interface UploadRequestItem {
  /** Absent for a picture. */
  kind?: Exclude<AttachmentKind, 'image'>
  mime: string
  bytes: number
  cipherSize: number
  sha256: string
}

/** `url` is empty for a Direct-only item, which is never uploaded. */
export interface UploadGrant {
  mediaId: string
  url: string
  headers: Record<string, string>
}

export interface MediaDevice {
  keyId: string
  pub: string
}

export interface KeyWrap {
  keyId: string
  wrap: string
}

/** A channel's current key epoch. Without `kcv` it has no key yet; without `wrap` this device has no copy of it. */
export interface EpochGrant {
  channelId: string
  epoch: number
  kcv?: string
  wrap?: string
  devices: MediaDevice[]
}

const devices = listOf(recordOf<MediaDevice>({ keyId: text, pub: text }))
const EPOCH = { channelId: id, epoch: amount }
const EPOCH_KEY = { ...EPOCH, kcv: text, wrap: text }

const epochGrant = recordOf<EpochGrant>({
  ...EPOCH,
  kcv: optional(text),
  wrap: optional(text),
  devices: (value) => devices(value ?? []),
})

/** A broken epoch must not read as "none": the keys would then travel in another form. */
const grantedEpoch: Reader<EpochGrant | undefined> = (value) =>
  value === undefined || value === null ? undefined : epochGrant(value)

const HISTORY_ITEM = { messageId: id, fromUserId: id, ts: time, attachments }
export type MediaHistoryItem = FieldsOf<typeof HISTORY_ITEM>

const USAGE_ITEM = {
  mediaId,
  bytes: amount,
  conversationRef: text,
  createdAt: time,
  serverUntil: optional(time),
  retention: knownMediaRetention,
}
export type MediaUsageItem = FieldsOf<typeof USAGE_ITEM>

const WANTED_ITEM = { mediaId: id, mime: text, bytes: amount, sha256: text, senderId: id }
export type WantedItem = FieldsOf<typeof WANTED_ITEM>

const EVIDENCE_ITEM = { ...WANTED_ITEM, kind: text }
export type EvidenceItem = FieldsOf<typeof EVIDENCE_ITEM>

const DELIVERY = { userId: id, delivered: flag }
export type DirectDelivery = FieldsOf<typeof DELIVERY>

const KEY_ASK = { mediaId: id, forKeyId: text, forPub: text, ownWrap: text }
export type MediaKeyAsk = FieldsOf<typeof KEY_ASK>

const EPOCH_ASK = { ...EPOCH, kcv: text, ownWrap: text, forKeyId: text, forPub: text }
export type EpochKeyAsk = FieldsOf<typeof EPOCH_ASK>

export type EpochSeal = Omit<NonNullable<MediaKeyFields['mediaSeals']>[number], 'mediaId'>

type EvidenceRef = { reportId: string; mediaId: string }

export type MediaClientFrame =
  | {
      type: 'media-upload-request'
      /** Comes back in the grant or the refusal, from a server that knows it. */
      requestId?: string
      conversationRef: string
      items: UploadRequestItem[]
      retention?: MediaRetentionPick
      /** This connection holds a device key, so it can use a channel's epoch. */
      epochs?: boolean
    }
  | { type: 'media-fetch'; mediaId: string }
  | { type: 'media-rerequest'; conversationRef: string; messageId: string; mediaId: string }
  | { type: 'media-history-req'; conversationRef: string; before?: number; beforeId?: string }
  | { type: 'media-usage-req' }
  | { type: 'media-remove-server-copy'; mediaId: string }
  | { type: 'device-key-register'; pub: string; epochs?: boolean; rerequest?: boolean }
  | { type: 'media-key-wrap'; items: { mediaId: string; forKeyId: string; wrap: string }[] }
  | { type: 'media-key-bad'; mediaId: string }
  | { type: 'chan-epoch-commit'; channelId: string; epoch: number; kcv: string; wraps: KeyWrap[] }
  | { type: 'chan-epoch-wrap'; items: { channelId: string; epoch: number; forKeyId: string; wrap: string }[] }
  | { type: 'chan-epoch-bad'; channelId: string; epoch: number }
  | { type: 'media-have'; mediaIds: string[]; has: boolean }
  | { type: 'media-reserve-request'; mediaId: string }
  /** With either `seal` or `wraps`, bound to the reserve id. */
  | { type: 'media-reserve-done'; mediaId: string; reserveId: string; seal?: EpochSeal; wraps?: KeyWrap[] }
  | { type: 'media-reserve-bad'; mediaId: string }
  | ({ type: 'report-evidence-copy'; keyEnvelope: string; servedAs?: string } & EvidenceRef)
  | ({ type: 'report-evidence-upload-req' } & EvidenceRef)
  | ({ type: 'report-evidence-uploaded'; keyEnvelope: string } & EvidenceRef)
  | { type: 'media-direct-status-req'; conversationRef: string; mediaIds: string[] }
  | { type: 'media-direct-want'; conversationRef: string; mediaId: string }
  | { type: 'media-direct-done'; mediaId: string; roomId: string; outcome: DirectOutcome }

const requestId = optional(text)
const EVIDENCE = { reportId: id, mediaId: id }

export const MEDIA_FRAMES = {
  'media-upload-grant': {
    requestId,
    items: wholeListOf(recordOf<UploadGrant>({ mediaId, url: orElse(text, ''), headers: putHeaders })),
    devices: optional(devices),
    /** False: no plain key may travel with the message. */
    legacy: optional(flag),
    /** The retention that was granted: "30d", "1d", "direct", or "legacy" for 72 hours with plain keys. */
    tier: optional(text),
    epoch: grantedEpoch,
  },
  'media-upload-refused': {
    requestId,
    reason: knownUploadRefusedReason,
    usedBytes: optional(amount),
    quotaBytes: optional(amount),
  },
  /** The key comes as one of `epoch`, `wrap` and `keyEnvelope`. */
  'media-url': {
    mediaId: id,
    url: text,
    expiresAt: orElse(time, 0),
    /** The id to which a copy that was served again, and its key, are bound. */
    servedAs: optional(id),
    keyEnvelope: optional(text),
    wrap: optional(text),
    epoch: optional(recordOf<FieldsOf<typeof EPOCH_KEY> & { seal: string }>({ ...EPOCH_KEY, seal: text })),
  },
  'media-unavailable': { mediaId: id, reason: knownMediaReason, retryAfterMs: optional(amount) },
  'media-request-state': { mediaId: id, state: knownMediaRequestState },
  'media-history': {
    conversationRef: text,
    items: uniqueListOf(recordOf<MediaHistoryItem>(HISTORY_ITEM), 'messageId'),
    hasMore: orElse(flag, false),
    /** Exactly as it was asked. */
    before: optional(amount),
  },
  'media-usage': {
    usedBytes: amount,
    quotaBytes: amount,
    items: uniqueListOf(recordOf<MediaUsageItem>(USAGE_ITEM), 'mediaId'),
    removed: optional(id),
  },

  'device-key-registered': { keyId: optional(id), refused: optional(text) },
  'device-key-added': { label: optional(text), platform: optional(text) },
  'media-key-needed': { items: listOf(recordOf<MediaKeyAsk>(KEY_ASK)) },
  'media-key': { mediaIds: listOf(id) },
  'chan-epoch-committed': { ...EPOCH, accepted: orElse(flag, false), kcv: optional(text), wrap: optional(text) },
  'chan-epoch-needed': { items: listOf(recordOf<EpochKeyAsk>(EPOCH_ASK)) },
  'chan-epoch-key': EPOCH_KEY,

  'media-wanted': { items: listOf(recordOf<WantedItem>(WANTED_ITEM)) },
  'media-reserve-grant': {
    mediaId: id,
    reserveId: id,
    url: text,
    headers: putHeaders,
    expiresAt: time,
    epoch: grantedEpoch,
    devices: optional(devices),
  },
  /** With the reason "busy" it is worth offering again. */
  'media-reserve-refused': { mediaId: id, reason },

  'report-evidence-req': { reportId: id, items: listOf(recordOf<EvidenceItem>(EVIDENCE_ITEM)) },
  'report-evidence-grant': { ...EVIDENCE, aadId: id, url: text, headers: putHeaders },
  /** "need-upload", "retry" or "busy"; every other state is final. */
  'report-evidence-state': { ...EVIDENCE, state: text },

  'media-direct-state': {
    mediaId: id,
    state: knownMediaDirectState,
    delivery: optional(uniqueListOf(recordOf<DirectDelivery>(DELIVERY), 'userId')),
  },
  'media-session': {
    mediaId,
    roomId: id,
    role: oneOf('send', 'receive'),
    kind: text,
    mime: text,
    bytes: amount,
    sha256: text,
    senderId: id,
    /** Both devices belong to one account. */
    toOwn: optional(flag),
    /** The receiver asked for the item. */
    requested: optional(flag),
  },
  'media-session-end': {
    roomId: id,
    mediaId: id,
    reason: knownEndReason,
    retryInMs: optional(finite),
    holderOwn: optional(flag),
  },
} satisfies FrameTable

/** The frames that unsend a message. They name its attachments in `mediaIds`. */
export const UNSEND_TYPES = ['dm-deleted', 'group-deleted', 'channel-deleted'] as const
