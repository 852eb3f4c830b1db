// A pin on its way to a new device of the same account, and the seed that it becomes there.

import { SECRET_CARRIED_HELD_MAX, SECRET_HELD_ROSTER_HK_IDS_MAX, SECRET_HELD_ROSTERS_CARRIED_MAX } from '../limits.ts'
import { keyOnly } from './held.ts'
import { emptyPin } from './stored.ts'
import { type CarriedPin, type HeldRoster, isKeyText, type PinHead, type RosterPin } from './types.ts'

/** The newest head that the pin knows of, walked or not. */
export function highestHead(pin: RosterPin): PinHead {
  const { epoch, rosterHash } = pin.floor && pin.floor.epoch > pin.epoch ? pin.floor : pin
  return { epoch, rosterHash }
}

export const leftAiks = ({ heldAiks, pendingChange }: RosterPin): string[] =>
  [...heldAiks.map(({ aikPub }) => aikPub), pendingChange?.fromAikPub].filter(isKeyText)

export const carriedRosters = ({ heldRosters = [] }: Pick<CarriedPin, 'heldRosters'>): HeldRoster[] =>
  heldRosters.slice(-SECRET_HELD_ROSTERS_CARRIED_MAX)

const withNewestHkIds = (held: HeldRoster): HeldRoster =>
  held.hkIds.length > SECRET_HELD_ROSTER_HK_IDS_MAX
    ? { ...held, hkIds: held.hkIds.slice(0, SECRET_HELD_ROSTER_HK_IDS_MAX), hkIdsTruncated: true }
    : held

export function carryPin(pin: RosterPin): CarriedPin {
  const { userId, aikPub, verified, pendingChange: change } = pin
  const left = [...leftAiks(pin), ...(pin.side?.passed ?? [])].filter((key) => isKeyText(key) && key !== aikPub)
  const heldRosters = carriedRosters(pin).map(withNewestHkIds)
  return {
    userId,
    aikPub,
    ...highestHead(pin),
    verified,
    tampered: Boolean(pin.tampered || pin.forked),
    ...(pin.forked && { forked: true }),
    ...(isKeyText(change?.fromAikPub) && {
      pendingChange: { fromAikPub: change.fromAikPub, linked: change.linked, wasVerified: change.wasVerified },
    }),
    heldAiks: left.filter((key, at) => left.lastIndexOf(key) === at).slice(-SECRET_CARRIED_HELD_MAX),
    ...(heldRosters.length > 0 && { heldRosters }),
  }
}

/** A seed: it has walked nothing, and can't be used before it has reached the carried head. */
export function pinFromCarried(carried: CarriedPin, now: number): RosterPin {
  const { userId, aikPub, epoch, rosterHash, verified, pendingChange } = carried
  const heldRosters = carriedRosters(carried)
  return {
    ...emptyPin(userId, aikPub, now),
    heldAiks: carried.heldAiks.map(keyOnly),
    verified,
    ...(pendingChange && { pendingChange: { ...pendingChange, at: now } }),
    ...(carried.tampered && { tampered: { reason: 'carried', at: now } }),
    ...(carried.forked && { forked: true }),
    ...(heldRosters.length > 0 && { heldRosters }),
    floor: { epoch, rosterHash },
  }
}

/** Puts the seed's trust onto a pin that was walked from the chain's start. */
export function carriedOnto(pin: RosterPin, seed: RosterPin): RosterPin {
  const { heldAiks, verified, pendingChange, tampered, forked, heldRosters, floor } = seed
  return {
    ...pin,
    heldAiks,
    verified,
    ...(pendingChange && { pendingChange }),
    ...(tampered && { tampered }),
    ...(forked && { forked }),
    ...(heldRosters && { heldRosters }),
    ...(floor && { floor }),
  }
}
