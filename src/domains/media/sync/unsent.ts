import type { ServerFrameOf, UNSEND_TYPES } from '../../../../shared/frames/index.ts'

export interface UnsentMedia {
  mediaIds: readonly string[]
  /** A hidden copy stays, for a report. */
  keepQuarantine: boolean
}

type Unsend = ServerFrameOf<(typeof UNSEND_TYPES)[number]>

/** Only the recipient of a direct message keeps one. */
const unsentKeepsQuarantine = (frame: Unsend, selfId: string | null) =>
  frame.type === 'dm-deleted' && frame.purge !== true && frame.fromUserId !== selfId

export const unsentMediaOf = (frame: Unsend, selfId: string | null): UnsentMedia | null =>
  frame.mediaIds?.length ? { mediaIds: frame.mediaIds, keepQuarantine: unsentKeepsQuarantine(frame, selfId) } : null
