// A conversation's messages, whatever its kind: keeping, finding and paging them, and what of them is sent.
import type { ChatMessage, MentionEntry, Reaction, ReplyTarget } from '../../shared/frames/index.ts'
import { MAX_LONG_TEXT_LEN, MAX_TEXT_LEN } from '../../shared/limits.ts'
import { cutText } from '../../shared/text.ts'

export interface Message {
  id: string
  fromUserId: string
  body: string
  ts: number
  clientNonce?: string
  editedAt?: number
  deliveredAt?: number
  mentions?: MentionEntry[]
  replyTo?: { id: string; fromUserId: string }
  reactions?: Reaction[]
  pinnedAt?: number
  pinnedBy?: string
}

export interface MessageLog {
  key: string
  /** Oldest first. */
  messages: Message[]
  /** Of the newest message there ever was, so that a deleted one's time and id are not used again. */
  lastTs: number
}

interface Page {
  messages: Message[]
  hasMore: boolean
  hasMoreNewer: boolean
}

const PAGE_SIZE = 50
const SNIPPET_LEN = 200

/** An id says where its message stands, which spares an index and still finds the place of a deleted one. */
export function placeOf(messageId: string): { key: string; ts: number } {
  const [key = '', time = ''] = messageId.split('.')
  return { key, ts: Number.parseInt(time, 36) }
}

export function append(log: MessageLog, now: number, fields: Omit<Message, 'id' | 'ts'>): Message {
  log.lastTs = Math.max(now, log.lastTs + 1)
  const message = { ...fields, id: `${log.key}.${log.lastTs.toString(36)}`, ts: log.lastTs }
  log.messages.push(message)
  return message
}

function countBefore({ messages }: MessageLog, ts: number): number {
  let low = 0
  let high = messages.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((messages[middle]?.ts ?? ts) < ts) low = middle + 1
    else high = middle
  }
  return low
}

export function findMessage(log: MessageLog, messageId: string): Message | undefined {
  const message = log.messages[countBefore(log, placeOf(messageId).ts)]
  return message?.id === messageId ? message : undefined
}

export const messagesAfter = (log: MessageLog, ts: number): Message[] => log.messages.slice(countBefore(log, ts + 1))

/** Around a message that never stood here there is nothing to show, so that gives the newest page. */
export function pageOf(log: MessageLog, { before, aroundId }: { before?: number; aroundId?: string }): Page {
  const around = placeOf(aroundId ?? '')
  const end =
    around.key === log.key
      ? Math.min(countBefore(log, around.ts) + PAGE_SIZE / 2, log.messages.length)
      : countBefore(log, before ?? Infinity)
  const start = Math.max(end - PAGE_SIZE, 0)
  return { messages: log.messages.slice(start, end), hasMore: start > 0, hasMoreNewer: end < log.messages.length }
}

export function faultOf(body: string): 'empty' | 'too-long' | undefined {
  if (body.length > MAX_LONG_TEXT_LEN) return 'too-long'
  return body.trim() === '' ? 'empty' : undefined
}

/** Of the claimed mentions, those that stand in the text and name someone in the conversation. */
export const realMentions = (claimed: MentionEntry[], body: string, memberIds: string[]): MentionEntry[] =>
  memberIds.flatMap((userId) => {
    const entry = claimed.find((each) => each.userId === userId && !each.kind && each.name !== '')
    return entry && body.includes(`@${entry.name}`) ? [{ userId, name: entry.name }] : []
  })

export const pings = (message: Message, userId: string): boolean =>
  message.replyTo?.fromUserId === userId || (message.mentions ?? []).some((entry) => entry.userId === userId)

/** A cut inside a spoiler would lay its first half open, so it moves in front of it. */
function beginningOf(body: string, max: number): string {
  if (body.length <= max) return body
  const cut = cutText(body, max)
  const insideSpoiler = cut.split('||').length % 2 === 0 && body.includes('||', cut.length - 1)
  return insideSpoiler ? cut.slice(0, cut.lastIndexOf('||')) : cut
}

export const snippetOf = (body: string): string => beginningOf(body, SNIPPET_LEN) || '…'

export const previewOf = (body: string): Pick<ChatMessage, 'body' | 'fullLen'> =>
  body.length > MAX_TEXT_LEN ? { body: beginningOf(body, MAX_TEXT_LEN), fullLen: body.length } : { body }

function quoteOf(log: MessageLog, target: ReplyTarget): ReplyTarget {
  const original = findMessage(log, target.id)
  return original ? { ...target, body: snippetOf(original.body) } : { ...target, deleted: true }
}

export const viewOf = (log: MessageLog, message: Message, viewerId: string): ChatMessage => ({
  ...message,
  ...previewOf(message.body),
  clientNonce: message.fromUserId === viewerId ? message.clientNonce : undefined,
  replyTo: message.replyTo && quoteOf(log, message.replyTo),
})
