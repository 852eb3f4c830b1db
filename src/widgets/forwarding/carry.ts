// One attempt to bring a message's attachments to where it is forwarded: plan, load, upload.
import type { AttachmentDescriptor, SendExtra } from '../../../shared/frames/index.ts'
import {
  type ForwardGo,
  type ForwardLoad,
  forwardNothingLeftText,
  forwardOneDayDirectText,
  forwardOneDayGrantText,
  forwardUploadFailedText,
  forwardUploadRetryable,
  forwardWaitingText,
  type PreparedItem,
  planForwardMedia,
  type UploadedMedia,
  type UploadResult,
} from '../../domains/media/index.ts'
import type { MediaRetentionPick } from '../../ground/prefs/index.ts'
import type { ForwardProblem, ForwardTarget } from './types.ts'

/** Loads and uploads the attachments. */
export interface Carrier {
  tiered(destRef: string): boolean
  choice(): MediaRetentionPick
  direct: boolean
  load(attachment: AttachmentDescriptor, senderId: string): Promise<ForwardLoad>
  upload(destRef: string, items: readonly PreparedItem[], retention?: MediaRetentionPick): Promise<UploadResult>
  /** For uploads that no message will carry. */
  discard(attachments: readonly AttachmentDescriptor[]): void
}

interface Attempt {
  subject: ForwardTarget
  destRef: string
  waiting: 'wait' | 'drop'
  isStale(): boolean
}

type Carried = { kind: 'ready'; extras: SendExtra } | { kind: 'stopped'; problem: ForwardProblem } | { kind: 'stale' }

const TEXT_ONLY: Carried = { kind: 'ready', extras: {} }
const STALE: Carried = { kind: 'stale' }

const stopped = (problem: ForwardProblem): Carried => ({ kind: 'stopped', problem })
const hasText = ({ body }: ForwardTarget) => body.trim() !== ''

export async function carryAttachments(carrier: Carrier, attempt: Attempt): Promise<Carried> {
  const { subject, destRef, waiting } = attempt
  const tiered = carrier.tiered(destRef)
  const plan = await planForwardMedia({
    attachments: subject.attachments,
    tiered,
    choice: carrier.choice(),
    direct: carrier.direct && tiered,
    waiting,
    load: (attachment) => carrier.load(attachment, subject.senderId),
  })
  if (attempt.isStale()) return STALE

  if (plan.kind === 'wait') {
    const without = hasText(subject) || plan.ready > 0 ? ({ mode: 'drop', count: plan.waiting } as const) : undefined
    return stopped({ text: forwardWaitingText(plan.waiting), retryable: true, without })
  }
  if (plan.items.length > 0) return upload(carrier, attempt, plan)
  if (hasText(subject)) return TEXT_ONLY
  return stopped({ text: forwardNothingLeftText(subject.attachments.length, plan.oneDayBlocked), retryable: false })
}

async function upload(carrier: Carrier, { subject, destRef, isStale }: Attempt, plan: ForwardGo): Promise<Carried> {
  const result = await carrier.upload(destRef, plan.items, plan.retention).catch((): UploadResult => ({ ok: false }))
  if (isStale()) {
    if (result.ok) carrier.discard(result.media.attachments)
    return STALE
  }
  if (!result.ok) {
    return stopped({
      text: forwardUploadFailedText(result.refusal),
      retryable: forwardUploadRetryable(result.refusal),
      without: hasText(subject) ? { mode: 'none', count: plan.items.length } : undefined,
    })
  }

  // Forwarding must not extend an attachment's one-day retention.
  const { media, tier } = result
  const lost = tier === '1d' ? [] : media.attachments.filter((_, index) => plan.carried[index]?.retention === '1d')
  if (lost.length > 0) carrier.discard(lost)
  if (lost.length < plan.items.length) return { kind: 'ready', extras: extrasWithout(lost, media) }
  if (hasText(subject)) return TEXT_ONLY
  return plan.retention === 'direct'
    ? stopped({ text: forwardOneDayDirectText(lost.length), retryable: false })
    : stopped({ text: forwardOneDayGrantText(lost.length), retryable: true })
}

function extrasWithout(lost: readonly AttachmentDescriptor[], { attachments, keys }: UploadedMedia): SendExtra {
  const stays = (entry: { mediaId: string }) => !lost.some(({ mediaId }) => mediaId === entry.mediaId)
  return {
    attachments: attachments.filter(stays),
    ...(keys.mediaKeys && { mediaKeys: keys.mediaKeys.filter(stays) }),
    ...(keys.mediaWraps && { mediaWraps: keys.mediaWraps.filter(stays) }),
    ...(keys.mediaSeals && { mediaSeals: keys.mediaSeals.filter(stays) }),
  }
}
