// One hop of a side walk. A hop that doesn't fit waits or ends the walk, and the change then reaches the person as an
// ordinary one; only proof of a lie marks the pin.

import { verifyResetLink } from '../roster/account-signatures.ts'
import { openAnyRoster } from '../roster/signed.ts'
import type { SecretRosterV2 } from '../roster/types.ts'
import { addHeld, heldRosterOf, rememberAll } from './held.ts'
import { tamper, withoutSide } from './marks.ts'
import { askAfter, everHkIds, walkedPast } from './queries.ts'
import { asLinkedStart, checkStartAfter, pinOf, sdIdsOf } from './start.ts'
import type {
  ChainLink,
  CurrentIdentity,
  PageResult,
  PinAsk,
  PinEvent,
  RosterPage,
  RosterPin,
  SideWalk,
} from './types.ts'
import { tamperFor, walk } from './walk.ts'

interface Hop {
  /** The pin without its side walk. */
  old: RosterPin
  link: ChainLink
  page: RosterPage
  current: CurrentIdentity
  events: PinEvent[]
  now: number
}

type Outcome = Pick<Hop, 'old' | 'events'>

/**
 * Keeps the side walk as it is and asks for nothing, so a later page can take it up at the same
 * point.
 */
const waiting = ({ old, events }: Outcome, side: SideWalk): PageResult => ({
  pin: { ...old, side },
  events,
  needMore: false,
})

const asking = (hop: Outcome, side: SideWalk, ask: PinAsk): PageResult => ({
  ...waiting(hop, side),
  needMore: true,
  ask,
})

const fromStart = ({ toAikPub }: ChainLink): PinAsk => ({ aikPub: toAikPub, sinceEpoch: 0 })

/** After a proven hop the pinned chain is asked once more, so that the service can send fresh links. */
function ending(old: RosterPin, { chain, needPrev, ...side }: SideWalk): PageResult {
  // With no hop proven, the side walk is dropped and the plain question brings the change back as
  // an ordinary one.
  if (!side.passed?.length) return { pin: old, events: [], needMore: true, ask: {} }
  return asking({ old, events: [] }, { ...side, ended: true }, side.restarted ? {} : askAfter(old))
}

/** The side walk once `start` has proven that `prev` is left. */
function passing({ needPrev, ...side }: SideWalk, prev: RosterPin, start: SecretRosterV2): SideWalk {
  const carried = sdIdsOf(start)
  const held = [...side.held, heldRosterOf(prev, carried, true)]
  const passed = [...new Set([...(side.passed ?? []), prev.aikPub])]
  // Dropped devices and the start's HK are measured against the pinned chain, so only the first
  // hop sets them. If the pin lists a, b, c and the start lists a, c, then b is dropped.
  if (side.hop > 0) return { ...side, held, passed }
  const leftBehind = [...sdIdsOf(prev)].filter((sdId) => !carried.has(sdId))
  const dropped = [...new Set([...side.dropped, ...leftBehind])]
  return { ...side, held, passed, dropped, startHkPub: side.startHkPub ?? start.hk?.hkPub }
}

/**
 * The one step that puts the new chain in place of the pinned one; until then the pin stays on its
 * old AIK. `verified` falls back to false, since it was given to the old AIK, and `vouched`
 * records where the pin came from. The old AIK is passed as the one to keep, so a long row of hops
 * can't push it out.
 */
function move(
  { old, events, now }: Hop,
  { held }: SideWalk,
  { side, partial, floor, ...chain }: RosterPin,
): PageResult {
  const left = held.map(({ aikPub, finalEpoch, finalHash }) => ({ aikPub, epoch: finalEpoch, rosterHash: finalHash }))
  const pin = {
    ...chain,
    userId: old.userId,
    heldAiks: rememberAll(old.heldAiks, left, old.aikPub),
    heldRosters: addHeld(old.heldRosters, held),
    verified: false,
    vouched: { fromAikPub: old.aikPub, at: now },
    pinnedAt: old.pinnedAt,
  }
  return {
    pin,
    events: [...events, { kind: 'reset', fromAikPub: old.aikPub, linked: true, quiet: true }],
    needMore: false,
  }
}

