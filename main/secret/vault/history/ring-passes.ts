/*
 * Carries a pass over the history-key bundles across many calls: each call ends with either an ask
 * for the page to answer or the outcome of the pass. Between calls the pass waits in memory under
 * its user id, while the record is read afresh every time. A judgement owed since a seal was
 * opened is asked about first, before the shared steps start. When the steps are done, their ring
 * is merged into the stored one and saved.
 */
import type { RingDone, RingReply, RingStep } from '../../../../bridge/secret-records.ts'
import { ensure } from '../../../../shared/secret/error.ts'
import { heldHk, publisherBundleOk } from '../../../../shared/secret/history/ring.ts'
import { doneLoopSteps, type RingPass } from '../../../../shared/secret/history/ring-pass.ts'
import type { RingAnswer, RingAsk, RingPassResult, ServedBundle } from '../../../../shared/secret/history/types.ts'
import { pinHkListing } from '../../../../shared/secret/pins/queries.ts'
import { addAlert } from '../alert-list.ts'
import type { VaultCore } from '../core.ts'
import { sdIdOf } from '../keys.ts'
import type { PinnedRecord } from '../record.ts'
import { certified, disowned, headHkId } from '../standing.ts'
import { mergeRing } from './merge-ring.ts'
import type { OwedJudgement } from './open-seals.ts'
import { heldHeadId, heldHkIds, ringOf } from './ring-keys.ts'

const JUDGED_MAX = 256

interface OpenPass {
  /**
   * Paused at its last ask, or not yet started while a judgement is waited for.
   */
  steps: RingPass
  /** The device that began it. Its keys don't outlive that device's removal. */
  sdId: string
  /** What the next answer is to. */
  waitsFor: RingAsk['kind'] | OwedJudgement
}

const isBegin = (step: RingStep): step is { begin: true } => 'begin' in step && step.begin === true

/**
 * The steps work on the ring as it is stored now. What changes in the record meanwhile is
 * reconciled by `mergeRing` at the end. Without the head's key in the ring, the steps run with a
 * null head.
 */
function stepsFor(record: PinnedRecord): RingPass {
  const { userId, ownPin } = record
  const hkId = heldHeadId(record)
  const hkPub = ownPin.v2?.hk?.hkPub
  const head = hkId && hkPub ? { hkId, hkPub } : null
  const context = { userId, mySdId: sdIdOf(record), head, listing: pinHkListing(ownPin), canPut: true }
  return doneLoopSteps(ringOf(record), context)
}

/** Whoever rotated the key must have passed the replaced one on under the new. */
function judgePublisher(record: PinnedRecord, { hkId, prevHkId }: OwedJudgement, served: ServedBundle[], now: number) {
  const ring = ringOf(record)
  // The id is noted whatever the verdict, so `judgementOwed` doesn't owe the same rotation again.
  // New ids go to the end, so with 256 noted the next one drops the oldest.
  const judged = { ...record, hk: { ...ring, judgedPublisher: [...ring.judgedPublisher, hkId].slice(-JUDGED_MAX) } }
  const bundle = served.find(({ fromPublish }) => fromPublish)
  const secret = heldHk(ring, hkId)
  // Without the new key there is nothing to check the bundle with, and a bundle that this device
  // made needs no check. Neither case raises an alert.
  const isFine =
    !secret || bundle?.madeBySdId === sdIdOf(record) || publisherBundleOk(bundle, record.userId, secret, prevHkId)
  return isFine ? judged : addAlert(judged, 'publisher-bundle', hkId, now)
}

/** The exchange of history-key bundles with the server, which the page drives one step at a time. */
export class RingPasses {
  readonly #core: VaultCore
  readonly #passes = new Map<string, OpenPass>()
  readonly #owed = new Map<string, OwedJudgement>()

  constructor(core: VaultCore) {
    this.#core = core
    core.onForget((userId) => this.#passes.delete(userId))
  }

  /** The next pass begins with this judgement. */
  owe(userId: string, judgement: OwedJudgement): void {
    // One judgement for each user: a later one replaces the earlier.
    this.#owed.set(userId, judgement)
  }

  ringStep(userId: string, step: RingStep): Promise<RingReply> {
    return this.#core.withRecord(userId, async (record) => {
      // Taken out first, so that a step that fails ends the pass.
      const pass = this.#passes.get(userId)
      this.#passes.delete(userId)
      if (!certified(record) || disowned(record)) return { done: null }
      // A begin drops the pass that was taken out above, and starts over.
      if (isBegin(step)) return this.#begin(record)
      return pass?.sdId === sdIdOf(record) ? this.#answer(record, pass, step.answer) : { done: null }
    })
  }

  async #begin(record: PinnedRecord): Promise<RingReply> {
    const steps = stepsFor(record)
    const owed = this.#owed.get(record.userId)
    this.#owed.delete(record.userId)
    // If the head's key has changed since, the judgement is dropped and the steps start at once.
    if (!owed || owed.hkId !== headHkId(record.ownPin)) return this.#advance(record, steps)
    this.#passes.set(record.userId, { steps, sdId: sdIdOf(record), waitsFor: owed })
    return { ask: { kind: 'bundles', hkId: owed.hkId } }
  }

  async #answer(record: PinnedRecord, { steps, waitsFor }: OpenPass, answer: RingAnswer): Promise<RingReply> {
    if (typeof waitsFor === 'string') {
      const isMisfit = waitsFor === 'retained' && (typeof answer === 'string' || Array.isArray(answer))
      ensure(!isMisfit, 'bad-input', 'ring answer')
      return this.#advance(record, steps, answer)
    }
    // An answer that isn't a list gives no verdict and notes nothing, but the pass still goes on.
    if (!Array.isArray(answer)) return this.#advance(record, steps)
    const judged = judgePublisher(record, waitsFor, answer, this.#core.now())
    await this.#core.save(judged)
    // The steps were made before this verdict, so their ring lacks the judged id. The union in
    // `mergeRing` keeps it.
    return this.#advance(judged, steps)
  }

  async #advance(record: PinnedRecord, steps: RingPass, answer?: RingAnswer): Promise<RingReply> {
    const next = steps.next(answer)
    if (next.done) return { done: await this.#end(record, next.value) }
    // `ringStep` took the pass out, so it has to be put back for the next answer to find it.
    this.#passes.set(record.userId, { steps, sdId: sdIdOf(record), waitsFor: next.value.kind })
    return { ask: next.value }
  }

  async #end(record: PinnedRecord, { ring, ...result }: RingPassResult): Promise<RingDone> {
    // An incomplete pass leaves the value of an earlier one in place.
    if (!result.incomplete) this.#core.lastOpenedRetained.set(record.userId, result.openedRetained)
    const stored = ringOf(record)
    const hk = mergeRing(stored, ring)
    // The server names what it evicted, and could name anything.
    const listed = new Set(pinHkListing(record.ownPin).order)
    const evictedUnacked = result.evictedUnacked.filter(({ hkId }) => listed.has(hkId))
    const merged = evictedUnacked.reduce<PinnedRecord>(
      (alerted, { hkId, makerSdId }) => addAlert(alerted, 'evicted', `${hkId}:${makerSdId}`, this.#core.now()),
      { ...record, hk },
    )
    await this.#core.save(merged)
    return {
      ...result,
      evictedUnacked,
      grew: heldHkIds(hk).length > heldHkIds(stored).length,
      holdsHead: heldHeadId(merged) === headHkId(record.ownPin),
    }
  }
}
