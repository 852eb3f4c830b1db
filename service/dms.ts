// Direct messages as they are written: sent, edited, deleted, reacted to and pinned.
import type { DmRejectReason, EditFields, MentionEntry, ServerFrame } from '../shared/frames/index.ts'
import { flag, id, listOf, oneOf, optional, shaped, text, textUpTo, time } from './core/check.ts'
import type { Context } from './core/context.ts'
import { type Domain, on } from './core/domain.ts'
import { type Caller, callersOf, sendTo } from './core/peers.ts'
import { announceUnread, markDelivered } from './dm-reading.ts'
import { append, faultOf, findMessage, type Message, previewOf, realMentions } from './records/messages.ts'
import { nonceMemory } from './records/nonces.ts'
import { areFriends } from './records/relations.ts'
import { across, countsOf, dmOf, locate, type Seat, seatWith, storedSeat } from './records/threads.ts'
import { isEmoji } from './rules.ts'

/**
 * What postDm stores. It doesn't judge the body, so text from a client has to pass faultOf first,
 * as `send` does.
 */
export interface Draft {
  body: string
  clientNonce?: string
  mentions?: MentionEntry[]
  replyToId?: string
}

/**
 * Counted per person on a single message, not over the whole thread.
 */
const MAX_REACTIONS_PER_PERSON = 20

/**
 * Checks the shape alone. Whether a mention counts is decided by mentionsIn, against the body and
 * the two people in the thread.
 */
const mentions = optional(
  listOf(shaped<MentionEntry>({ userId: id, name: textUpTo(64), kind: optional(oneOf('bot')) })),
)

/** Nothing can be uploaded here, so whatever a send names was made up. */
const noAttachments = (value: unknown): value is [] => Array.isArray(value) && value.length === 0

/**
 * Holds the receiver's id too, because a repeated send is looked up by its nonce and the thread
 * has to be found from that.
 */
const sends = nonceMemory<{ id: string; toUserId: string; ts: number }>('dm-nonces')

/** To every device of both people, each frame as built for its receiver. */
function tellBoth(ctx: Context, seat: Seat, frameFor: (receiver: Seat) => ServerFrame) {
  // `across` gives the same thread from the other side, so `mine` is the receiver in both rounds.
  // The first round passes the given seat object itself, which `edit` relies on.
  for (const receiver of [seat, across(seat)]) sendTo(ctx, receiver.mine.userId, frameFor(receiver))
}

const mentionsIn = ({ mine, theirs }: Seat, body: string, claimed: MentionEntry[] = []) =>
  realMentions(claimed, body, [mine.userId, theirs.userId])

/**
 * Keeps empty lists out of stored messages: a message whose last reaction is taken back has no
 * reactions, rather than [].
 */
const unlessEmpty = <Item>(list: Item[]) => (list.length > 0 ? list : undefined)

export function postDm(ctx: Context, seat: Seat, draft: Draft): Message {
  const { thread, mine, theirs } = seat
  // Searched in this thread only. When the original isn't found, the message is stored without
  // replyTo instead of being refused.
  const original = findMessage(thread, draft.replyToId ?? '')
  const message = append(thread, ctx.clock.now(), {
    fromUserId: mine.userId,
    body: draft.body,
    clientNonce: draft.clientNonce,
    mentions: unlessEmpty(mentionsIn(seat, draft.body, draft.mentions)),
    replyTo: original && { id: original.id, fromUserId: original.fromUserId },
  })
  // Remembered only once the message is stored, so a refused send can be tried again with the same
  // nonce.
  if (draft.clientNonce) {
    sends.remember(ctx, mine.userId, draft.clientNonce, { id: message.id, toUserId: theirs.userId, ts: message.ts })
  }
  mine.listed = true
  theirs.listed = true
  // The message has to go out before markDelivered runs, or the author would get a receipt for a
  // message not yet echoed to them.
  tellBoth(ctx, seat, (receiver) => ({ type: 'dm', message: dmOf(receiver, message) }))
  // Without a connected device the message stays undelivered until the receiver's next `greet`.
  if (callersOf(ctx, theirs.userId).length > 0) markDelivered(ctx, across(seat))
  return message
}

/** Answers a send that was already stored, to the asking socket alone. False when the nonce is new. */
function echoAgain(ctx: Context, caller: Caller, clientNonce: string): boolean {
  const sent = sends.recall(ctx, caller.userId, clientNonce)
  if (!sent) return false
  // Uses the receiver remembered with the nonce, not the one named in the repeated frame.
  const seat = storedSeat(ctx, caller.userId, sent.toUserId)
  const message = seat && findMessage(seat.thread, sent.id)
  if (message) caller.send({ type: 'dm', message: dmOf(seat, message) })
  else {
    // Deleted since, words and all: the echo ends the sender's waiting, and the deletion takes it away again.
    caller.send({ type: 'dm', message: { ...sent, fromUserId: caller.userId, body: '', clientNonce } })
    caller.send({ type: 'dm-deleted', messageId: sent.id })
  }
  return true
}

function send(ctx: Context, caller: Caller, frame: Draft & { toUserId: string; forwardOf?: unknown }) {
  const { toUserId, clientNonce } = frame
  const reject = (reason: DmRejectReason) => caller.send({ type: 'dm-rejected', toUserId, clientNonce, reason })
  // Comes before every other check, so a retry of a stored message gets its echo and not a
  // rejection, even if the friendship has ended since.
  if (clientNonce && echoAgain(ctx, caller, clientNonce)) return
  const seat = seatWith(ctx, caller.userId, toUserId)
  if (!seat) return reject('not-friends')
  const fault = frame.forwardOf ? 'forward-unavailable' : faultOf(frame.body)
  if (fault) return reject(fault)
  postDm(ctx, seat, frame)
}

