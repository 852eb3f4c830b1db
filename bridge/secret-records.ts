// What crosses the `secret` channels: public material, signatures and frames. No device key, AIK or history key does.

import type { RosterKeys } from '../shared/frames/secret.ts'
import type { RetainedListing, RingAsk, RingPassResult, ServedBundle } from '../shared/secret/history/types.ts'
import type { HeadAlert } from '../shared/secret/message/head-audit.ts'
import type { CurrentIdentity, PageResult, PinAsk, RosterPin } from '../shared/secret/pins/types.ts'
import type { RecoveryBlobFault } from '../shared/secret/recovery/blob.ts'
import type { RosterDevice, SignedRoster } from '../shared/secret/roster/types.ts'

/** A device's numbers: four groups of five digits. */
export type Fingerprint = string[]

type ListedDevice = Pick<RosterDevice, 'sdId' | 'label' | 'platform'>

export interface CertifiedState {
  kind: 'certified'
  sdId: string
  aikPub: string
  epoch: number
  fingerprint: Fingerprint
  devices: ListedDevice[]
  /** The account's only device. */
  sole?: true
  /** The person said that this AIK isn't theirs. */
  disowned?: true
  v2?: true
  headHkId?: string
}

/** The install has device keys, and the account's chain doesn't vouch for them. */
export interface DeviceState {
  kind: 'device'
  sdId: string
  pendingReset: boolean
  fingerprint: Fingerprint
  /** The account's own chain was tampered with. */
  red?: true
  /** By a chain that it can't authenticate; the real chain may still come back. */
  displaced?: true
  /** Listed under a new AIK that it doesn't hold yet. Comes with `ownAikPub` and `ownEpoch`. */
  awaitingKey?: 'asked' | 'answered'
  ownAikPub?: string
  ownEpoch?: number
  sole?: true
}

export type SecretVaultState = { kind: 'none' } | CertifiedState | DeviceState

/** A "secret-roster" frame as it arrived. The vault's walk judges it. */
export interface ServedPage {
  userId: string
  current?: CurrentIdentity | null
  entries?: unknown
  more?: boolean
  chainAikPub?: string
  link?: unknown
  links?: unknown
  inbound?: unknown
}

export interface DeviceClaim {
  sdId: string
  sig: string
}

export interface FirstIdentityRequest extends SignedRoster {
  claimSig: string
}

export interface OwnPageResult extends Omit<PageResult, 'pin'> {
  decertified: boolean
  state: SecretVaultState
  /** The walk that this page belongs to began on an established certified install. */
  wasCertified: boolean
}

export interface OwnHead {
  aikPub: string
  epoch: number
}

export type UnansweredAddition = Pick<RosterDevice, 'sdId' | 'label' | 'platform' | 'addedAt'>

export interface ContactHead {
  aikPub: string
  epoch?: number
}

/** With `needMore`, the next page is that of `aikPub` after `epoch`. */
export type RepinAnswer = { pin: RosterPin | null; needMore: false } | ({ pin: null; needMore: true } & OwnHead)

export interface SecretMessageContext {
  sdId: string
  /** Null while this install trusts no roster. */
  own: RosterPin | null
  peer: RosterPin | null
}

export interface WrappedKey {
  fromUserId: string
  uuid: string
  editSeq: number
  wrap: string
}

export interface HkWrappedKey extends WrappedKey {
  hkId: string
}

export interface HkContext {
  held: string[]
  listed: string[]
}

export interface SignedEnvelope {
  header: string
  ct: string
  sig: string
}

export type VaultAlertKind =
  'keys-changed' | 'recovery-dropped' | 'failed-seal' | 'publisher-bundle' | 'evicted' | HeadAlert

export interface VaultAlert {
  kind: VaultAlertKind
  /** What it is about: an AIK, a roster hash, a history key or a contact. */
  key: string
  at: number
}

export interface OpenedSeals {
  /** How many history keys are new to the ring. */
  added: number
  holdsHead: boolean
}

export interface DeviceSeal {
  sdId: string
  seal: string
}

export type RingRefusal = 'retry' | 'stale' | 'rate-limited'

/** A "put" is answered with `{ answer: null }`. */
export type RingStep = { begin: true } | { answer: RetainedListing | ServedBundle[] | RingRefusal | null | undefined }

export interface RingDone extends Omit<RingPassResult, 'ring'> {
  grew: boolean
  holdsHead: boolean
}

/** `done` is null when no pass runs. */
export type RingReply<Done = RingDone> = { ask: RingAsk } | { done: Done | null }

export interface RecoveryNudge {
  kind: 'single' | 'dropped'
}

/** For "secret-roster-publish". Under a version-1 head it has neither `keys` nor `blob`. */
export interface SuccessorFrame extends SignedRoster {
  keys?: RosterKeys
  blob?: string
}

/** For "secret-identity-reset". */
export interface ResetFrame extends FirstIdentityRequest {
  link?: string
}

/** For "secret-identity-reset", less `prevHash` and `aikPub`. */
export interface LostFrame extends FirstIdentityRequest {
  link: string
  keys: RosterKeys
  keptSdIds: string[]
  revokeSdIds: string[]
  prevHash: string
  aikPub: string
}

/** For "secret-recovery-restore", less `rosterHash` and an empty `revokeSdIds`. */
export interface RestoreFrame extends ResetFrame {
  keys: RosterKeys
  blob: string
  revokeSdIds: string[]
  rosterHash: string
  recAuthSig: string
}

export type ApproveHow = { kind: 'code'; code: string } | { kind: 'link' }

/** What goes into the sign-in link's QR code. */
export interface LinkMaterial {
  sdId: string
  aPub: string
  s: string
  v?: 2
}

/** `offer` for a typed code, `link` for the link flow. */
export type ApproveBegun = { ownFingerprint: Fingerprint } & (
  | { offer: string; toSdId?: string }
  | { link: LinkMaterial }
)

export type HelloRefusal = 'needs-update' | 'known' | 'full' | 'duplicate-key'

export type HelloResult =
  | (ListedDevice & { kind: 'ok'; fingerprint: Fingerprint })
  | { kind: 'bad' | 'closed' | 'compromised' }
  | { kind: 'refused'; reason: HelloRefusal }

export interface JoinShown {
  sdId: string
  fingerprint: Fingerprint
}

export interface JoinBegun extends JoinShown {
  code: string
  qr: string
}

export type RestoreBegun = { ok: true } | { ok: false; reason: 'cancelled' | 'attempts' | 'state' }

export type RestoreBlobResult = { ok: true; ask: PinAsk } | { ok: false; reason: 'state' | 'none' | RecoveryBlobFault }

export type RestoreVerdict =
  | { kind: 'ok'; stale: boolean; empty: boolean; others: ListedDevice[]; blobUpdatedAt?: number }
  | { kind: 'out-of-date' | 'rollback' | 'replaced' }

/** `verdict` is null when no walk is live. */
export type RestorePageResult = { ask: PinAsk } | { verdict: RestoreVerdict | null }

export interface SeedContext {
  /** The own head before the restore. */
  pin: RosterPin
  until: number
}

export interface SeedRow {
  header: string
  ctHash: string
  sig: string
}
