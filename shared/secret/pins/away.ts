// A page of the pinned chain, while the account has moved on to another AIK.

import { ensure } from '../error.ts'
import { SECRET_LINKS_MAX } from '../limits.ts'
import { carriedOnto } from './carried.ts'
import { tamper } from './marks.ts'
import { hasLeft, pinUsable } from './queries.ts'
import { pinFromStart } from './start.ts'
import type { ChainLink, CurrentIdentity, PageResult, PinEvent, RosterPage, RosterPin } from './types.ts'
import { passFloor, tamperFor, walk } from './walk.ts'

function walkFromSeed(seed: RosterPin, [first, ...rest]: RosterPage['entries'], now: number, events: PinEvent[]) {
  const start = pinFromStart(first, seed.userId, now)
  ensure(start.aikPub === seed.aikPub, 'bad-chain', 'foreign entry')
  return walk(passFloor(carriedOnto(start, seed)), rest, seed.userId, events)
}

/** Whether the links lead without a gap from the pin to the current AIK, and never back. No signature is checked. */
function leadsToCurrent(links: readonly ChainLink[], pin: RosterPin, { aikPub }: CurrentIdentity): boolean {
  const follows = ({ fromAikPub }: ChainLink, at: number) => fromAikPub === (links[at - 1]?.toAikPub ?? pin.aikPub)
  const returns = ({ toAikPub }: ChainLink) => toAikPub === pin.aikPub || toAikPub === pin.pendingChange?.fromAikPub
  return (
    links.length <= SECRET_LINKS_MAX &&
    links.at(-1)?.toAikPub === aikPub &&
    links.every(follows) &&
    !links.some(returns) &&
    !hasLeft(pin, aikPub)
  )
}

/** Walks the pinned chain to its end, then begins a side walk or asks for the current chain. */
export function awayPage(
  base: RosterPin,
  fromSeed: boolean,
  page: RosterPage,
  current: CurrentIdentity,
  now: number,
  quiet: boolean,
): PageResult {
  if (fromSeed && page.entries.length === 0) return tamper(base, 'no-chain', now)
  const events: PinEvent[] = []
  let pin: RosterPin
  try {
    pin = fromSeed ? walkFromSeed(base, page.entries, now, events) : walk(base, page.entries, base.userId, events)
  } catch (error) {
    return tamperFor(error, base, now, true)
  }

  const goOn = { pin, events, needMore: true }
  if (page.more) {
    if (!fromSeed && pin.epoch === base.epoch) return tamper(base, 'no-chain', now)
    return { ...goOn, ask: { aikPub: base.aikPub, sinceEpoch: pin.epoch } }
  }
  const links: readonly ChainLink[] = Array.isArray(page.links) ? page.links : []
  const [first] = links
  if (!quiet || !first || !leadsToCurrent(links, pin, current) || !pinUsable(pin) || !pin.v2)
    return { ...goOn, ask: {} }
  const side = { links, hop: 0, held: [], dropped: [], at: now }
  return { ...goOn, pin: { ...pin, side }, ask: { aikPub: first.toAikPub, sinceEpoch: 0 } }
}
