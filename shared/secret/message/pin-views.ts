// What the page reads from a pin when it opens, seals and shows messages. Only the vault changes a pin.

import { hasLeft } from '../pins/queries.ts'
import { type HeldRoster, PIN_REMOVED_MAX, type RosterPin } from '../pins/types.ts'
import type { RosterDevice } from '../roster/types.ts'

export type MaybePin = RosterPin | null | undefined

export interface ListedDevice {
  kind: 'listed'
  device: Pick<RosterDevice, 'sdId' | 'edPub' | 'label'>
  /** Found under an earlier identity; `removed` if it later left that identity's list. */
  held?: { removed: boolean }
}

type DeviceAt =
  ListedDevice | { kind: 'not-listed' | 'unknown-aik' | 'untrusted' | 'earlier' | 'forgotten' | 'pending' | 'stale' }

const NOT_LISTED = { kind: 'not-listed' } as const

export const heldRosterFor = (pin: RosterPin, aikPub: string): HeldRoster | undefined =>
  pin.heldRosters?.find((held) => held.aikPub === aikPub)

export const holdsAik = (pin: RosterPin, aikPub: string): boolean => pin.heldAiks.some((held) => held.aikPub === aikPub)

function inHeldRoster(pin: RosterPin, held: HeldRoster, epoch: number, sdId: string): DeviceAt {
  if (epoch > held.finalEpoch) return held.closedByLink ? NOT_LISTED : { kind: 'earlier' }
  const device = held.devices.find((entry) => entry.sdId === sdId)
  if (!device) return held.truncated ? { kind: 'forgotten' } : NOT_LISTED
  const removed = device.removedEpoch !== 0
  if (device.addedEpoch > epoch || (removed && device.removedEpoch <= epoch)) return NOT_LISTED
  const label = pin.devices.find((entry) => entry.sdId === sdId)?.label ?? ''
  return { kind: 'listed', device: { sdId, edPub: device.edPub, label }, held: { removed } }
}

function underOtherAik(pin: RosterPin, aikPub: string, epoch: number, sdId: string): DeviceAt {
  const held = heldRosterFor(pin, aikPub)
  if (held) return inHeldRoster(pin, held, epoch, sdId)
  return { kind: hasLeft(pin, aikPub) ? 'earlier' : 'unknown-aik' }
}

/** Whether the device was on the account's list at that epoch, which decides if its signature counts. */
export function deviceAt(pin: MaybePin, aikPub: string, epoch: number, sdId: string): DeviceAt {
  if (!pin?.aikPub) return { kind: 'unknown-aik' }
  if (pin.tampered) return { kind: 'untrusted' }
  if (aikPub !== pin.aikPub) return underOtherAik(pin, aikPub, epoch, sdId)
  if (pin.pendingChange) return { kind: 'pending' }
  if (pin.partial || pin.floor || epoch > pin.epoch) return { kind: 'stale' }
  const device = pin.devices.find((entry) => entry.sdId === sdId)
  if (device) return device.addedEpoch <= epoch ? { kind: 'listed', device } : NOT_LISTED
  const gone = pin.removed.find((entry) => entry.sdId === sdId)
  if (gone) return gone.addedEpoch <= epoch && epoch < gone.removedEpoch ? { kind: 'listed', device: gone } : NOT_LISTED
  return pin.removed.length >= PIN_REMOVED_MAX ? { kind: 'forgotten' } : NOT_LISTED
}

/** Null where the pin doesn't know. */
export function pinV2At(pin: MaybePin, aikPub: string, epoch: number): boolean | null {
  if (pin?.aikPub !== aikPub || epoch > pin.epoch) return null
  return pin.v2 !== undefined && epoch >= pin.v2.since
}

/** While the pin follows a linked reset, a sender already leaves out the dropped devices and uses the new key. */
export const pinSendView = (pin: RosterPin): { dropped: Set<string>; hkPub: string | null } => ({
  dropped: new Set(pin.side?.dropped),
  hkPub: pin.side?.startHkPub ?? pin.v2?.hk?.hkPub ?? null,
})
