// Judges one opened roster against the head that it claims to follow. The first broken rule throws "bad-chain".

import { isWhole } from '../bytes.ts'
import { ensure } from '../error.ts'
import { hkIdOf } from '../keys.ts'
import {
  type RecoveryEntry,
  type RosterDevice,
  type SecretRoster,
  type SecretRosterV2,
  VIA,
  VIA_MAX,
  ZERO_HASH_B64,
} from './types.ts'

/**
 * The flat form that `checkFollows` needs. `hash` is the head's own hash, which the next roster
 * must repeat as its `prevHash`.
 */
export interface RosterHead extends Pick<SecretRoster, 'aikPub' | 'epoch' | 'devices'> {
  hash: string
}

/**
 * Leaves out how the head itself began or was linked, since no rule for a successor looks at that.
 */
interface RosterHeadV2 {
  roster: Omit<SecretRosterV2, 'prevHash' | 'linkedStart' | 'restoredStart'>
  hash: string
}

export interface RosterDiff {
  added: RosterDevice[]
  removed: RosterDevice[]
}

/**
 * "none" means that neither roster has an entry, "kept" that both have the same one.
 */
type RecoveryChange = 'none' | 'kept' | 'added' | 'removed' | 'replaced'

interface RosterDiffV2 extends RosterDiff {
  hkRotated: boolean
  recovery: RecoveryChange
}

/**
 * Sets that the caller gathers over the whole history. A head lists only what is current, so it
 * can't show what was there before.
 */
type Known = ReadonlySet<string>
type MaybeRecovery = RecoveryEntry | null | undefined

/**
 * `via` is missing on purpose: the version-1 comparison ignores it and `sameDeviceV2` adds it.
 */
const DEVICE_FIELDS = ['sdId', 'xPub', 'edPub', 'label', 'platform', 'addedAt', 'addedEpoch'] as const
const RECOVERY_FIELDS = ['recPub', 'recAuthPub', 'recAddedAt', 'recAddedEpoch'] as const

/**
 * The `asserts` return type narrows what was checked, so later lines can use, for example,
 * `roster.hk.hkPub` without another null test.
 */
function rule(holds: unknown, message: string): asserts holds {
  ensure(holds, 'bad-chain', message)
}

const sameDevice = (a: RosterDevice, b: RosterDevice): boolean => DEVICE_FIELDS.every((field) => a[field] === b[field])

const sameDeviceV2 = (a: RosterDevice, b: RosterDevice): boolean => sameDevice(a, b) && a.via === b.via

/**
 * Null and undefined both read as four undefined fields, so two missing entries are the same, and
 * an entry never equals a missing one.
 */
export const sameRecovery = (a: MaybeRecovery, b: MaybeRecovery): boolean =>
  RECOVERY_FIELDS.every((field) => a?.[field] === b?.[field])

/** The set may hold a history key as its public key or as its id. */
export const listedEver = (everHkPubs: Known, hkPub: string): boolean =>
  everHkPubs.has(hkPub) || everHkPubs.has(hkIdOf(hkPub))

/**
 * Matches by `sdId` alone. Whether the other fields still agree is left to the caller.
 */
const entryOf = (devices: readonly RosterDevice[], { sdId }: RosterDevice) =>
  devices.find((device) => device.sdId === sdId)

const hasStartFlag = (roster: SecretRosterV2) => roster.linkedStart || roster.restoredStart

const startsFromNothing = (roster: SecretRoster) => roster.epoch === 1 && roster.prevHash === ZERO_HASH_B64

/**
 * Undefined for an empty roster and for two or more devices, so one optional read at the caller
 * tests both the count and the entry.
 */
const onlyDevice = ({ devices }: SecretRoster) => (devices.length === 1 ? devices[0] : undefined)

export function checkChainStart(roster: SecretRoster): void {
  rule(startsFromNothing(roster), 'a chain starts at epoch 1')
  rule(onlyDevice(roster)?.addedEpoch === 1, 'a chain starts with exactly its minting device')
}

/**
 * Here a recovery entry is optional but a history key is not. Rosters with a start flag have to be
 * judged by other rules.
 */
