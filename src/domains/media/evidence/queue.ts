// Hands in the attachments of reported messages, one at a time. The server repeats to each new connection what it lacks.
import { pause } from '../../../../shared/clock.ts'
import { HOUR_MS } from '../../../../shared/days.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { EvidenceItem, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { isKnownAttachmentKind } from '../../../../shared/media/attachments.ts'
import { MEDIA_ID_RE, SHA256_HEX_RE } from '../../../../shared/media/store-names.ts'
import { createGeneration } from '../sync/generation.ts'
import { createMemory } from '../sync/memory.ts'
import { createWaiters } from '../sync/waiters.ts'
import {
  EVIDENCE_RETRIES,
  EVIDENCE_RETRY_MS,
  type EvidenceAnswer,
  type EvidenceAsk,
  type EvidenceDeps,
  type Job,
  type Next,
  STEPS,
} from './steps.ts'

const EVIDENCE_NOTHING_HERE_MS = HOUR_MS
const EVIDENCE_MEMORY_MAX = 512

/** Notes are never evidence. */
const evidenceItemUsable = (item: EvidenceItem) =>
  MEDIA_ID_RE.test(item.mediaId) &&
  isKnownAttachmentKind(item) &&
  Number.isSafeInteger(item.bytes) &&
  item.bytes > 0 &&
  SHA256_HEX_RE.test(item.sha256)

/**
 * The NUL character keeps the two ids apart, so different pairs can't run together into the same
 * key.
 */
const keyOf = (reportId: string, { mediaId }: { mediaId: string }) => `${reportId}\0${mediaId}`

export function createReportEvidence(deps: EvidenceDeps) {
  const signIn = createGeneration()
  const waiters = createWaiters<EvidenceAnswer>(deps.clock, null)
  const settled = createMemory<true>(deps.clock, EVIDENCE_MEMORY_MAX, EVIDENCE_NOTHING_HERE_MS)
  /** Oldest first. */
  const waiting = new Map<string, Job>()
  /** Set for as long as the worker runs. */
  let inHand: string | undefined

  function step(job: Job, hasEnded: () => boolean): Promise<Next> {
    async function ask(frame: EvidenceAsk) {
      if (hasEnded()) return null
      // The waiter is set up before the frame goes out, so that even an immediate answer finds it.
      const answer = waiters.waitAlone(keyOf(frame.reportId, frame))
      deps.send(frame)
      return answer
    }
    // A step that throws becomes a dropped item. Otherwise the worker would end with `inHand`
    // still set, and no later request could start it again.
    return STEPS[job.stage](job, { ...deps, ask, hasEnded }).catch((error) => {
      console.warn('[evidence] item failed:', errorText(error))
      return 'drop'
    })
  }

  /** Copies come first: they cost next to nothing. */
  function nextJob() {
    const jobs = [...waiting]
    return jobs.find(([, { stage }]) => stage === 'copy') ?? jobs[0]
  }

  async function pump() {
    const hasEnded = signIn.watch()
    for (let entry = nextJob(); entry; entry = nextJob()) {
      const [key, job] = entry
      // The key passes from `waiting` to `inHand` without an await between, so a repeated request
      // finds it in one or the other.
      waiting.delete(key)
      inHand = key
      const next = await step(job, hasEnded)
      // With two retries an item runs at tries 0, 1 and 2. A third `retry` stores nothing, which
      // leaves the item to the server's next request.
      const retries = next === 'retry' && job.tries < EVIDENCE_RETRIES
      if (retries && !hasEnded()) await pause(deps.clock, EVIDENCE_RETRY_MS)
      // After a sign-out another worker may already run, so this one leaves without touching
      // `inHand` or the queue.
      if (hasEnded()) return
      // The key was deleted above, so setting it again puts the job at the end, behind the others
      // that wait.
      if (retries) waiting.set(key, { ...job, tries: job.tries + 1 })
      // The upload stage starts with a fresh count of tries.
      if (next === 'upload') waiting.set(key, { ...job, stage: 'upload', tries: 0 })
      if (next === 'settle') settled.put(key, true)
    }
    inHand = undefined
  }

  function onRequest({ reportId, items }: ServerFrameOf<'report-evidence-req'>) {
    for (const item of items.filter(evidenceItemUsable)) {
      const key = keyOf(reportId, item)
      const isKnown = key === inHand || waiting.has(key) || settled.get(key)
      if (!isKnown) waiting.set(key, { reportId, item, stage: 'copy', tries: 0 })
    }
    // A worker that is already running picks up the new items itself; a second one would break the
    // rule of one at a time.
    if (inHand === undefined) void pump()
  }

  /** The job in hand goes on: an upload that is under way is reported on the new connection. */
  function onAuthOk() {
    waiters.giveUpAll()
    waiting.clear()
  }

  return {
    handle(frame: ServerFrameOf<'report-evidence-req'> | NonNullable<EvidenceAnswer>) {
      if (frame.type === 'report-evidence-req') onRequest(frame)
      else waiters.settle(keyOf(frame.reportId, frame), frame)
    },
    onAuthOk,
    reset() {
      signIn.next()
      onAuthOk()
      settled.clear()
      // Lets the next request start a new worker, though the old one may still be awaiting its
      // step.
      inHand = undefined
    },
  }
}
