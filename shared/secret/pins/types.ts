// A pin is what one install believes about one account's chain of rosters. It is stored as JSON with these keys.

import { isRecord } from '../../json.ts'
import { isWhole } from '../bytes.ts'
import { SECRET_KEY_B64_LEN } from '../limits.ts'
import type { HistoryEntry, RecoveryEntry, RosterDevice, SignedRoster } from '../roster/types.ts'

export const PIN_REMOVED_MAX = 64
export const PIN_HELD_AIKS_MAX = 16
export const PIN_HELD_ROSTERS_MAX = 4
const LINK_TEXT_MAX = 128

/** How a chain began. An upgraded version-1 start counts as unlinked. */
export const START = { unlinked: 0, linked: 1, restored: 3 } as const

export interface PinHead {
  epoch: number
  rosterHash: string
}

/** An AIK that the account left, with the last head seen under it: epoch 0 when only the key is known. */
export interface HeldAik extends PinHead {
  aikPub: string
}

export interface RemovedDevice extends RosterDevice {
  /** Of the first roster that no longer listed it. */
  removedEpoch: number
}

export interface PinLogEntry {
  epoch: number
  hkPub: string | null
  recovery: RecoveryEntry | null
}

export interface PinV2 {
  /** The epoch of the first version-2 roster. */
  since: number
  hk: HistoryEntry | null
  recovery: RecoveryEntry | null
  /** Only when the pin saw the start. */
  start?: (typeof START)[keyof typeof START]
  /** One entry for each change of the history key or the recovery entry. */
  log: readonly PinLogEntry[]
}

export interface HeldDevice {
  sdId: string
  edPub: string
  addedEpoch: number
  /** 0 when it was carried on to the next chain. */
  removedEpoch: number
}

/** A chain that the account left, kept to judge the messages that were signed under it. */
export interface HeldRoster {
  aikPub: string
  finalEpoch: number
  finalHash: string
  /** Some removed devices are missing. */
  truncated: boolean
  closedByLink: boolean
  hkIdsTruncated: boolean
  devices: readonly HeldDevice[]
  /** Newest first. */
  hkIds: readonly string[]
}

export interface ChainLink {
  fromAikPub: string
  toAikPub: string
  link: string
}

/** The proof, hop by hop, that a contact's new AIK was vouched for. Until it ends the pin stays on its old AIK. */
export interface SideWalk {
  links: readonly ChainLink[]
  /** The index of the link that is being proven. */
  hop: number
  held: readonly HeldRoster[]
  /** The pin's devices that the first hop didn't carry; nothing is sent to them any more. */
  dropped: readonly string[]
  at: number
  /** The AIKs that are proven to be left. */
  passed?: readonly string[]
  /** The chain that this hop leaves; at hop 0 that is the pin itself. */
  prev?: RosterPin
  /** The chain that this hop leads to, as far as it is walked. */
  chain?: RosterPin
  /** The epoch from which more of `prev` was asked. */
  needPrev?: number
  startHkPub?: string
  ended?: true
  restarted?: true
}

interface CarriedChange {
  /** The AIK that the person last accepted. */
  fromAikPub: string
  /** Every hop since then had a valid reset link. */
  linked: boolean
  wasVerified: boolean
}

export type TamperReason =
  'bad-chain' | 'fork' | 'rollback' | 'no-chain' | 'no-identity' | 'carried' | 'split-view' | 'unreadable'

/** At epoch 0 nothing is walked yet: it is a seed, or stands for a stored pin that didn't read back. */
export interface RosterPin extends PinHead {
  v: 1
  userId: string
  aikPub: string
  devices: readonly RosterDevice[]
  /** Oldest first. A device that is missing from a full list may only be forgotten. */
  removed: readonly RemovedDevice[]
  heldAiks: readonly HeldAik[]
  verified: boolean
  pinnedAt: number
  v1Start?: true
  v2?: PinV2
  /** Oldest first. */
  hkIds?: readonly string[]
  /** Of the version-2 rosters, by epoch. */
  hashes?: Readonly<Record<string, string>>
  heldRosters?: readonly HeldRoster[]
  side?: SideWalk
  /** More pages follow. */
  partial?: true
  /** A head that the pin must reach before it may be used. */
  floor?: PinHead
  pendingChange?: CarriedChange & { at: number }
  vouched?: { fromAikPub: string; at: number }
  tampered?: { reason: TamperReason; at: number }
  /** The AIK itself signed two rosters at one epoch. */
  forked?: true
  splitView?: true
}

/** A pin as an approving device hands it to a new one. */
export interface CarriedPin extends PinHead {
  userId: string
  aikPub: string
  verified: boolean
  tampered: boolean
  forked?: true
  pendingChange?: CarriedChange
  heldAiks: readonly string[]
  heldRosters?: readonly HeldRoster[]
}

export interface CurrentIdentity {
  aikPub: string
  epoch: number
  hash: string
}

/** One page of a chain, as the service sent it. */
export interface RosterPage {
  userId: string
  entries: readonly SignedRoster[]
  links?: readonly ChainLink[]
  current?: CurrentIdentity | null
  more?: boolean
  /** Present when the entries are not of the current chain. */
  chainAikPub?: string
  link?: { fromAikPub: string; sig: string }
  inbound?: ChainLink
}

export type PinEvent =
  | { kind: 'first'; aikPub: string }
  | { kind: 'reset'; fromAikPub: string; linked: boolean; quiet?: true }
  | { kind: 'recovery'; change: 'added' | 'replaced' | 'removed'; epoch: number }
  | { kind: 'added' | 'removed'; device: RosterDevice; epoch: number }
  | { kind: 'tampered'; reason: TamperReason }
  | { kind: 'no-identity' }

/** Empty: the current chain from its start. */
export interface PinAsk {
  aikPub?: string
  sinceEpoch?: number
}

export interface PageResult {
  pin: RosterPin | null
  events: PinEvent[]
  needMore: boolean
  /** Without it, the next page follows the pin's own head. */
  ask?: PinAsk
}

export const isKeyText = (value: unknown): value is string =>
  typeof value === 'string' && value.length === SECRET_KEY_B64_LEN

export const isChainLink = (value: unknown): value is ChainLink =>
  isRecord(value) &&
  isKeyText(value.fromAikPub) &&
  isKeyText(value.toAikPub) &&
  typeof value.link === 'string' &&
  isWhole(value.link.length, 1, LINK_TEXT_MAX)
