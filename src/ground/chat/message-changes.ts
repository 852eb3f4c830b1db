/*
 * Applies edits, deletions, reactions and pins to held messages, returning new values and leaving
 * the given ones as they were. List changes go through one function per message, which hands back
 * the same object when nothing changes for it. The pins list is kept apart from the threads, so a
 * pin has one function for the thread and another for that list.
 */
import type { ChatMessage, MentionEntry } from '../../../shared/frames/index.ts'
import type { ByKey } from '../state/records.ts'
import type { Messages } from './history.ts'
import { filterKept, keptIfEqual, mapKept } from './identity.ts'

export interface MessageEdit {
  body: string
  editedAt: number
  fullLen?: number
  mentions?: MentionEntry[]
}

export interface ReactionChange {
  emoji: string
  userId: string
  add: boolean
}

/**
 * Searches from the newest end, and finds nothing in a conversation that isn't held.
 */
export const findMessage = (messages: Messages | undefined, id: string): ChatMessage | undefined =>
  messages?.findLast((message) => message.id === id)

export const changeMessage = (messages: Messages, id: string, change: (message: ChatMessage) => ChatMessage) =>
  mapKept(messages, (message) => (message.id === id ? change(message) : message))

const withoutMessage = (messages: Messages, id: string) => filterKept(messages, (message) => message.id !== id)

/** The replies that quote the message take its new words too, as they would with the next history page. */
export const applyEdit = (messages: Messages, id: string, edit: MessageEdit) =>
  mapKept(messages, (message) => {
    if (message.id === id) return applyEditedFrame(message, edit)
    const { replyTo } = message
    // A quote already marked deleted stays without words, and one that already has the new body
    // keeps its message object.
    const isOutdated = replyTo?.id === id && !replyTo.deleted && replyTo.body !== edit.body
    return isOutdated ? { ...message, replyTo: { ...replyTo, body: edit.body } } : message
  })

/** Also removes the message's words from the replies that quote it. */
export const applyDeletion = (messages: Messages, id: string) =>
  mapKept(withoutMessage(messages, id), (message) =>
    message.replyTo?.id === id && !message.replyTo.deleted
      ? { ...message, replyTo: { id, fromUserId: message.replyTo.fromUserId, deleted: true } }
      : message,
  )

/** Edits, deletions and reactions of direct messages name only the message. */
export const findDmConv = (lists: ByKey<Messages>, messageId: string): string | null =>
  Object.keys(lists).find((key) => findMessage(lists[key], messageId)) ?? null

function applyEditedFrame(message: ChatMessage, edit: MessageEdit): ChatMessage {
  const edited: ChatMessage = { ...message, body: edit.body, editedAt: edit.editedAt }
  // A missing `fullLen` removes the old one, which described the earlier body. Missing mentions,
  // by contrast, leave the held ones alone, and only an empty list removes them.
  if (edit.fullLen === undefined) delete edited.fullLen
  else edited.fullLen = edit.fullLen
  if (edit.mentions?.length === 0) delete edited.mentions
  else if (edit.mentions) edited.mentions = edit.mentions
  return keptIfEqual(message, edited)
}

export function applyReaction(message: ChatMessage, { emoji, userId, add }: ReactionChange): ChatMessage {
  const reactions = message.reactions ?? []
  const others = reactions.filter((reaction) => reaction.emoji !== emoji || reaction.userId !== userId)
  // One person can hold several emoji on a message but each only once, so a shorter list means
  // that this very reaction was there.
  const isThere = others.length < reactions.length
  // Makes repeats harmless: adding a reaction that is there, or removing one that isn't, returns
  // the same message.
  if (isThere === add) return message
  return { ...message, reactions: add ? [...reactions, { emoji, userId }] : others }
}

export function applyPinnedDelta(
  messages: Messages | undefined,
  id: string,
  pinned: boolean,
  pinnedAt: number | undefined,
  pinnedBy: string,
): Messages | undefined {
  // A pin repeated with the same time and person keeps the message object.
  const pin = (message: ChatMessage) =>
    message.pinnedAt === pinnedAt && message.pinnedBy === pinnedBy ? message : { ...message, pinnedAt, pinnedBy }
  return messages && changeMessage(messages, id, pinned ? pin : unpinned)
}

function unpinned(message: ChatMessage): ChatMessage {
  const { pinnedAt, pinnedBy: _by, ...rest } = message
  // Only a numeric `pinnedAt` counts as pinned; otherwise the message itself is returned, not a
  // copy.
  return typeof pinnedAt === 'number' ? rest : message
}

/** `record` is the held message after the change; without it a new pin has nothing to show. */
export function applyPinsListDelta(pins: Messages, id: string, pinned: boolean, record?: ChatMessage): Messages {
  if (!pinned) return withoutMessage(pins, id)
  if (!record) return pins
  const listed = findMessage(pins, id)
  // A pin that is listed with the same time and person leaves the list itself unchanged, even if
  // other fields of `record` differ.
  if (listed && listed.pinnedAt === record.pinnedAt && listed.pinnedBy === record.pinnedBy) return pins
  // The old entry goes first, so that a message pinned again is listed once. The latest pin leads
  // and a missing time counts as 0: times 5, 9 and none come out as 9, 5, none.
  return [...withoutMessage(pins, id), record].sort((a, b) => (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0))
}
