// Secret chats. Keys, hashes, signatures and sealed records are base64url; whoever opens one checks it.
// Messages themselves arrive in the frames of direct messages, with an `envelope`.
import type { EvictedBundle, RetainedHk, ServedBundle } from '../secret/history/types.ts'
import { SECRET_HK_WRAPS_MAX } from '../secret/limits.ts'
import type { DeviceWrap, HkWrap, OwnedHkWrap, SecretEnvelope } from '../secret/message/types.ts'
import type { SignedRoster } from '../secret/roster/types.ts'
import { chatMessages } from './messages.ts'
import {
  amount,
  type FieldsOf,
  type FramesOf,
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

/** The server's own mark of a place in a list, sent back as it came. */
export type SecretCursor = string | number

export type ProvisionStep = 'await' | 'offer' | 'hello' | 'key' | 'confirm' | 'abort'

export type SecretWriteOp = 'publish' | 'roster' | 'reset' | 'restore'

export type SecretRefusal =
  | 'disabled'
  | 'rate-limited'
  | 'stale'
  | 'exists'
  | 'no-identity'
  | 'not-claimed'
  | 'pending'
  | 'known-device'
  | 'invalid'

export type SecretNoticeKind =
  | 'identity-created'
  | 'device-added'
  | 'device-removed'
  | 'reset-requested'
  | 'reset-landed'
  | 'reset-cancelled'
  | 'recovery-added'
  | 'recovery-removed'
  | 'seal-requested'
  | 'hk-bundle'
  | 'hk-retained'
  | 'restored'
  | 'keys-changed'

/** What travels with a roster that brings new keys: a seal for each other device, and the older keys under the new. */
export interface RosterKeys {
  seals: { sdId: string; seal: string }[]
  hkBundle?: string
  openedRetained?: string[]
}

interface RosterWrite extends SignedRoster {
  /** Comes back in "secret-result", if the server knows the field. */
  ref?: string
}

interface ClaimingWrite extends RosterWrite {
  /** Claims this connection for the writing device. */
  claimSig: string
}

interface ChainStartFields {
  /** The old AIK's signature on the new chain's first roster. */
  link?: string
  keys?: RosterKeys
  revokeSdIds?: string[]
}

export interface SealedFields {
  header: string
  ct: string
  sig: string
  wraps: DeviceWrap[]
  hkWraps?: OwnedHkWrap[]
}

export interface BackfillItem extends HkWrap {
  messageId: string
  editSeq: number
}

/** The writes that "secret-result" answers. */
export type SecretWriteFrame =
  | ({ type: 'secret-identity-publish' } & ClaimingWrite)
  | ({ type: 'secret-roster-publish'; keys?: RosterKeys; blob?: string } & RosterWrite)
  | ({ type: 'secret-identity-reset'; keptSdIds?: string[] } & ClaimingWrite & ChainStartFields)
  | ({ type: 'secret-recovery-restore'; recAuthSig: string; blob?: string } & ClaimingWrite & ChainStartFields)

export type SecretClientFrame =
  | SecretWriteFrame
  | { type: 'secret-device-claim'; sdId: string; sig: string }
  | { type: 'secret-status-req' }
  /** That AIK's chain after the epoch; with neither, the current chain from its start. */
  | { type: 'secret-roster-req'; userId: string; aikPub?: string; sinceEpoch?: number }
  | { type: 'secret-hk-retained-req' }
  | { type: 'secret-hk-bundles-req'; hkId: string; cursor?: SecretCursor }
  | { type: 'secret-hk-bundle-put'; hkId: string; bundle?: string; openedRetained?: string[] }
  | { type: 'secret-key-seals-req' }
  | { type: 'secret-key-seal-put'; sdId: string; seal: string }
  | { type: 'secret-seal-request' }
  | { type: 'secret-recovery-req' }
  | { type: 'secret-provision'; step: ProvisionStep; toSession?: string; toSdId?: string; sdId?: string; data?: string }
  | { type: 'secret-pair-ticket-req' }
  | { type: 'secret-pair-redeem'; ticket: string }
  | ({ type: 'secret-dm-send'; toUserId: string; clientNonce: string } & SealedFields)
  | ({ type: 'secret-dm-edit'; messageId: string } & SealedFields)
  | { type: 'secret-ct-req'; messageId: string; editSeq: number }
  | { type: 'secret-backfill-page-req'; cursor?: SecretCursor }
  | { type: 'secret-hk-backfill'; items: BackfillItem[] }

/** Absent means accepted, so a refusal that is worded oddly must not be left out. */
const refused: Reader<string | undefined> = (value) =>
  value === undefined || value === null ? undefined : reason(value)

const cursor = optional<SecretCursor>((value) => (typeof value === 'number' ? value : text(value)))

const yes = orElse(flag, false)

/** The vault judges it as it came: a page that was repaired here could hide a lie. */
const unjudged: Reader<unknown> = (value) => value

const listOrNone =
  <Item>(read: Reader<Item>): Reader<Item[]> =>
  (value) =>
    listOf(read)(value ?? [])

const THREAD_FIELDS = { id, lastActivityTs: orElse(time, 0), unread: orElse(amount, 0) }

/** `id` is the other person's. */
export type SecretThreadSummary = FieldsOf<typeof THREAD_FIELDS>

export const secretThreads = optional(uniqueListOf(recordOf<SecretThreadSummary>(THREAD_FIELDS), 'id'))

const hkWraps = listOf(recordOf<HkWrap>({ hkId: text, wrap: text }))

const secretEnvelope = recordOf<SecretEnvelope>({
  header: orElse(text, ''),
  ct: orElse(text, ''),
  ctLen: optional(amount),
  sig: orElse(text, ''),
  wrap: optional(text),
  hkWraps: optional((value) => (Array.isArray(value) ? hkWraps(value.slice(0, SECRET_HK_WRAPS_MAX)) : UNSOUND)),
})

/** A message's `envelope`. A broken one is kept with empty fields: its row must turn red, not vanish. */
export function readEnvelope(value: unknown): SecretEnvelope {
  const envelope = secretEnvelope(value)
  return envelope === UNSOUND ? { header: '', ct: '', sig: '' } : envelope
}

const STATUS_DEVICE_FIELDS = {
  sdId: id,
  addedEpoch: orElse(amount, 0),
  lastClaimAt: optional(time),
  online: yes,
  /** It speaks version-2 rosters. */
  v2: yes,
}

export type SecretStatusDevice = FieldsOf<typeof STATUS_DEVICE_FIELDS>

export interface PendingReset {
  resetId: string
  landsAt: number
}

/** Also for the answer of "/secret/reset-check". */
export const PENDING_RESET_FIELDS = { resetId: id, landsAt: time }

const NOTICE_FIELDS = {
  /** A `SecretNoticeKind`, or one that this version doesn't know. */
  kind: id,
  sdId: optional(id),
  label: optional(text),
  /** Of a landed reset: "linked" if one of the account's devices made it. */
  how: optional(text),
}

export type SecretNotice = FieldsOf<typeof NOTICE_FIELDS>

export interface ServedKeySeal {
  aikPub: string
  epoch: number
  hkId: string
  seal: string
}

export const SECRET_FRAMES = {
  /** "already" changes nothing. */
  'secret-claimed': { refused },
  'secret-status': {
    hasIdentity: flag,
    devices: listOrNone(recordOf<SecretStatusDevice>(STATUS_DEVICE_FIELDS)),
    pendingReset: optional(recordOf<PendingReset & { mine: boolean }>({ ...PENDING_RESET_FIELDS, mine: yes })),
    recovery: optional(recordOf({ present: yes })),
  },
  'secret-roster': {
    userId: id,
    /** The account's newest roster; absent when it has no identity. */
    current: optional(recordOf({ aikPub: text, epoch: amount, hash: text })),
    entries: unjudged,
    more: optional(flag),
    chainAikPub: optional(text),
    link: unjudged,
    links: unjudged,
    inbound: unjudged,
  },
  'secret-roster-refused': { userId: id, reason },
  'secret-roster-changed': { userId: id, aikPub: text, epoch: amount },
  /** `refused` is a `SecretRefusal` or another word. A reset with `landsAt` waits for a veto until then. */
  'secret-result': {
    op: oneOf<SecretWriteOp>('publish', 'roster', 'reset', 'restore'),
    ok: yes,
    refused,
    landsAt: optional(time),
    ref: optional(text),
  },
  'secret-notice': { notice: recordOf<SecretNotice>(NOTICE_FIELDS), at: time },

  'secret-hk-retained': {
    retained: listOf(recordOf<RetainedHk>({ hkId: id, makers: listOf(id), ackedByYou: yes })),
    evicted: optional(listOf(recordOf<EvictedBundle>({ hkId: id, makerSdId: id }))),
  },
  'secret-hk-bundles': {
    hkId: id,
    bundles: listOf(recordOf<ServedBundle>({ madeBySdId: id, bundle: text, fromPublish: yes })),
    cursor,
  },
  'secret-hk-bundles-refused': { hkId: id, reason },
  'secret-hk-bundle-put-result': { hkId: id },
  'secret-key-seals': { seals: listOf(recordOf<ServedKeySeal>({ aikPub: text, epoch: amount, hkId: id, seal: text })) },
  'secret-seal-request-result': { ok: yes, refused },
  'secret-recovery': { blob: optional(text), updatedAt: optional(time), refused },

  /** The server names the sender; `fromSdId` only if that connection has claimed a device. */
  'secret-provision': {
    step: oneOf<ProvisionStep>('await', 'offer', 'hello', 'key', 'confirm', 'abort'),
    fromSession: id,
    fromSdId: optional(id),
    data: optional(text),
  },
  /** `until` 0 withdraws it. */
  'secret-device-waiting': {
    fromSession: id,
    sdId: optional(id),
    label: optional(text),
    platform: orElse(oneOf('android'), 'desktop'),
    until: time,
  },
  'secret-pair-ticket': { ticket: optional(id), refused },
  'secret-pair-redeem-result': { ticket: id, ok: yes, refused },
  /** `conflict`: a second session tried the ticket. */
  'secret-pair-redeemed': { ticket: id, sessionId: orElse(text, ''), conflict: yes },

  'secret-ct': { messageId: id, editSeq: amount, ct: text },
  /** "stale" and "gone" are final; after another reason it is worth asking again. */
  'secret-ct-refused': { messageId: id, reason },
  /** Rows that lack a wrap for the own head's history key. No `cursor` means the end. */
  'secret-backfill-page': { rows: (value: unknown) => chatMessages(value ?? []), cursor, refused },
  'secret-hk-backfill-result': {
    refused: listOrNone(recordOf({ messageId: optional(id), editSeq: optional(amount), hkId: optional(id), reason })),
  },
} satisfies FrameTable

export type SecretServerFrame = FramesOf<typeof SECRET_FRAMES>
