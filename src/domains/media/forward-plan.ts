// Forwarded attachments are loaded on this device and uploaded afresh. Not all of them can go everywhere.
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import type { MediaRetentionPick } from '../../ground/prefs/index.ts'
import type { LoadOutcome, PreparedItem } from './prepared.ts'

export interface ForwardLoad {
  outcome: LoadOutcome
  item?: PreparedItem
}

interface ForwardPlanInput {
  attachments: readonly AttachmentDescriptor[]
  /** Whether retention tiers apply at the destination, and whether Direct only is offered there. */
  tiered: boolean
  direct: boolean
  choice: MediaRetentionPick
  /** What to do about attachments that are still on their way to this device. */
  waiting: 'wait' | 'drop'
  load(attachment: AttachmentDescriptor): Promise<ForwardLoad>
}

export interface ForwardGo {
  kind: 'go'
  items: PreparedItem[]
  /** The sources of `items`, in the same order. */
  carried: AttachmentDescriptor[]
  /** How many are left out because the destination can't keep them as briefly as their sender asked. */
  oneDayBlocked: number
  retention?: MediaRetentionPick
}

type ForwardPlan = { kind: 'wait'; waiting: number; ready: number } | ForwardGo

export async function planForwardMedia(input: ForwardPlanInput): Promise<ForwardPlan> {
  const { attachments, tiered } = input
  const candidates = attachments.filter((attachment) => isForwardable(attachment, input))
  const loads = await Promise.all(candidates.map(async (source) => ({ source, ...(await tryLoad(source, input)) })))
  const ready = loads.flatMap(({ source, outcome, item }) => (outcome === 'ready' && item ? [{ source, item }] : []))
  const waiting = loads.filter(({ outcome }) => outcome === 'retry' || outcome === 'need-key').length
  if (waiting > 0 && input.waiting === 'wait') return { kind: 'wait', waiting, ready: ready.length }

  const carried = ready.map(({ source }) => source)
  return {
    kind: 'go',
    items: ready.map(({ item }) => item),
    carried,
    oneDayBlocked: tiered ? 0 : attachments.filter(({ retention }) => retention === '1d').length,
    retention: forwardPick(carried, input),
  }
}

function isForwardable({ retention }: AttachmentDescriptor, { tiered, direct }: ForwardPlanInput): boolean {
  if (retention === '1d') return tiered
  if (retention === 'direct') return direct
  return retention === undefined || retention === '30d'
}

async function tryLoad(attachment: AttachmentDescriptor, { load }: ForwardPlanInput): Promise<ForwardLoad> {
  try {
    return await load(attachment)
  } catch {
    return { outcome: 'retry' }
  }
}

/** One item with a shorter retention decides for the whole forward. */
function forwardPick(carried: readonly AttachmentDescriptor[], { tiered, direct, choice }: ForwardPlanInput) {
  const carries = (tier: MediaRetentionPick) => carried.some(({ retention }) => retention === tier)
  if (direct && (choice === 'direct' || carries('direct'))) return 'direct'
  if (!tiered) return undefined
  return choice === '1d' || carries('1d') ? '1d' : '30d'
}
