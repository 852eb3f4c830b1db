/*
 * Carries questions about history keys from the vault to the server and the answers back.
 * `driveRing` is the loop: a step returns either an ask, which `ringAnswer` turns into requests,
 * or the final result. `Ring` runs that loop as scheduled passes, one at a time, and acts on what
 * a pass reports; a restore calls `driveRing` directly with its own step. Both depend on the
 * connection's `gen` staying live, and stop when it changes.
 */
import type { RingRefusal, RingReply, RingStep } from '../../../../bridge/secret-records.ts'
import type { SecretCursor } from '../../../../shared/frames/secret.ts'
import type { RingAsk, ServedBundle } from '../../../../shared/secret/history/types.ts'
import { MAX_PAGES } from './chain-pages.ts'
import type { Generation, SyncCore } from './core.ts'
import { Subject } from './subject.ts'

const OUTSTANDING_RETRY_MS = 60_000

type RingAnswer = Extract<RingStep, { answer: unknown }>['answer']

type RingVerb<Done> = (step: RingStep) => Promise<RingReply<Done>>

/** Answers the vault's questions about history keys until it is done. Null also when the connection changed. */
export async function driveRing<Done>(sync: SyncCore, gen: Generation, step: RingVerb<Done>): Promise<Done | null> {
  let next = await step({ begin: true })
  while (sync.live(gen)) {
    if (!('ask' in next)) return next.done
    const answer = await ringAnswer(sync, gen, next.ask)
    // Checked again after the wait: an answer cut short by a lost connection must not reach the
    // vault as a real one. The loop then ends and null is returned.
    if (sync.live(gen)) next = await step({ answer })
  }
  return null
}

async function ringAnswer(sync: SyncCore, gen: Generation, ask: RingAsk): Promise<RingAnswer> {
  if (ask.kind === 'bundles') return fetchBundles(sync, gen, ask.hkId)
  if (ask.kind === 'retained') {
    const reply = await sync.replies.awaitReply({ type: 'secret-hk-retained-req' }, ['secret-hk-retained'])
    return reply && { retained: reply.retained, ...(reply.evicted && { evicted: reply.evicted }) }
  }
  const { hkId, bundle, acks } = ask
  // The wait keeps the next step from starting before the server has dealt with this put. The
  // reply isn't read: a refusal and a timeout both lead to the same null.
  await sync.replies.awaitReply(
    { type: 'secret-hk-bundle-put', hkId, ...(bundle && { bundle }), ...(acks.length > 0 && { openedRetained: acks }) },
    ['secret-hk-bundle-put-result'],
    (reply) => reply.hkId === hkId,
  )
  return null
}

function refusalOf(reason: string): RingRefusal {
  if (reason === 'disabled' || reason === 'retry') return 'retry'
  if (reason === 'stale' || reason === 'rate-limited') return reason
  // An unlisted reason ends the whole drive. In a pass the error reaches `hostFailed` through
  // `#run`, in a restore through the catch of `restoreRun`.
  throw new Error('the server refused the history keys')
}

/**
 * Collects pages until one comes without a cursor. If page 2 times out or is refused, the bundles
 * of page 1 are dropped and only the refusal is returned. Reaching `MAX_PAGES` returns what was
 * collected so far.
 */
async function fetchBundles(sync: SyncCore, gen: Generation, hkId: string): Promise<ServedBundle[] | RingRefusal> {
  const bundles: ServedBundle[] = []
  let cursor: SecretCursor | undefined
  for (let pages = 0; pages < MAX_PAGES && sync.live(gen); pages++) {
    const page = await sync.replies.awaitReply(
      { type: 'secret-hk-bundles-req', hkId, ...(cursor !== undefined && { cursor }) },
      ['secret-hk-bundles', 'secret-hk-bundles-refused'],
      (reply) => reply.hkId === hkId,
    )
    if (!page) return 'retry'
    if (page.type === 'secret-hk-bundles-refused') return refusalOf(page.reason)
    bundles.push(...page.bundles)
    cursor = page.cursor
    if (cursor === undefined) break
  }
  return bundles
}

/** Passes over the account's history keys. They never overlap; requests during one become one more. */
export class Ring extends Subject {
  running = false
  #again = false
  #stopTimer?: () => void

  schedule(delayMs = 0): void {
    const { gen, host } = this.sync
    if (!gen || !host.ringStep) return
    if (this.running) {
      // The delay asked for is dropped here; the follow-up starts with no delay once the pass
      // ends.
      this.#again = true
      return
    }
    // At most one timer waits, and the newest request wins. A plain `schedule()` during the 60 s
    // retry wait therefore brings the pass forward.
    this.#stopTimer?.()
    this.#stopTimer = this.sync.later(gen, delayMs, () => this.#run(gen))
  }

  /** Once for each connection. */
  askForSeals(gen: Generation): void {
    if (gen.sealsAsked) return
    gen.sealsAsked = true
    this.sync.send({ type: 'secret-key-seals-req' })
  }

  async #run(gen: Generation): Promise<void> {
    this.running = true
    // Cleared at the start, so only requests made during this pass cause another. Those had no say
    // in what the pass already read.
    this.#again = false
    const outstanding = await this.#pass(gen).catch((error) => this.sync.hostFailed(gen, error))
    this.running = false
    // A request made meanwhile goes before the slow retry, since its pass will find any
    // outstanding work too.
    if (this.#again) this.schedule()
    else if (outstanding && this.sync.live(gen)) this.schedule(OUTSTANDING_RETRY_MS)
  }

  /** Returns whether work is left. */
  async #pass(gen: Generation): Promise<boolean> {
    const { sync } = this
    const { ringStep } = sync.host
    const done = ringStep && (await driveRing(sync, gen, (step) => ringStep(gen.userId, step)))
    if (!sync.live(gen)) return false
    if (done?.grew) sync.hksGrew()
    // Compared with `false` on purpose: without a result the field is undefined, and that must not
    // trigger the request.
    if (done?.holdsHead === false) this.askForSeals(gen)
    await sync.alerts.refresh()
    return done?.outstanding ?? false
  }
}