export function checkChainStartV2(roster: SecretRosterV2): void {
  rule(startsFromNothing(roster) && !hasStartFlag(roster), 'an unlinked chain starts at epoch 1, flags 0, no prevHash')
  const minter = onlyDevice(roster)
  rule(
    minter?.addedEpoch === 1 && minter.via === VIA.first,
    'a chain starts with exactly its minting device, via first',
  )
  rule(roster.hk?.hkEpoch === 1, 'a chain start lists HK₁')
  rule(!roster.recovery || roster.recovery.recAddedEpoch === 1, 'recAddedEpoch at a chain start')
}

/** The first roster under a new AIK, which carries devices over from the previous chain's head. */
export function checkLinkedStart(roster: SecretRosterV2, previous: RosterHeadV2, everHkPubs: Known): void {
  const { userId, aikPub, devices, recovery } = previous.roster
  rule(roster.epoch === 1 && roster.linkedStart && !roster.restoredStart, 'a linked start is epoch 1, flags 1')
  rule(roster.prevHash === previous.hash, 'a linked start names its head')
  // Not implied by the line above, which would accept the zero hash if `previous.hash` were zero
  // too.
  rule(roster.prevHash !== ZERO_HASH_B64, 'a linked start has a prevHash')
  rule(roster.userId === userId, 'another account')
  rule(roster.aikPub !== aikPub, 'a linked start changes the AIK')
  rule(roster.devices.length > 0, 'a linked start keeps a device')
  for (const device of roster.devices) {
    const before = entryOf(devices, device)
    rule(before, 'a linked start never adds a device')
    // Epochs begin anew with the new AIK. A device that the old head lists with `addedEpoch` 5
    // must now appear with 1, and with every other field, `via` included, unchanged.
    rule(sameDeviceV2(device, { ...before, addedEpoch: 1 }), 'a carried device changed')
  }
  rule(roster.hk?.hkEpoch === 1, 'a linked start lists HK at 1')
  // A reset must bring a fresh history key. `everHkPubs` has to span the earlier chains as well,
  // or an old key could come back here.
  rule(!listedEver(everHkPubs, roster.hk.hkPub), 'an HK never returns')
  // The entry may be dropped, or carried with its epoch set to 1. If the old head had none, the
  // right side is null, which matches no entry.
  rule(
    !roster.recovery || sameRecovery(roster.recovery, recovery && { ...recovery, recAddedEpoch: 1 }),
    'a linked start never introduces a recovery entry',
  )
}

/**
 * Shared by both versions and by the upgrade between them. An emptied roster can't be followed, so
 * going on from there takes a new chain.
 */
function checkFollows(head: RosterHead, next: SecretRoster): void {
  rule(next.aikPub === head.aikPub, 'AIK changed without a reset')
  rule(head.devices.length > 0, 'an empty roster is final')
  rule(next.epoch === head.epoch + 1, 'epoch is not head + 1')
  rule(next.prevHash === head.hash, 'prevHash does not link')
}

/**
 * Expects `checkFollows` to have passed, since new devices are measured against `next.epoch`. Kept
 * devices must be identical, so changing a label in place is refused.
 */
function diffDevices(before: readonly RosterDevice[], next: SecretRoster, removedEver: Known, version: 1 | 2) {
  const same = version === 1 ? sameDevice : sameDeviceV2
  const added: RosterDevice[] = []
  for (const device of next.devices) {
    const kept = entryOf(before, device)
    if (kept) {
      rule(same(kept, device), 'a kept device changed')
      continue
    }
    // After a head at epoch 4, a device that first appears in the next roster must say 5. It can't
    // claim to have been there earlier.
    rule(device.addedEpoch === next.epoch, 'new device addedEpoch')
    rule(version === 1 || isWhole(device.via, VIA.scan, VIA_MAX), 'an added device names how it was added')
    // The head no longer lists a removed device, so without this set it would look like a new one.
    rule(!removedEver.has(device.sdId), 'a removed device came back')
    added.push(device)
  }
  // Whatever the head lists and the next roster doesn't. The caller has to add these to
  // `removedEver` before it judges the following roster.
  return { added, removed: before.filter((device) => !entryOf(next.devices, device)) }
}

export function checkSuccessor(head: RosterHead, next: SecretRoster, removedEver: Known): RosterDiff {
  checkFollows(head, next)
  return diffDevices(head.devices, next, removedEver, 1)
}