function edit(ctx: Context, caller: Caller, frame: EditFields) {
  const { messageId, newBody, baseEditedAt } = frame
  const found = locate(ctx, caller.userId, messageId)
  const ref = found ? `dm:${found.theirs.userId}` : ''
  const reject = (reason: string) => caller.send({ type: 'message-edit-rejected', ref, messageId, reason })
  // An unknown message and one written by somebody else give the same answer. This also rules out
  // an undefined `found` for the lines below.
  if (found?.message.fromUserId !== caller.userId) return reject('not-found')
  const { message } = found
  const fault = faultOf(newBody)
  if (fault) return reject(fault)
  // A message that was never edited counts as version 0. If it was then edited at 500, a frame
  // with baseEditedAt 0 is outdated; a frame without baseEditedAt never is.
  const version = message.editedAt ?? 0
  const outdated = baseEditedAt !== undefined && baseEditedAt < version
  // The same edit arriving twice has what it asked for.
  if (outdated) return newBody === message.body ? undefined : reject('stale')

  const before = message.mentions ?? []
  // A frame without mentions claims the old ones again, and those that no longer fit the new body
  // fall away.
  const after = mentionsIn(found, newBody, frame.mentions ?? before)
  // Each edit needs a higher version than the last: with the clock and the version both at 1000,
  // this gives 1001. It also never falls before the sending time, which can run ahead of the
  // clock.
  const editedAt = Math.max(ctx.clock.now(), version + 1, message.ts)
  Object.assign(message, { body: newBody, editedAt, mentions: unlessEmpty(after) })
  // The author's seat is `found` itself, so only the other person gets a mention count, taken
  // after the change.
  tellBoth(ctx, found, (receiver) => ({
    type: 'dm-edited',
    messageId,
    fromUserId: caller.userId,
    editedAt,
    ...previewOf(newBody),
    mentions: after,
    mentionsAdded: after.filter(({ userId }) => !before.some((old) => old.userId === userId)),
    mentionUnread: receiver === found ? undefined : countsOf(receiver).mentionUnread,
  }))
}

function remove(ctx: Context, caller: Caller, { messageId }: { messageId: string }) {
  const found = locate(ctx, caller.userId, messageId)
  if (found?.message.fromUserId !== caller.userId) return
  const { thread, theirs, message } = found
  // The search starts at the end of the list, so a recent message is found quickly.
  thread.messages.splice(thread.messages.lastIndexOf(message), 1)
  tellBoth(ctx, found, () => ({ type: 'dm-deleted', messageId }))
  // A message behind the read mark wasn't counted, so its removal changes no count. This runs
  // after the splice, so that the new count leaves the message out.
  if (message.ts > theirs.readUpTo) announceUnread(ctx, across(found))
}

function react(ctx: Context, { userId }: Caller, frame: { messageId: string; emoji: string; add: boolean }) {
  const { messageId, emoji, add } = frame
  const found = locate(ctx, userId, messageId)
  if (!found) return
  const all = found.message.reactions ?? []
  const own = all.filter((reaction) => reaction.userId === userId)
  const given = own.find((reaction) => reaction.emoji === emoji)
  // Adding stops if the reaction is already there or the person has 20 on this message; removing
  // stops if there is none. Either way nobody is told, since nothing changed.
  if (add ? given || own.length >= MAX_REACTIONS_PER_PERSON : !given) return
  found.message.reactions = unlessEmpty(add ? [...all, { emoji, userId }] : all.filter((each) => each !== given))
  tellBoth(ctx, found, () => ({ type: 'dm-reaction', messageId, emoji, userId, add }))
}

function pin(ctx: Context, { userId }: Caller, { messageId, pinned }: { messageId: string; pinned: boolean }) {
  const found = locate(ctx, userId, messageId)
  // Pinning what is pinned, or unpinning what isn't, ends here, so the first pin keeps its time
  // and its person.
  if (!found || pinned === (found.message.pinnedAt !== undefined)) return
  const pinnedAt = pinned ? ctx.clock.now() : undefined
  Object.assign(found.message, { pinnedAt, pinnedBy: pinned ? userId : undefined })
  const change = { messageId, userId, pinned, pinnedAt }
  // Each receiver sees the conversation under the other's id, so the two frames differ in
  // withUserId.
  tellBoth(ctx, found, ({ theirs }) => ({ type: 'dm-pinned', withUserId: theirs.userId, ...change }))
}

export const dms: Domain = {
  features: { chatSendNonce: true },
  frames: [
    on(
      'dm-send',
      {
        toUserId: id,
        body: text,
        clientNonce: optional(id),
        mentions,
        replyToId: optional(id),
        attachments: optional(noAttachments),
        forwardOf: optional(shaped({ ref: id, messageId: id })),
      },
      send,
    ),
    on('dm-edit', { messageId: id, newBody: text, mentions, baseEditedAt: optional(time) }, edit),
    on('dm-delete', { messageId: id }, remove),
    on('dm-react', { messageId: id, emoji: isEmoji, add: flag }, react),
    on('dm-pin', { messageId: id, pinned: flag }, pin),
    on('dm-typing', { toUserId: id, isTyping: flag }, (ctx, { userId }, { toUserId, isTyping }) => {
      // Passed on and not stored. Between people who aren't friends it is dropped without an
      // answer.
      if (areFriends(ctx, userId, toUserId)) sendTo(ctx, toUserId, { type: 'dm-typing', fromUserId: userId, isTyping })
    }),
  ],
}
