// The messages of every kind of conversation: storing, finding and paging them, and the form in which they are sent.
// Each conversation has a thread key, which its domain chooses. The key must not contain a dot.

import type { DiceResult } from '../../shared/emoji/dice.ts'
import type {
  AttachmentDescriptor,
  ChatMessage,
  CommandInteraction,
  ForwardSource,
  MentionEntry,
  Reaction,
  ReplyTarget,
} from '../../shared/frames/index.ts'
import { MAX_LONG_TEXT_LEN } from '../../shared/limits.ts'
import { splitLongBody } from '../../shared/markup/long-preview.ts'
import { cutText } from '../../shared/text.ts'
import type { Context } from '../core/context.ts'
import { deleteItem } from '../media/items.ts'
import type { Frozen } from '../store/frozen.ts'
import { countLeading, orderedIndex } from '../store/indexes.ts'
import { storedTable, updateRow } from '../store/table.ts'

export type Message = Frozen<{
  id: string
  fromUserId: string
  fromKind?: 'bot'
  body: string
  ts: number
  clientNonce?: string
  editedAt?: number
  deliveredAt?: number
  mentions?: MentionEntry[]
  replyTo?: { id: string; fromUserId: string; fromKind?: 'bot' }
  forwardedFrom?: ForwardSource
  attachments?: AttachmentDescriptor[]
  dice?: DiceResult
  /** The notice that a group's call has started. */
  kind?: 'call'
  interaction?: CommandInteraction
  /** An AI tool wrote it for its author. */
  ai?: { tokenName: string }
  /** Never counts as unread: a secret thread's record of a setting. */
  silent?: true
  reactions?: Reaction[]
  pinnedAt?: number
  pinnedBy?: string
}>

interface Page {
  messages: Message[]
  hasMore: boolean
  hasMoreNewer: boolean
}

const PAGE_SIZE = 50
const SNIPPET_LEN = 200

const messages = storedTable<Message>('messages')
/** By thread key, the time of its newest message, deleted or not: a time and an id are never used twice. */
const lastTimes = storedTable<number>('last-message-times')

/** An id holds its thread's key and its time, so the place of a deleted message can still be found. */
export function placeOf(messageId: string): { threadKey: string; ts: number } {
  const [threadKey = '', time = ''] = messageId.split('.')
  return { threadKey, ts: Number.parseInt(time, 36) }
}

const threadKeyOf = ({ id }: Message) => id.slice(0, id.indexOf('.'))

/** A thread's messages by its key, oldest first. */
export const messagesOf = orderedIndex(messages, threadKeyOf, (message) => message.ts)

export const lastTsOf = (ctx: Context, threadKey: string): number => lastTimes(ctx).get(threadKey) ?? 0

export function addMessage(ctx: Context, threadKey: string, fields: Omit<Message, 'id' | 'ts'>): Message {
  const ts = Math.max(ctx.clock.now(), lastTsOf(ctx, threadKey) + 1)
  const message = { ...fields, id: `${threadKey}.${ts.toString(36)}`, ts }
  messages(ctx).set(message.id, message)
  lastTimes(ctx).set(threadKey, ts)
  return message
}

export const updateMessage = (ctx: Context, messageId: string, fields: Partial<Omit<Message, 'id' | 'ts'>>): Message =>
  updateRow(messages(ctx), messageId, fields)

export function deleteMessage(ctx: Context, messageId: string): void {
  for (const { mediaId } of messages(ctx).get(messageId)?.attachments ?? []) deleteItem(ctx, mediaId)
  messages(ctx).delete(messageId)
}

export function deleteThread(ctx: Context, threadKey: string): void {
  for (const { id } of messagesOf(ctx, threadKey).toReversed()) deleteMessage(ctx, id)
  lastTimes(ctx).delete(threadKey)
}

/** Undefined for a message of another thread. */
export const findMessage = (ctx: Context, threadKey: string, messageId: string): Message | undefined =>
  placeOf(messageId).threadKey === threadKey ? messages(ctx).get(messageId) : undefined

const countBefore = (thread: readonly Message[], ts: number) => countLeading(thread, (message) => message.ts < ts)

export function messagesAfter(ctx: Context, threadKey: string, ts: number): Message[] {
  const thread = messagesOf(ctx, threadKey)
  return thread.slice(countBefore(thread, ts + 1))
}

/** Returns how many messages that were. */
export function deleteMessagesBefore(ctx: Context, threadKey: string, ts: number): number {
  const thread = messagesOf(ctx, threadKey)
  const old = thread.slice(0, countBefore(thread, ts))
  for (const { id } of old.reverse()) deleteMessage(ctx, id)
  return old.length
}

/** An `aroundId` of another thread is ignored. */
export function pageOf(
  ctx: Context,
  threadKey: string,
  { before, aroundId }: { before?: number; aroundId?: string },
): Page {
  const thread = messagesOf(ctx, threadKey)
  const around = placeOf(aroundId ?? '')
  const end =
    around.threadKey === threadKey
      ? Math.min(countBefore(thread, around.ts) + PAGE_SIZE / 2, thread.length)
      : countBefore(thread, before ?? Infinity)
  const start = Math.max(end - PAGE_SIZE, 0)
  return { messages: thread.slice(start, end), hasMore: start > 0, hasMoreNewer: end < thread.length }
}

/** A message with attachments needs no words. */
export function faultOf(body: string, attachments: readonly unknown[] = []): 'empty' | 'too-long' | undefined {
  if (body.length > MAX_LONG_TEXT_LEN) return 'too-long'
  return body.trim() === '' && attachments.length === 0 ? 'empty' : undefined
}

/** Of the claimed mentions, those that appear in the text and name someone in the conversation. */
export const realMentions = (
  claimed: readonly MentionEntry[],
  body: string,
  readers: Omit<MentionEntry, 'name'>[],
): MentionEntry[] =>
  readers.flatMap(({ userId, kind }) => {
    const entry = claimed.find((each) => each.userId === userId && each.kind === kind && each.name !== '')
    return entry && body.includes(`@${entry.name}`) ? [{ userId, name: entry.name, kind }] : []
  })

export const pings = (message: Message, userId: string): boolean =>
  message.replyTo?.fromUserId === userId || (message.mentions ?? []).some((entry) => entry.userId === userId)

/** A cut inside a spoiler would reveal its first half, so the text is cut before the spoiler. */
export function snippetOf(body: string): string {
  if (body.length <= SNIPPET_LEN) return body
  const cut = cutText(body, SNIPPET_LEN)
  const insideSpoiler = cut.split('||').length % 2 === 0 && body.includes('||', cut.length - 1)
  return (insideSpoiler ? cut.slice(0, cut.lastIndexOf('||')) : cut) || '…'
}

/** Cut as the page cuts a long text of its own, so that a sent row doesn't change with its echo. */
export function previewOf({ body, mentions }: Message): Pick<ChatMessage, 'body' | 'fullLen'> {
  const { preview, longLen } = splitLongBody(body, mentions)
  return { body: preview, fullLen: longLen }
}

function quoteOf(ctx: Context, target: ReplyTarget): ReplyTarget {
  const original = messages(ctx).get(target.id)
  return original ? { ...target, body: snippetOf(original.body) } : { ...target, deleted: true }
}

export const viewOf = (ctx: Context, message: Message, viewerId: string): Frozen<ChatMessage> => ({
  ...message,
  ...previewOf(message),
  clientNonce: message.fromUserId === viewerId ? message.clientNonce : undefined,
  replyTo: message.replyTo && quoteOf(ctx, message.replyTo),
})
