import type { ChatMessage } from '../../../shared/frames/index.ts'
import { type ByKey, withKey } from '../state/records.ts'
import type { Messages } from './history.ts'
import { mapKept } from './identity.ts'

/** Up to which message time someone has read, and when they did, where that is known. */
export interface ReadCursor {
  upTo: number
  at?: number
}

type Receipt = { kind: 'seen'; at: number } | { kind: 'delivered' }

const cursorAt = (upTo: number, at: number | undefined): ReadCursor => (at === undefined ? { upTo } : { upTo, at })

export const readCursorFromHistory = (readUpTo: number | undefined, readAt: number | undefined): ReadCursor =>
  readUpTo ? cursorAt(readUpTo, readAt) : { upTo: 0 }

export const advanceReadCursor = (cursors: ByKey<ReadCursor>, key: string, upToTs: number, readAt?: number) =>
  upToTs > (cursors[key]?.upTo ?? 0) ? withKey(cursors, key, cursorAt(upToTs, readAt)) : cursors

export const markDelivered = (messages: Messages, selfId: string | null, upToTs: number): Messages =>
  mapKept(messages, (message) =>
    message.fromUserId === selfId && !message.deliveredAt && message.ts <= upToTs
      ? { ...message, deliveredAt: upToTs }
      : message,
  )

/** The receipt under the thread's last message. `unsentAfter`: a later send of one's own is still going out. */
export function dmReceiptState(
  last: ChatMessage | undefined,
  selfId: string | null,
  readUpTo: number,
  readAt: number | undefined,
  parked: boolean,
  unsentAfter: boolean,
): Receipt | null {
  if (!last || last.fromUserId !== selfId || parked || unsentAfter) return null
  if (readUpTo >= last.ts) return { kind: 'seen', at: readAt ?? readUpTo }
  return last.deliveredAt ? { kind: 'delivered' } : null
}

/** The newest read message in the own run that ends the thread; none if that is the last, which has the receipt. */
export function seenMarkerMessage(
  messages: Messages,
  selfId: string | null,
  readUpTo: number,
  parked: boolean,
  skip?: (message: ChatMessage) => boolean,
): ChatMessage | null {
  if (parked) return null
  const counts = (message: ChatMessage) => !skip?.(message)
  const stop = messages.findLast((m) => counts(m) && (m.fromUserId !== selfId || m.ts <= readUpTo))
  return stop?.fromUserId === selfId && stop !== messages.findLast(counts) ? stop : null
}
