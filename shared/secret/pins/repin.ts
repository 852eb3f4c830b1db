// The only way out of a red pin: a fresh walk of the current chain, which may never fall behind what the old pin knew.

import { applyRosterPage } from './apply.ts'
import { highestHead, leftAiks } from './carried.ts'
import { addHeld, heldAikOf, keyOnly, remember, rememberAll } from './held.ts'
import { hasLeft } from './queries.ts'
import { type CarriedPin, isKeyText, PIN_REMOVED_MAX, type RosterPage, type RosterPin } from './types.ts'

interface RepinResult {
  /** Null when the re-pin is given up; the old pin then stays as it was. */
  pin: RosterPin | null
  needMore: boolean
}

const GIVEN_UP: RepinResult = { pin: null, needMore: false }

const lists = (devices: RosterPin['devices'], { sdId }: { sdId: string }) =>
  devices.some((device) => device.sdId === sdId)

function seedOf(old: RosterPin): CarriedPin | null {
  const { userId, aikPub, heldRosters } = old
  const floor = highestHead(old)
  if (!isKeyText(aikPub) || floor.epoch === 0) return null
  return { userId, aikPub, ...floor, verified: false, tampered: false, heldAiks: leftAiks(old), heldRosters }
}

function heldAiksAfter(old: RosterPin, fresh: RosterPin) {
  const isLeft = ({ aikPub }: { aikPub: string }) => aikPub !== fresh.aikPub
  const leavesOld = isKeyText(old.aikPub) && isLeft(old)
  const known = leavesOld ? remember(fresh.heldAiks, heldAikOf(old)) : fresh.heldAiks.filter(isLeft)
  const unaccepted = old.pendingChange ? [keyOnly(old.pendingChange.fromAikPub)] : []
  return rememberAll(known, [...old.heldAiks, ...unaccepted].filter(isLeft))
}

/** The verified pin that replaces `old`; null when the fresh head lists a device that `old` saw removed. */
export function repinChecks(old: RosterPin, fresh: RosterPin): RosterPin | null {
  const sameAik = fresh.aikPub === old.aikPub
  if (sameAik && fresh.devices.some((device) => lists(old.removed, device))) return null

  const { pendingChange, partial, side, vouched, heldRosters: freshRosters = [], ...walked } = fresh
  const forgotten = sameAik ? old.removed.filter((device) => !lists(fresh.removed, device)) : []
  const heldRosters = addHeld(old.heldRosters, freshRosters).filter(({ aikPub }) => aikPub !== fresh.aikPub)
  return {
    ...walked,
    removed: [...forgotten, ...fresh.removed].slice(-PIN_REMOVED_MAX),
    heldAiks: heldAiksAfter(old, fresh),
    ...(heldRosters.length > 0 && { heldRosters }),
    verified: true,
    ...(sameAik && old.forked && { forked: true }),
    ...(sameAik && old.splitView && { splitView: true }),
  }
}

/** One page of a re-pin onto the AIK whose safety number the person compares. `partial` is the last page's pin. */
export function repinWalk(
  old: RosterPin,
  page: RosterPage,
  now: number,
  comparedAikPub: string,
  partial?: RosterPin | null,
): RepinResult {
  if (page.current?.aikPub !== comparedAikPub || hasLeft(old, comparedAikPub)) return GIVEN_UP
  if (partial && (partial.aikPub !== comparedAikPub || partial.userId !== old.userId)) return GIVEN_UP

  const { pin, needMore } = applyRosterPage(partial ?? null, page, now, old.userId, seedOf(old))
  if (!pin || pin.tampered) return GIVEN_UP
  if (needMore) return { pin, needMore }
  // A page of another chain is ignored, and must not pass for the end of the walk.
  return pin.partial ? GIVEN_UP : { pin: repinChecks(old, pin), needMore }
}
