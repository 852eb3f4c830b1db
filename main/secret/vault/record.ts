// What the vault stores for one account, as JSON with these keys. Secrets and public keys are base64url.
// A record is never changed in place; a field that is set to `undefined` is left out when it is stored.

import type { LostFrame, RestoreFrame, SuccessorFrame, VaultAlert } from '../../../bridge/secret-records.ts'
import type { AnchorBlock } from '../../../shared/secret/history/links.ts'
import type { HistoryKeyRing } from '../../../shared/secret/history/types.ts'
import type { CarriedPin, RosterPin } from '../../../shared/secret/pins/types.ts'
import type { SecretPlatform } from '../../../shared/secret/platform.ts'
import type { SignedRoster } from '../../../shared/secret/roster/types.ts'

export interface DeviceSecrets {
  xSk: string
  edSk: string
}

/** By contact id. The ids are foreign: read with `seedOf`, and add by a computed key or `Object.fromEntries`. */
type Seeds = Readonly<Record<string, CarriedPin>>

/** Key material that was set aside. */
export interface RetiredEntry extends DeviceSecrets {
  at: number
  aikSk?: string
  /** The AIK is that of an own request, which may have landed although its answer was lost. */
  pending?: true
  link?: string
  /** This and the next six: what a displaced install gets back when the real chain returns. */
  pin?: RosterPin
  ownCarried?: CarriedPin
  seeds?: Seeds
  hk?: HistoryKeyRing
  anchor?: AnchorBlock
  pendingHks?: readonly PendingHk[]
  joinHk?: string
  /** False: the next own page is asked of the displacing chain, not of this entry's. */
  ask?: boolean
  /** This entry's chain listed the device when its walk began anew. */
  listedAtStart?: boolean
}

export interface PendingRequest extends SignedRoster {
  link?: string
}

/** Under `aikPub`, the devices added up to `epoch` and those in `sdIds` need no "was this you?". */
export interface AlertAck {
  aikPub: string
  epoch: number
  sdIds: readonly string[]
}

export interface AwaitingKey {
  aikPub: string
  at: number
  pin: RosterPin
  /** The person's answer to the keys-changed question. */
  ok?: true
  no?: true
}

/** The history key of a roster that is signed and not yet seen on the chain. */
export interface PendingHk {
  epoch: number
  hkPub: string
  sk: string
  frame: SuccessorFrame | LostFrame | RestoreFrame
  aikPub?: string
  prevHash?: string
  anchor?: AnchorBlock
  refused?: true
}

/** The one successor that was signed on a head. */
export interface SignedNext {
  aikPub: string
  prevHash: string
  /** Two successors with the same key are the same change. */
  key: string
  frame: SuccessorFrame
  refused?: true
}

export interface RestoreSeed {
  /** The own head before the restore. */
  pin: RosterPin
  at: number
  /** Set when the restore has landed. */
  until?: number
  /** By contact id, the `sentAt` of the row that seeded the contact. */
  seeded?: Readonly<Record<string, number>>
}

export interface SecretAccountRecord extends DeviceSecrets {
  v: 1
  userId: string
  label: string
  platform: SecretPlatform
  /** The contacts whose pin is stored. */
  pinIds: readonly string[]
  aikSk?: string
  /** Set while the AIK came from an approving device and the own chain doesn't list this one yet. */
  aikReceivedAt?: number
  /** Minted here, and not yet seen on the own chain. */
  pendingAikSk?: string
  pendingKind?: 'create' | 'reset' | 'restore'
  pendingRequest?: PendingRequest
  pendingLost?: LostFrame
  ownPin?: RosterPin
  /** The own pin, set aside while a chain under another AIK is walked page by page. */
  heldOwnPin?: RosterPin
  /** The own head as the approving device carried it over. */
  ownCarried?: CarriedPin
  /** The walk of several pages that is under way began on a certified install. */
  walkFromCertified?: true
  certifiedAt?: number
  alertAck?: AlertAck
  awaitingKey?: AwaitingKey
  /** The AIKs that the person disowned. */
  keysChangedNo?: readonly string[]
  b2Alerts?: readonly VaultAlert[]
  retired?: readonly RetiredEntry[]
  /** Never used or admitted here again. */
  burnedSdIds?: readonly string[]
  seeds?: Seeds
  restoreSeed?: RestoreSeed
  hk?: HistoryKeyRing
  anchor?: AnchorBlock
  /** Handed over by an approval, and not yet in the ring. */
  joinHk?: string
  pendingHks?: readonly PendingHk[]
  signedNext?: readonly SignedNext[]
  nudgeDismissed?: true
}

export type MaybeRecord = SecretAccountRecord | null | undefined

export type PinnedRecord = SecretAccountRecord & { ownPin: RosterPin }

export type HolderRecord = PinnedRecord & { aikSk: string }

export const seedOf = ({ seeds = {} }: SecretAccountRecord, contactId: string): CarriedPin | undefined =>
  Object.hasOwn(seeds, contactId) ? seeds[contactId] : undefined
