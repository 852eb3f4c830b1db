// The one way in which a pin takes in what the service says of a chain. Whatever is wrong with a page turns the pin red.

import { ensure, orNull } from '../error.ts'
import { isSecretUserId } from '../ids.ts'
import { SECRET_CHAIN_PAGE, SECRET_LINKS_MAX } from '../limits.ts'
import { openAnyRoster } from '../roster/signed.ts'
import { awayPage } from './away.ts'
import { carriedOnto, pinFromCarried } from './carried.ts'
import { changeIdentity } from './change.ts'
import { tamper, withoutSide } from './marks.ts'
import { hasLeft } from './queries.ts'
import { givingUpSideWalk, ignored, sideWalkPage } from './side-walk.ts'
import { pinFromStart } from './start.ts'
import type { CarriedPin, CurrentIdentity, PageResult, PinEvent, RosterPage, RosterPin } from './types.ts'
import { isChainLink, isKeyText } from './types.ts'
import { finish, passFloor, tamperFor, walk } from './walk.ts'

interface Applying {
  page: RosterPage
  current: CurrentIdentity
  /** The base was made from a carried pin. */
  fromSeed: boolean
  now: number
}

/**
 * Absent links count as an empty list. Only the links are checked one by one here; the entries are
 * judged when they are opened and walked.
 */
const isWellShaped = ({ entries, links = [] }: RosterPage) =>
  Array.isArray(entries) &&
  entries.length <= SECRET_CHAIN_PAGE &&
  Array.isArray(links) &&
  links.length <= SECRET_LINKS_MAX &&
  links.every(isChainLink)

/** Whether the page proves that the pinned AIK signed another roster at the pin's epoch. */
const signedOtherAt = (page: RosterPage, pin: RosterPin): boolean =>
  page.entries.some((entry) => {
    // An entry that doesn't open becomes null and proves nothing, so the search goes on with the
    // others.
    const opened = orNull(() => openAnyRoster(entry, pin.userId))
    return opened?.roster.aikPub === pin.aikPub && opened.roster.epoch === pin.epoch && opened.hash !== pin.rosterHash
  })

/**
 * The epochs decide: a current epoch below the pin's is a rollback, an equal one must have the
 * same hash, and a higher one needs entries to walk. With the pin at 5 and the service at 7, an
 * empty page is marked "no-chain".
 */
function onSameChain(base: RosterPin, { page, current, now }: Applying): PageResult {
  if (current.epoch < base.epoch) return tamper(base, 'rollback', now)
  if (current.epoch === base.epoch) {
    if (current.hash !== base.rosterHash) return tamper(base, 'fork', now, signedOtherAt(page, base))
    return finish(base, current, page.more, [], now)
  }
  if (page.entries.length === 0) return tamper(base, 'no-chain', now)
  const events: PinEvent[] = []
  const walked = walk(base, page.entries, base.userId, events)
  // A page that promises more but didn't move the pin would lead to the same question again,
  // without end.
  if (page.more && walked.epoch === base.epoch) return tamper(base, 'no-chain', now)
  return finish(walked, current, page.more, events, now)
}

/**
 * Decides what the first pin of a freshly read chain inherits: nothing at first contact, the
 * seed's trust if the AIK is the same, a pending change if the base had another key. A base
 * without a usable key passes on only `pinnedAt` and its tamper mark.
 */
function joinToBase(base: RosterPin | null, start: RosterPin, { page, fromSeed, now }: Applying, events: PinEvent[]) {
  if (!base) {
    events.push({ kind: 'first', aikPub: start.aikPub })
    return start
  }
  // The floor reaches the start pin through `carriedOnto`, so `passFloor` has to come after it.
  if (fromSeed && base.aikPub === start.aikPub) return passFloor(carriedOnto(start, base))
  if (isKeyText(base.aikPub)) return changeIdentity(base, fromSeed, start, page, events, now)
  return { ...start, pinnedAt: base.pinnedAt, ...(base.tampered && { tampered: base.tampered }) }
}

function fromChainStart(base: RosterPin | null, applying: Applying): PageResult {
  const { page, current, now } = applying
  // An AIK that the pin has left may not become current again, whatever the entries say.
  if (base && hasLeft(base, current.aikPub)) return tamper(base, 'rollback', now)
  if (page.entries.length === 0) return base ? tamper(base, 'no-chain', now) : ignored(null)
  const start = pinFromStart(page.entries[0], page.userId, now)
  if (start.aikPub !== current.aikPub) return tamper(base, 'bad-chain', now)

  const events: PinEvent[] = []
  const joined = joinToBase(base, start, applying, events)
  if (joined === 'rollback') return tamper(base, 'rollback', now)
  // The first entry has already become `joined`, so the walk begins at the second.
  return finish(walk(joined, page.entries.slice(1), page.userId, events), current, page.more, events, now)
}

function onCurrentChain(base: RosterPin | null, applying: Applying): PageResult {
  const onOwnAik = base?.aikPub === applying.current.aikPub
  try {
    // A seed has walked nothing, so even on its own AIK it must read the chain from the start.
    return onOwnAik && !applying.fromSeed ? onSameChain(base, applying) : fromChainStart(base, applying)
  } catch (error) {
    return tamperFor(error, base, applying.now, onOwnAik)
  }
}

/**
 * `carried` stands in for a pin that was never fetched here. `quiet` lets a contact's pin follow a linked change of AIK
 * without asking; the own account turns it off. Throws only for an `expectUserId` that is no user id.
 */
export function applyRosterPage(
  pin: RosterPin | null,
  page: RosterPage,
  now: number,
  expectUserId: string,
  carried?: CarriedPin | null,
  { quiet = true } = {},
): PageResult {
  ensure(isSecretUserId(expectUserId), 'bad-input', 'expected userId')
  const isOfAccount = page.userId === expectUserId && (!pin || pin.userId === expectUserId)
  if (!isOfAccount || !isWellShaped(page)) return tamper(pin, 'bad-chain', now)

  let base = pin ?? (carried?.userId === expectUserId ? pinFromCarried(carried, now) : null)
  // True only when a carried pin was used. With neither a pin nor a fitting carried one, `base`
  // and `pin` are both null and this is false.
  const fromSeed = base !== pin
  const { current, chainAikPub } = page
  if (!current) return base ? tamper(base, 'no-identity', now) : { ...ignored(null), events: [{ kind: 'no-identity' }] }

  if (base?.side) {
    const result = quiet && sideWalkPage(base, page, current, now)
    if (result) return result
    // Reached when the side walk has no use for the page, or when `quiet` is off; the page is then
    // handled as if no side walk were running.
    base = quiet ? givingUpSideWalk(base) : withoutSide(base)
  }
  if (chainAikPub === undefined) return onCurrentChain(base, { page, current, fromSeed, now })
  // Gives back `pin` and not `base`: a seed made in this call, or a side walk given up above, must
  // not be stored because of a page that doesn't matter.
  if (base?.aikPub !== chainAikPub || current.aikPub === chainAikPub) return ignored(pin)
  return awayPage(base, fromSeed, page, current, now, quiet)
}