function afterWalking(hop: Hop, side: SideWalk, chain: RosterPin): PageResult {
  const { old, link, page, current, now } = hop
  const next = { ...side, chain }
  const nextLink = side.links[side.hop + 1]
  const askRest = () => asking(hop, next, { aikPub: link.toAikPub, sinceEpoch: chain.epoch })

  // A named chain is not the account's current one, so there must be a further hop. Its start is
  // asked for with the chain just walked as `prev`, and `chain` is left out so that the next page
  // goes through `beginHop`.
  if (page.chainAikPub !== undefined) {
    if (page.more) return askRest()
    if (!nextLink) return ending(old, next)
    const { chain: _, ...between } = next
    return asking(hop, { ...between, hop: side.hop + 1, prev: chain }, fromStart(nextLink))
  }
  // Entries that reach past the epoch the service calls current contradict it, which marks the
  // pin. Falling short, or another hash at the same epoch, only makes the walk wait.
  if (chain.epoch > current.epoch) return tamper(old, 'bad-chain', now)
  if (chain.epoch !== current.epoch) return page.more ? askRest() : waiting(hop, next)
  if (chain.rosterHash !== current.hash) return waiting(hop, next)
  // A link left over at the current head means that the links don't describe this account's path,
  // so the walk ends without a move.
  return nextLink ? ending(old, next) : move(hop, next, chain)
}

function beginHop(hop: Hop, side: SideWalk): PageResult {
  const { old, link, page, events, now } = hop
  const { userId } = old
  if (page.entries.length === 0) return waiting(hop, side)

  const prev = side.prev ?? old
  const start = asLinkedStart(openAnyRoster(page.entries[0], userId))
  const fits = start?.roster.aikPub === link.toAikPub && link.fromAikPub === prev.aikPub && prev.v2
  if (!fits || !verifyResetLink(link.link, userId, link.fromAikPub, link.toAikPub, start.hash)) return ending(old, side)

  // The start follows another head than the one known for `prev`. If `prev` has already walked
  // past that head, this is a rollback; otherwise `prev` may be behind and more of its chain is
  // asked for. `needPrev` remembers the epoch asked from, so that the same question isn't put
  // twice.
  if (start.roster.prevHash !== prev.rosterHash) {
    if (walkedPast(prev, start.roster.prevHash)) return tamper(old, 'rollback', now)
    if (side.needPrev === prev.epoch) return waiting(hop, side)
    return asking(hop, { ...side, needPrev: prev.epoch }, askAfter(prev))
  }
  // The result isn't used: a start that doesn't fit can only show itself by throwing, which
  // `sideStep` turns into "bad-chain".
  checkStartAfter(prev, start.roster, everHkIds({ ...old, side }))
  const next = passing(side, prev, start.roster)
  const chain = { ...pinOf(start, userId, now), heldRosters: addHeld(old.heldRosters, next.held) }
  return afterWalking(hop, next, walk(chain, page.entries.slice(1), userId, events))
}

/** Takes a page of the chain that the hop leads to; null for any other. */
export function sideStep(base: RosterPin, page: RosterPage, now: number): PageResult | null {
  const { side } = base
  const { current } = page
  const link = side?.links[side.hop]
  if (!side || !link || !current || base.tampered || base.pendingChange) return null
  // A page without `chainAikPub` is of the current chain, so the current AIK stands in for it.
  if ((page.chainAikPub ?? current.aikPub) !== link.toAikPub) return null

  const hop: Hop = { old: withoutSide(base), link, page, current, events: [], now }
  try {
    if (!side.chain) return beginHop(hop, side)
    return afterWalking(hop, side, walk(side.chain, page.entries, base.userId, hop.events))
  } catch {
    return tamper(hop.old, 'bad-chain', now)
  }
}

/** Takes a page of the chain that the hop leaves, once more of it was asked; null for any other. */
export function prevStep(base: RosterPin, page: RosterPage, now: number): PageResult | null {
  const { side } = base
  const link = side?.links[side.hop]
  if (!side || !link || side.chain || side.needPrev === undefined || base.tampered || base.pendingChange) return null
  const old = withoutSide(base)
  const prev = side.prev ?? old
  if (side.passed?.includes(prev.aikPub) || page.chainAikPub !== prev.aikPub) return null
  if (!page.current || page.current.aikPub === prev.aikPub) return null

  const events: PinEvent[] = []
  let walked: RosterPin
  try {
    walked = walk(prev, page.entries, base.userId, events)
  } catch (error) {
    // Only at hop 0 is the walked chain the pinned AIK's own, which the last argument tells.
    return tamperFor(error, old, now, side.hop === 0)
  }
  if (walked.epoch === prev.epoch) return page.more ? tamper(old, 'no-chain', now) : waiting({ old, events }, side)

  // Before the first hop is proven `prev` is the pin itself, so the walked state becomes the pin;
  // later it is an in-between chain and goes into the side walk instead.
  const outcome = { old: side.prev ? old : walked, events }
  const { needPrev, ...next } = side.prev ? { ...side, prev: walked } : side
  if (page.more) return asking(outcome, { ...next, needPrev: walked.epoch }, askAfter(walked))
  // With `prev` brought forward, say from epoch 4 to 6, the start of the next chain is asked for
  // again and `beginHop` compares it with the new head. `needPrev` is cleared, so one more
  // question from epoch 6 stays possible.
  return asking(outcome, next, fromStart(link))
}
