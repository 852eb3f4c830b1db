// For tests: the pages that an honest service serves of an account's chains, oldest chain first.

import { SECRET_CHAIN_PAGE } from '../limits.ts'
import type { TestChain } from '../testing.ts'
import { applyRosterPage } from './apply.ts'
import { pinAsk } from './queries.ts'
import type { CarriedPin, PinAsk, PinEvent, RosterPage, RosterPin } from './types.ts'

/**
 * Plays both ends of a roster sync in memory, so that tests can run `applyRosterPage` without a
 * service. `pageOf` answers an ask from the given chains, and `sync` feeds each answer to the pin,
 * stores the result and asks again until no more is needed. The chains must be in order, because
 * the last one counts as current and those after the asked one supply the links.
 */
export const NOW = 1_800_000_000_000
/**
 * Bounds the loop in `sync`, so a pin that keeps asking fails the test instead of hanging it.
 */
const PAGES_MAX = 64

export function pageOf(chains: readonly TestChain[], { aikPub, sinceEpoch = 0 }: PinAsk = {}): RosterPage {
  const newest = chains.at(-1)
  if (!newest) throw new Error('no chain')
  // An AIK that is absent or unknown finds nothing, and the newest chain is then served from its
  // start.
  const asked = chains.find((chain) => chain.aikPub === aikPub)
  const { entries, link } = asked ?? newest
  // The epoch serves as an index: `sinceEpoch` 3 skips three entries and starts at epoch 4, given
  // that epochs count up from 1 without gaps.
  const from = asked ? sinceEpoch : 0
  // For chains A, B, C and an ask for A this is B and C, so the page names A as its chain and
  // lists the links A to B and B to C. For C it is empty, and the page carries the chain's own
  // `link` instead.
  const later = asked ? chains.slice(chains.indexOf(asked) + 1) : []
  return {
    userId: newest.userId,
    current: newest.current,
    entries: entries.slice(from, from + SECRET_CHAIN_PAGE),
    more: from + SECRET_CHAIN_PAGE < entries.length,
    ...(later.length > 0 && { chainAikPub: aikPub }),
    ...(later.length === 0 && link && { link: { fromAikPub: link.fromAikPub, sig: link.linkSig } }),
    links: later.flatMap(({ link }) =>
      link ? { fromAikPub: link.fromAikPub, toAikPub: link.toAikPub, link: link.linkSig } : [],
    ),
    ...(link && { inbound: { fromAikPub: link.fromAikPub, toAikPub: link.toAikPub, link: link.linkSig } }),
  }
}

interface SyncOptions {
  quiet?: boolean
  carried?: CarriedPin
  /** Lets the service lie. */
  alter?(page: RosterPage, number: number): RosterPage
}

/** Applies pages until none is asked for. Each pin passes through JSON, as it would through the store. */
export function sync(from: RosterPin | null, chains: readonly TestChain[], options: SyncOptions = {}) {
  const { quiet, carried, alter = (page: RosterPage) => page } = options
  const events: PinEvent[] = []
  let pin = from
  let ask = pinAsk(pin)
  for (let pages = 1; pages <= PAGES_MAX; pages++) {
    const page = alter(pageOf(chains, ask), pages)
    // `pageOf` has already thrown for an empty list, so the fallback for the user id is not
    // reached.
    const result = applyRosterPage(pin, page, NOW, chains[0]?.userId ?? '', carried, { quiet })
    if (!result.pin) throw new Error(`no pin: ${JSON.stringify(result.events)}`)
    const stored: RosterPin = JSON.parse(JSON.stringify(result.pin))
    // Collected before the exit below, so the events of the last page are included.
    events.push(...result.events)
    if (!result.needMore) return { pin: stored, events, pages }
    pin = stored
    ask = result.ask ?? { aikPub: stored.aikPub, sinceEpoch: stored.epoch }
  }
  throw new Error('the walk does not end')
}

export const pinnedAt = (...chains: TestChain[]): RosterPin => sync(null, chains).pin
