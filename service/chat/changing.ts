// Editing, deleting, reacting and pinning, in any kind of conversation. A message's id tells where it stands.
import type { EditFields } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import { mentionsIn, unlessEmpty } from './content.ts'
import { type ChatKind, type Found, locate, refOf, tellAll } from './kinds.ts'
import { deleteMessage, faultOf, previewOf, updateMessage } from './messages.ts'
import { announceUnread, countsOf, unreadAfter } from './sides.ts'

const MAX_REACTIONS_PER_PERSON = 20

/** Other people's words and the service's rolls stay as they are. */
function editRefusal({ seat, message }: Found, newBody: string): string | undefined {
  if (message.fromUserId !== seat.userId) return 'not-found'
  if (!seat.rights.includes('post') || message.dice || message.kind || message.forwardedFrom) return 'no-permission'
  return faultOf(newBody, message.attachments)
}

function applyEdit(ctx: Context, { seat, message }: Found, { messageId, newBody, mentions }: EditFields) {
  const before = message.mentions ?? []
  const after = mentionsIn(ctx, seat, newBody, mentions ?? before)
  const editedAt = Math.max(ctx.clock.now(), (message.editedAt ?? 0) + 1, message.ts)
  const edited = updateMessage(ctx, messageId, { body: newBody, editedAt, mentions: unlessEmpty(after) })
  const change = {
    messageId,
    fromUserId: seat.userId,
    editedAt,
    ...previewOf(edited),
    mentions: after,
    mentionsAdded: after.filter(({ userId }) => !before.some((old) => old.userId === userId)),
  }
  tellAll(ctx, seat, (receiver) => {
    const mentionUnread = receiver.userId === seat.userId ? undefined : countsOf(ctx, receiver).mentionUnread
    return seat.kind.frames.edited(receiver, { ...change, mentionUnread })
  })
}

/** The handlers of one kind's frames. */
export const changesIn = (kind: ChatKind) => ({
  edit(ctx: Context, caller: Caller, frame: EditFields) {
    const { messageId, newBody, baseEditedAt = Infinity } = frame
    const found = locate(ctx, kind, caller.userId, messageId)
    const ref = found ? refOf(found.seat) : ''
    const reject = (reason: string) => caller.send({ type: 'message-edit-rejected', ref, messageId, reason })
    if (!found) return reject('not-found')
    const refusal = editRefusal(found, newBody)
    if (refusal) return reject(refusal)
    const outdated = baseEditedAt < (found.message.editedAt ?? 0)
    // A repeat of an edit that was already applied is not refused.
    if (outdated) return newBody === found.message.body ? undefined : reject('stale')
    applyEdit(ctx, found, frame)
  },

  remove(ctx: Context, { userId }: Caller, { messageId }: { messageId: string }) {
    const found = locate(ctx, kind, userId, messageId)
    if (!found) return
    const { seat, message } = found
    if (message.fromUserId !== userId && !seat.rights.includes('moderate')) return
    deleteMessage(ctx, messageId)
    const unsent = message.attachments && {
      mediaIds: message.attachments.map(({ mediaId }) => mediaId),
      fromUserId: userId,
    }
    tellAll(ctx, seat, (receiver) => kind.frames.deleted(receiver, { messageId, ...unsent }))
    for (const reader of kind.audienceOf(ctx, seat)) {
      if (reader.userId !== message.fromUserId && message.ts > unreadAfter(ctx, reader)) announceUnread(ctx, reader)
    }
  },

  react(ctx: Context, { userId }: Caller, frame: { messageId: string; emoji: string; add: boolean }) {
    const { messageId, emoji, add } = frame
    const found = locate(ctx, kind, userId, messageId)
    if (!found || (add && !found.seat.rights.includes('react'))) return
    const all = found.message.reactions ?? []
    const own = all.filter((reaction) => reaction.userId === userId)
    const given = own.find((reaction) => reaction.emoji === emoji)
    if (add ? given || own.length >= MAX_REACTIONS_PER_PERSON : !given) return
    const reactions = add ? [...all, { emoji, userId }] : all.filter((each) => each !== given)
    updateMessage(ctx, messageId, { reactions: unlessEmpty(reactions) })
    tellAll(ctx, found.seat, (receiver) => kind.frames.reaction(receiver, { messageId, emoji, userId, add }))
  },

  pin(ctx: Context, { userId }: Caller, { messageId, pinned }: { messageId: string; pinned: boolean }) {
    const found = locate(ctx, kind, userId, messageId)
    if (!found?.seat.rights.includes('pin') || pinned === (found.message.pinnedAt !== undefined)) return
    const pinnedAt = pinned ? ctx.clock.now() : undefined
    updateMessage(ctx, messageId, { pinnedAt, pinnedBy: pinned ? userId : undefined })
    tellAll(ctx, found.seat, (receiver) => kind.frames.pinned(receiver, { messageId, userId, pinned, pinnedAt }))
  },
})
