// One item's way into a report: the key of the server's own copy, or else an upload of this device's copy.

import type { MediaOrigin } from '../../../../bridge/records.ts'
import { pause } from '../../../../shared/clock.ts'
import type { ClientFrameOf, EvidenceItem, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { REPORT_EVIDENCE_UPLOAD_MAX_BYTES } from '../../../../shared/limits.ts'
import { mediaOriginFor } from '../../../../shared/media/store-names.ts'
import type { MediaLink } from '../sync/link.ts'
import type { MediaUrlResult } from '../transport/ports.ts'

/**
 * Counts the tries after the first, so three in all, both for a job in the queue and for the
 * report of a finished upload.
 */
export const EVIDENCE_RETRIES = 2
export const EVIDENCE_RETRY_MS = 3000

type Grant = ServerFrameOf<'report-evidence-grant'>
export type EvidenceAnswer = Grant | ServerFrameOf<'report-evidence-state'> | null
export type EvidenceAsk = ClientFrameOf<
  'report-evidence-copy' | 'report-evidence-upload-req' | 'report-evidence-uploaded'
>

export interface ReportEvidenceHost {
  /** Null without a copy of the item's size and hash. */
  readVerified(item: EvidenceItem, origin: MediaOrigin): Promise<Uint8Array | null>
  /** Returns the upload's key; null when it failed. */
  encryptAndPut(bytes: Uint8Array, grant: Grant): Promise<string | null>
}

export interface EvidenceDeps extends MediaLink {
  requestUrl(mediaId: string): Promise<MediaUrlResult>
  host(): ReportEvidenceHost | undefined
}

interface StepContext extends EvidenceDeps {
  /** Sends nothing and returns null once the sign-in has ended. */
  ask(frame: EvidenceAsk): Promise<EvidenceAnswer>
  hasEnded(): boolean
}

export interface Job {
  reportId: string
  item: EvidenceItem
  stage: 'copy' | 'upload'
  tries: number
  /** Kept for a retry of the upload. */
  bytes?: Uint8Array
}

/** A dropped item comes back with the server's next request. A settled one doesn't. */
export type Next = 'retry' | 'upload' | 'drop' | 'settle'

/**
 * No answer, a grant where a state was due, and `busy` all drop the item. Every state besides
 * `busy` and `retry` settles it, so a state that needs other handling must be caught before this
 * call.
 */
function afterState(answer: EvidenceAnswer): Next {
  if (answer?.type !== 'report-evidence-state' || answer.state === 'busy') return 'drop'
  return answer.state === 'retry' ? 'retry' : 'settle'
}

const idsOf = ({ reportId, item }: Job) => ({ reportId, mediaId: item.mediaId })

async function copyStep(job: Job, { requestUrl, ask }: StepContext): Promise<Next> {
  const found = await requestUrl(job.item.mediaId)
  if (!found.ok) {
    // A missing key may still arrive, so tries 0 and 1 wait for it and try 2 turns to the upload.
    // The reason `retry` never leads to an upload: the queue drops the item when its retries are
    // used up.
    const mayCome = (found.reason === 'need-key' || found.reason === 'requested') && job.tries < EVIDENCE_RETRIES
    return found.reason === 'retry' || mayCome ? 'retry' : 'upload'
  }
  const { keyEnvelope, servedAs } = found
  const answer = await ask({ type: 'report-evidence-copy', ...idsOf(job), keyEnvelope, ...(servedAs && { servedAs }) })
  // `afterState` would settle `need-upload` and the item would never be uploaded, so it is handled
  // first.
  return answer?.type === 'report-evidence-state' && answer.state === 'need-upload' ? 'upload' : afterState(answer)
}

async function uploadStep(job: Job, context: StepContext): Promise<Next> {
  const { item } = job
  const host = context.host()
  // Waiting can't change a missing host or a file above the limit, so the item is settled and the
  // server's repeated requests are ignored for a while.
  if (!host || item.bytes > REPORT_EVIDENCE_UPLOAD_MAX_BYTES) return 'settle'
  // The bytes stay on the job, which the queue copies for a retry, so a second try doesn't read
  // the file again. A null from the host becomes undefined to fit the optional field.
  job.bytes ??= (await host.readVerified(item, mediaOriginFor(item.senderId, context.selfId()))) ?? undefined
  if (!job.bytes) return 'settle'
  const answer = await context.ask({ type: 'report-evidence-upload-req', ...idsOf(job) })
  if (answer?.type !== 'report-evidence-grant') return afterState(answer)
  const keyEnvelope = await host.encryptAndPut(job.bytes, answer)
  return keyEnvelope ? reportUploaded(job, keyEnvelope, context) : 'drop'
}

/**
 * Has its own loop, because a `retry` returned to the queue would run the whole upload step again,
 * with a new grant and a second upload of the same bytes.
 */
async function reportUploaded(job: Job, keyEnvelope: string, context: StepContext): Promise<Next> {
  for (let tries = 0; tries <= EVIDENCE_RETRIES; tries++) {
    if (tries > 0) await pause(context.clock, EVIDENCE_RETRY_MS)
    if (context.hasEnded() || !(await context.whenLive())) break
    const answer = await context.ask({ type: 'report-evidence-uploaded', ...idsOf(job), keyEnvelope })
    // Both `retry` and a null answer, such as from a lost connection, go round again after 3 s.
    // Other states end the loop at once.
    if (answer?.type === 'report-evidence-state' && answer.state !== 'retry') return afterState(answer)
  }
  return 'drop'
}

export const STEPS = { copy: copyStep, upload: uploadStep }
