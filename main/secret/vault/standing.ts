// What a record says of this install's place in its account.

import type { CertifiedState, DeviceState, SecretVaultState } from '../../../bridge/secret-records.ts'
import { b64u } from '../../../shared/secret/bytes.ts'
import { hkIdOf } from '../../../shared/secret/keys.ts'
import { pinUsable } from '../../../shared/secret/pins/queries.ts'
import type { RosterPin } from '../../../shared/secret/pins/types.ts'
import { deviceFingerprint } from '../../../shared/secret/safety.ts'
import { aikPub, entryIn, keysOf, listsIn, sdIdOf } from './keys.ts'
import type {
  AwaitingKey,
  DeviceSecrets,
  HolderRecord,
  MaybeRecord,
  PinnedRecord,
  RetiredEntry,
  SecretAccountRecord,
} from './record.ts'

/** A type of its own, so that a holder that isn't certified stays a holder to the compiler. */
export type CertifiedRecord = HolderRecord & { readonly isCertified?: true }

export type DisplacedEntry = RetiredEntry & { aikSk: string }

/** Enough to claim a session and to sign a linked reset or a veto, even when the own pin is red. */
export const holdsAik = (record: MaybeRecord): record is HolderRecord =>
  record?.ownPin !== undefined && record.ownPin.aikPub === aikPub(record.aikSk) && listsIn(record.ownPin, record)

export function certified(record: MaybeRecord): record is CertifiedRecord {
  if (!holdsAik(record)) return false
  const { ownPin, label, platform } = record
  const entry = entryIn(ownPin, record)
  return !ownPin.tampered && !ownPin.partial && !ownPin.floor && entry?.label === label && entry.platform === platform
}

export function awaitingListed(record: MaybeRecord): record is PinnedRecord & { awaitingKey: AwaitingKey } {
  if (!record?.awaitingKey || record.aikSk) return false
  const { ownPin, awaitingKey } = record
  return ownPin?.aikPub === awaitingKey.aikPub && pinUsable(ownPin) && listsIn(ownPin, record)
}

/** The retired entry that a page of the real chain may still bring back. */
export function restorable({ ownPin, aikSk, retired = [] }: SecretAccountRecord): DisplacedEntry | undefined {
  const from = ownPin?.pendingChange?.fromAikPub
  if (!from || aikSk) return undefined
  return retired.findLast(
    (entry): entry is DisplacedEntry => Boolean(entry.pin ?? entry.ownCarried) && aikPub(entry.aikSk) === from,
  )
}

const listsOnly = (pin: RosterPin | undefined, secrets: DeviceSecrets) =>
  pin?.devices.length === 1 && !pin.partial && listsIn(pin, secrets)

/** Judged only by pins under an AIK that this install holds. */
export function soleDevice(record: SecretAccountRecord): boolean {
  const { ownPin, heldOwnPin } = record
  const held = aikPub(record.aikSk)
  if (ownPin?.aikPub === held && !ownPin.partial) return listsOnly(ownPin, record)
  if (heldOwnPin?.aikPub === held) return listsOnly(heldOwnPin, record)
  const entry = restorable(record)
  return entry !== undefined && listsOnly(entry.pin, entry)
}

/** A disowned install signs, seals and publishes nothing under the own pin's AIK. */
export const disowned = ({ ownPin, keysChangedNo = [] }: SecretAccountRecord): boolean =>
  ownPin !== undefined && keysChangedNo.includes(ownPin.aikPub)

export const loneWithoutKey = ({ v2, devices }: RosterPin): boolean =>
  v2 !== undefined && devices.length === 1 && !v2.recovery

/** The minute after a restore in which contacts are pinned from own earlier messages, and not by first use. */
export const seeding = ({ restoreSeed }: SecretAccountRecord, now: number): boolean => now < (restoreSeed?.until ?? 0)

/** An install that knew the account's identity never makes a first one without asking. */
export function knewIdentity(record: SecretAccountRecord): boolean {
  const { aikSk, ownPin, heldOwnPin, ownCarried, aikReceivedAt, pendingKind, retired = [] } = record
  return (
    [aikSk, ownPin, heldOwnPin, ownCarried, aikReceivedAt].some((evidence) => evidence !== undefined) ||
    pendingKind === 'reset' ||
    pendingKind === 'restore' ||
    retired.some((entry) => entry.aikSk && (!entry.pending || entry.link))
  )
}

export const headHkId = ({ v2 }: RosterPin): string | null => (v2?.hk ? hkIdOf(v2.hk.hkPub) : null)

export const fingerprintOf = (secrets: DeviceSecrets): string[] => deviceFingerprint(b64u(keysOf(secrets).edPub))

const describeDevice = (record: SecretAccountRecord) => ({
  sdId: sdIdOf(record),
  fingerprint: fingerprintOf(record),
  ...(soleDevice(record) && { sole: true as const }),
})

function certifiedState(record: CertifiedRecord): CertifiedState {
  const { ownPin } = record
  const hkId = headHkId(ownPin)
  return {
    kind: 'certified',
    ...describeDevice(record),
    aikPub: ownPin.aikPub,
    epoch: ownPin.epoch,
    devices: ownPin.devices.map(({ sdId, label, platform }) => ({ sdId, label, platform })),
    ...(disowned(record) && { disowned: true }),
    ...(ownPin.v2 && { v2: true }),
    ...(hkId && { headHkId: hkId }),
  }
}

const deviceState = (record: SecretAccountRecord): DeviceState => ({
  kind: 'device',
  ...describeDevice(record),
  pendingReset: record.pendingKind === 'reset',
  ...(holdsAik(record) && record.ownPin.tampered && { red: true }),
  ...(restorable(record) && { displaced: true }),
  ...(awaitingListed(record) && {
    awaitingKey: record.awaitingKey.ok ? 'answered' : 'asked',
    ownAikPub: record.ownPin.aikPub,
    ownEpoch: record.ownPin.epoch,
  }),
})

export function stateOf(record: MaybeRecord): SecretVaultState {
  if (!record) return { kind: 'none' }
  return certified(record) ? certifiedState(record) : deviceState(record)
}
