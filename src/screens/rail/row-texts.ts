import { shortDate, startOfDay } from '../../../shared/days.ts'
import type { ChatMessage, ConversationSummary } from '../../../shared/frames/index.ts'
import { previewKindOf, previewLine } from '../../ground/chat/previews.ts'

type LastMessage = ConversationSummary['lastMessage']

const DAYS_KNOWN_BY_NAME = 6

export interface PreviewSources {
  messages: readonly ChatMessage[]
  /** False after a jump into old history, where the loaded messages end in the past. */
  reachesNewest: boolean
  /** The last message as the server listed it when the connection began. */
  snapshot: LastMessage
  unread: number
  selfId: string
}

const asLastMessage = ({ fromUserId, body, attachments = [] }: ChatMessage): LastMessage => ({
  fromUserId,
  body,
  kind: previewKindOf(body, attachments.length > 0),
})

export function dmRowPreview({ messages, reachesNewest, snapshot, unread, selfId }: PreviewSources): string {
  const newest = reachesNewest ? messages.at(-1) : undefined
  const last = newest ? asLastMessage(newest) : snapshot
  if (last) return previewLine(last.body, last.kind, last.fromUserId === selfId ? 'You' : undefined)
  if (unread === 0) return ''
  return unread === 1 ? '1 new message' : `${unread} new messages`
}

/** The time for today, the weekday for the past week, else the date. */
export function railTimeLabel(ts: number, now = Date.now()): string {
  const today = new Date(startOfDay(now))
  const time = new Date(ts)
  if (time >= today) return time.toTimeString().slice(0, 'hh:mm'.length)

  const weekAgo = new Date(today.getFullYear(), today.getMonth(), today.getDate() - DAYS_KNOWN_BY_NAME)
  return time >= weekAgo ? time.toLocaleDateString(undefined, { weekday: 'short' }) : shortDate(ts)
}
