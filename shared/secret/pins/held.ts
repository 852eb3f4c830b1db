// What a pin keeps of the chains that its account left.

import { SECRET_HELD_ROSTER_DEVICES_MAX } from '../limits.ts'
import type { HeldAik, HeldRoster, RemovedDevice, RosterPin } from './types.ts'
import { isKeyText, PIN_HELD_AIKS_MAX, PIN_HELD_ROSTERS_MAX, PIN_REMOVED_MAX } from './types.ts'

/**
 * For AIKs that come from a carried pin, where no walked head is known.
 */
export const keyOnly = (aikPub: string): HeldAik => ({ aikPub, epoch: 0, rosterHash: '' })

export const heldAikOf = ({ aikPub, epoch, rosterHash }: RosterPin): HeldAik => ({ aikPub, epoch, rosterHash })

/** However many changes follow, the entry of the AIK `keep` is never pushed out. */
export function remember(list: readonly HeldAik[], entry: HeldAik, keep?: string): readonly HeldAik[] {
  if (!isKeyText(entry.aikPub)) return list
  // An AIK that is already in the list moves to the end with its new values, so the list runs from
  // oldest to newest.
  const all = [...list.filter(({ aikPub }) => aikPub !== entry.aikPub), entry]
  if (all.length <= PIN_HELD_AIKS_MAX) return all
  const kept = all.find(({ aikPub }) => aikPub === keep)
  if (!kept) return all.slice(-PIN_HELD_AIKS_MAX)
  // The kept entry takes the first place and the newest others fill the rest. If the limit were 3,
  // the list a, b, c with entry d and `keep` a would become a, c, d.
  return [kept, ...all.filter((held) => held !== kept).slice(1 - PIN_HELD_AIKS_MAX)]
}

export const rememberAll = (list: readonly HeldAik[], entries: readonly HeldAik[], keep?: string) =>
  entries.reduce((held, entry) => remember(held, entry, keep), list)

const heldDevice = ({ sdId, edPub, addedEpoch, removedEpoch }: RemovedDevice) => ({
  sdId,
  edPub,
  addedEpoch,
  removedEpoch,
})

/** `carried` are the devices that live on in the next chain. */
export function heldRosterOf(pin: RosterPin, carried: ReadonlySet<string>, closedByLink: boolean): HeldRoster {
  // A device that doesn't live on counts as removed one epoch after the last. With a final epoch
  // of 8 it gets 9, so `deviceAt` still finds it listed at 8; 0 means never removed.
  const head = pin.devices.map((device) => ({ ...device, removedEpoch: carried.has(device.sdId) ? 0 : pin.epoch + 1 }))
  const room = Math.max(0, SECRET_HELD_ROSTER_DEVICES_MAX - head.length)
  // The test for room is needed because `slice(-0)` would return the whole list instead of none.
  const removed = room > 0 ? pin.removed.slice(-room) : []
  return {
    aikPub: pin.aikPub,
    finalEpoch: pin.epoch,
    finalHash: pin.rosterHash,
    truncated: removed.length < pin.removed.length || pin.removed.length >= PIN_REMOVED_MAX,
    closedByLink,
    hkIdsTruncated: false,
    devices: [...head, ...removed].map(heldDevice),
    hkIds: pin.hkIds?.toReversed() ?? [],
  }
}

export function addHeld(list: readonly HeldRoster[] | undefined, additions: readonly HeldRoster[]): HeldRoster[] {
  // A roster for the same AIK is replaced, not doubled; beyond the limit the oldest ones fall out.
  const others = (list ?? []).filter((held) => !additions.some(({ aikPub }) => aikPub === held.aikPub))
  return [...others, ...additions].slice(-PIN_HELD_ROSTERS_MAX)
}