/** The first version-2 roster after a version-1 head. */
export function checkUpgradeSuccessor(head: RosterHead, next: SecretRosterV2): void {
  // The upgrade continues the same chain: same AIK, next epoch, linked by hash.
  checkFollows(head, next)
  rule(!hasStartFlag(next), 'flags')
  // Equal counts, together with every device being found in the head, mean that nobody is missing.
  // This relies on each `sdId` being listed once.
  rule(next.devices.length === head.devices.length, 'an upgrade adds or removes nobody')
  for (const device of next.devices) {
    const before = entryOf(head.devices, device)
    // `sameDevice` and not `sameDeviceV2`, because the version-1 entry is compared without `via`.
    // The new entry's own `via` is checked by itself.
    rule(
      before && device.via === VIA.legacy && sameDevice(before, device),
      'an upgrade carries the v1 head byte for byte, via 0',
    )
  }
  // The first history key of an upgraded chain isn't at epoch 1. If the head is at 6, the upgrade
  // is at 7, and so is `hkEpoch`.
  rule(next.hk?.hkEpoch === next.epoch, 'an upgrade lists HK₁ at its epoch')
  rule(!next.recovery || next.recovery.recAddedEpoch === next.epoch, 'recAddedEpoch')
}

function recoveryChange(before: RecoveryEntry | null, { recovery, epoch }: SecretRosterV2): RecoveryChange {
  if (!recovery) return before ? 'removed' : 'none'
  // Must come before the rules below, which would reject an unchanged entry because its keys are
  // the same.
  if (sameRecovery(before, recovery)) return 'kept'
  // With no entry before, both comparisons are against undefined and hold. With one, a new date or
  // a single new key isn't enough: both keys must differ.
  rule(
    recovery.recPub !== before?.recPub && recovery.recAuthPub !== before?.recAuthPub,
    'recPub and recAuthPub change together or not at all',
  )
  rule(recovery.recAddedEpoch === epoch, 'recAddedEpoch')
  return before ? 'replaced' : 'added'
}

/**
 * Returns whether the history key is new, and throws on anything between kept and properly
 * replaced. The same key under another epoch is one such case.
 */
function rotatesHk({ hk: before }: RosterHeadV2['roster'], { hk, epoch }: SecretRosterV2, everHkPubs: Known): boolean {
  rule(before && hk, 'history entry')
  if (hk.hkPub === before.hkPub && hk.hkEpoch === before.hkEpoch) return false
  rule(hk.hkPub !== before.hkPub, 'hkEpoch changed alone')
  rule(hk.hkEpoch === epoch, 'a new HK is listed at its epoch')
  rule(!listedEver(everHkPubs, hk.hkPub), 'an HK never returns')
  return true
}

export function checkSuccessorV2(
  head: RosterHeadV2,
  next: SecretRosterV2,
  removedEver: Known,
  everHkPubs: Known,
): RosterDiffV2 {
  // Spreads the nested head into the flat form that the shared check takes.
  checkFollows({ ...head.roster, hash: head.hash }, next)
  rule(!hasStartFlag(next), 'flags')
  const diff = diffDevices(head.roster.devices, next, removedEver, 2)
  const recovery = recoveryChange(head.roster.recovery, next)
  // Has to come before `rotatesHk`, which demands a history key that an empty roster must not
  // have.
  if (next.devices.length === 0) {
    rule(!next.hk, 'an empty roster lists no HK')
    // The last step may remove the remaining devices but not touch recovery, so the entry stays as
    // the previous head left it.
    rule(sameRecovery(head.roster.recovery, next.recovery), 'an empty roster keeps the recovery entry')
    // Counts as rotated, because the old history key is no longer listed, although no new one
    // takes its place.
    return { ...diff, hkRotated: true, recovery }
  }
  const hkRotated = rotatesHk(head.roster, next, everHkPubs)
  // Whoever is removed still knows the old history key, so removing a device, or dropping or
  // replacing the recovery entry, needs a new one. Adding a device or a first recovery entry shuts
  // nobody out and may keep it. Rotating without such a change is allowed too.
  const locksSomeoneOut = diff.removed.length > 0 || recovery === 'removed' || recovery === 'replaced'
  rule(hkRotated || !locksSomeoneOut, 'this change must rotate the HK')
  return { ...diff, hkRotated, recovery }
}
