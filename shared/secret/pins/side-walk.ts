// A contact's pin follows a change of AIK without asking when every hop is signed by the AIK that it leaves, and
// carries the devices on unchanged.

import { awayPage } from './away.ts'
import { keyOnly, rememberAll } from './held.ts'
import { prevStep, sideStep } from './hop.ts'
import { tamper, withoutSide } from './marks.ts'
import type { CurrentIdentity, PageResult, RosterPage, RosterPin, SideWalk } from './types.ts'

export const ignored = (pin: RosterPin | null): PageResult => ({ pin, events: [], needMore: false })

/** The one further try, with fresh links. They must agree with what is proven. */
function restart(old: RosterPin, side: SideWalk, page: RosterPage, current: CurrentIdentity, now: number): PageResult {
  const result = awayPage(old, false, page, current, now, true)
  if (!result.pin || result.pin.tampered) return result
  if (result.pin.epoch !== old.epoch) return tamper(old, 'bad-chain', now)

  const fresh = result.pin.side
  const { passed, dropped, startHkPub } = side
  const agrees = side.links.every(
    ({ fromAikPub, toAikPub }, at) => !passed?.includes(fromAikPub) || fresh?.links[at]?.toAikPub === toAikPub,
  )
  if (!fresh || !agrees) return { ...result, pin: { ...old, side: { ...side, restarted: true } }, ask: {} }
  const proven = { passed, dropped, ...(startHkPub && { startHkPub }) }
  return { ...result, pin: { ...old, side: { ...fresh, ...proven, restarted: true } } }
}

/** Null when the side walk has no use for the page, and is to be given up. */
export function sideWalkPage(base: RosterPin, page: RosterPage, current: CurrentIdentity, now: number) {
  const { side } = base
  if (!side) return null
  if (side.passed?.includes(current.aikPub)) return tamper(base, 'rollback', now)
  const stepped = side.ended ? null : (sideStep(base, page, now) ?? prevStep(base, page, now))
  if (stepped) return stepped
  if (!side.passed?.length || page.chainAikPub === undefined) return null

  const isRestart = side.ended && !side.restarted && page.chainAikPub === base.aikPub && current.aikPub !== base.aikPub
  return isRestart ? restart(withoutSide(base), side, page, current, now) : ignored(base)
}

/** What the side walk proved stays: the account can't return to those AIKs. */
export function givingUpSideWalk(base: RosterPin): RosterPin {
  const left = (base.side?.passed ?? []).filter((aikPub) => aikPub !== base.aikPub)
  return { ...withoutSide(base), heldAiks: rememberAll(base.heldAiks, left.map(keyOnly), base.aikPub) }
}
