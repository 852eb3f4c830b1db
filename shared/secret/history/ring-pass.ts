// One pass over the server's bundles: learn older keys, keep the own bundle current, acknowledge what may go.
// It is a generator because each ask travels through the page to the server and back.

import { SECRET_HK_ACKS_MAX } from '../limits.ts'
import { sealHkBundle } from './bundle.ts'
import { ackable, holds, openBundles, ownBundleCurrent, wouldCarry } from './ring.ts'
import type {
  HistoryKeyRing,
  RetainedListing,
  RingAnswer,
  RingAsk,
  RingPassContext,
  RingPassResult,
  ServedBundle,
} from './types.ts'

type Steps<Result> = Generator<RingAsk, Result, RingAnswer>
type Head = NonNullable<RingPassContext['head']>

export type RingPass = Steps<RingPassResult>

/**
 * The state that all steps of one pass share and change. `ring` is replaced by a new object rather
 * than changed in place, so the caller's ring stays as it was.
 */
interface Pass extends RingPassContext, RetainedListing {
  ring: HistoryKeyRing
  incomplete: boolean
  /** Retained keys with a bundle of every maker, and no entry that had to wait. */
  openedWhole: Set<string>
}

/**
 * An array of bundles is an object too, so the test for `retained` is what tells the two answers
 * apart.
 */
const isRetainedListing = (answer: RingAnswer): answer is RetainedListing =>
  typeof answer === 'object' && answer !== null && 'retained' in answer

/**
 * One failed fetch marks the whole pass as incomplete, and nothing resets that. The pass goes on
 * learning keys, but it acknowledges nothing.
 */
function* fetchBundles(pass: Pass, hkId: string): Steps<ServedBundle[] | null> {
  const answer = yield { kind: 'bundles', hkId }
  if (Array.isArray(answer)) return answer
  pass.incomplete = true
  return null
}

function open(pass: Pass, hkId: string, served: ServedBundle[]) {
  const opened = openBundles(pass.ring, pass.userId, hkId, served, pass.listing)
  pass.ring = opened.ring
  return opened
}

/** Returns whether a key was learned, which may unlock one that this sweep has passed over. */
function* sweep(pass: Pass): Steps<boolean> {
  let learned = false
  for (const { hkId, makers } of pass.retained) {
    // A key that isn't held can't open its bundles yet. A later sweep comes back to it if another
    // bundle has brought it by then.
    if (!holds(pass.ring, hkId) || pass.openedWhole.has(hkId)) continue
    const served = yield* fetchBundles(pass, hkId)
    if (!served) continue
    const { accepted, notYet } = open(pass, hkId, served)
    // Compares with the makers that the listing named, so an answer that leaves out one maker's
    // bundle doesn't count as whole.
    const allServed = makers.every((maker) => served.some(({ madeBySdId }) => madeBySdId === maker))
    if (allServed && !notYet) pass.openedWhole.add(hkId)
    learned ||= accepted.length > 0
  }
  return learned
}

/** Returns whether the server holds an own bundle with every older key. */
function* keepOwnBundle(pass: Pass, { hkId, hkPub }: Head): Steps<boolean> {
  const { userId, mySdId, listing } = pass
  // Reads `pass.ring` when it is called, not when it is defined, so both calls below count the
  // keys learned up to then.
  const isCurrent = (served: ServedBundle[]) => ownBundleCurrent(pass.ring, userId, mySdId, hkId, served, listing)
  const served = yield* fetchBundles(pass, hkId)
  if (!served) return false
  open(pass, hkId, served)
  // Comes before the test of the own bundle, since a key learned here is one that the bundle must
  // carry too.
  yield* sweep(pass)
  if (isCurrent(served)) return true
  if (!pass.canPut) return false
  const bundle = sealHkBundle(wouldCarry(pass.ring, hkId, listing), userId, hkPub, mySdId)
  yield { kind: 'put', hkId, bundle, acks: [] }
  // The answer to the put isn't relied on. The bundles are fetched again, and only what the server
  // then returns decides the result.
  const stored = yield* fetchBundles(pass, hkId)
  return stored !== null && isCurrent(stored)
}

function* acknowledge(pass: Pass, head: Head, ownOk: boolean): Steps<string[]> {
  const acks = pass.canPut && !pass.incomplete ? ackable(pass.ring, pass, ownOk, pass.openedWhole) : []
  if (acks.length === 0) return acks
  yield { kind: 'put', hkId: head.hkId, bundle: null, acks }
  pass.ring = { ...pass.ring, acked: [...new Set([...pass.ring.acked, ...acks])] }
  return acks
}

/**
 * Expects `pass.ring` to hold the acknowledgements of this pass already, or their evicted bundles
 * would be reported as unacknowledged.
 */
function resultOf(pass: Pass, ownBundleOwed: boolean, acked: string[]): RingPassResult {
  const { ring, incomplete, retained, evicted = [], openedWhole } = pass
  const opened = retained.filter(({ hkId, ackedByYou }) => !ackedByYou && openedWhole.has(hkId))
  return {
    ring,
    outstanding: pass.canPut && (incomplete || ownBundleOwed),
    evictedUnacked: evicted.filter(({ hkId }) => !ring.acked.includes(hkId)),
    acked,
    openedRetained: incomplete ? [] : opened.slice(0, SECRET_HK_ACKS_MAX).map(({ hkId }) => hkId),
    incomplete,
  }
}

export function* doneLoopSteps(ring: HistoryKeyRing, context: RingPassContext): RingPass {
  const answer = yield { kind: 'retained' }
  if (!isRetainedListing(answer)) {
    return { ring, outstanding: true, evictedUnacked: [], acked: [], openedRetained: [], incomplete: true }
  }
  const { retained, evicted } = answer
  const pass: Pass = { ...context, retained, evicted, ring, incomplete: false, openedWhole: new Set() }
  // A key learned late in a sweep may open an entry near its start, so sweeps repeat until one
  // learns nothing. The listing's length bounds them: three retained keys allow at most four
  // sweeps.
  for (let sweeps = 0; sweeps <= retained.length; sweeps++) {
    if (!(yield* sweep(pass))) break
  }
  const { head } = context
  // Without the head's secret, its bundles can't be opened and no own bundle can be judged, so the
  // pass ends with what the sweeps learned.
  if (!head || !holds(pass.ring, head.hkId)) return resultOf(pass, false, [])
  const ownOk = yield* keepOwnBundle(pass, head)
  const acked = yield* acknowledge(pass, head, ownOk)
  return resultOf(pass, !ownOk, acked)
}
