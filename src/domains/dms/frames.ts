import { authorWithAi } from '../../../shared/ai.ts'
import type { ChatMessage, ServerFrame, ServerFrameOf } from '../../../shared/frames/index.ts'
import type { Chat } from '../../ground/chat/chat.ts'
import { mentionsRecounted, readElsewhere } from '../../ground/chat/counters.ts'
import { isNewestPage } from '../../ground/chat/history.ts'
import { keptIfEqual } from '../../ground/chat/identity.ts'
import { editPingsMe, isMentionOf } from '../../ground/chat/mentions.ts'
import { findDmConv, findMessage } from '../../ground/chat/message-changes.ts'
import { advanceReadCursor, markDelivered, type ReadCursor, readCursorFromHistory } from '../../ground/chat/receipts.ts'
import { isSecretDmFrame } from '../../ground/chat/secret-frames.ts'
import { withMessagesChanged, withPinChange, withPins, withReaction } from '../../ground/chat/threads.ts'
import { type ByKey, withKey } from '../../ground/state/records.ts'
import type { Store } from '../../ground/state/store.ts'
import type { DmSyncOptions } from './types.ts'

export interface Dms {
  chat: Chat
  cursors: Store<ByKey<ReadCursor>>
  options(): DmSyncOptions
}

export function handleDmFrame(dms: Dms, frame: ServerFrame): void {
  if (isSecretDmFrame(frame)) return
  const { chat } = dms
  switch (frame.type) {
    case 'auth-ok':
      // Every server echoes the nonces of direct messages.
      chat.onAuthOk({ echoesNonces: true, canJump: frame.features?.jumpToMessage === true })
      break
    case 'friend-list':
      onFriendList(dms, frame)
      break
    case 'conversation-list':
      chat.onServerCounts(frame.conversations.filter(({ kind }) => kind === 'dm'))
      break
    case 'read-elsewhere':
      onReadElsewhere(dms, frame)
      break
    case 'dm':
      onMessage(dms, frame.message)
      break
    case 'dm-rejected':
      chat.pending.onRejected(frame.clientNonce, frame.reason)
      break
    case 'dm-typing':
      chat.typing.set(frame.fromUserId, frame.isTyping)
      break
    case 'dm-history':
      onHistory(dms, frame)
      break
    case 'dm-receipt':
      onReceipt(dms, frame)
      break
    case 'dm-edited':
      onEdited(dms, frame)
      break
    case 'dm-deleted':
      chat.onDeleted(frame.messageId)
      break
    case 'dm-reaction':
      onReaction(dms, frame)
      break
    case 'dm-pinned':
      chat.threads.update((threads) => withPinChange(threads, frame.withUserId, frame))
      break
    case 'dm-pins':
      chat.threads.update((threads) => withPins(threads, frame.withUserId, frame.messages))
  }
}

const selfIdOf = ({ options }: Dms) => options().selfIdRef.current

function onReaction({ chat }: Dms, reaction: ServerFrameOf<'dm-reaction'>) {
  const { messageId } = reaction
  const threads = chat.threads.get()
  // A pinned message may be held only among the pins.
  const key = findDmConv(threads.messages, messageId) ?? findDmConv(threads.pins, messageId)
  if (key !== null) chat.threads.set(withReaction(threads, key, reaction))
}

function onFriendList({ chat }: Dms, { friends }: ServerFrameOf<'friend-list'>) {
  const friendIds = new Set(friends.map((friend) => friend.userId))
  chat.keepOnly((key) => friendIds.has(key))
}

function onReadElsewhere({ chat, options }: Dms, read: ServerFrameOf<'read-elsewhere'>) {
  if (read.kind !== 'dm') return
  chat.reading.badges.update((badges) => readElsewhere(badges, read))
  options().onReadElsewhere?.(read.id, read.upToTs)
}

function onMessage(dms: Dms, message: ChatMessage) {
  const selfId = selfIdOf(dms)
  const friendId = message.fromUserId === selfId ? message.toUserId : message.fromUserId
  if (friendId === undefined) return
  const mentionsMe = isMentionOf(message, selfId)
  const isNews = dms.chat.onMessage(friendId, message, mentionsMe)
  if (isNews) report(dms, message, mentionsMe)
}

function report({ options }: Dms, message: ChatMessage, mentionsMe: boolean) {
  const { friendsRef, onDirectMessage } = options()
  const author = friendsRef.current.find(({ userId }) => userId === message.fromUserId)
  onDirectMessage?.(message, authorWithAi(author?.displayName ?? 'Friend', message.ai), mentionsMe)
}

function onHistory({ chat, cursors }: Dms, page: ServerFrameOf<'dm-history'>) {
  chat.onPage(page.withUserId, page)
  if (!isNewestPage(page)) return
  // This may move the cursor back: the friend may have turned read receipts off.
  const cursor = readCursorFromHistory(page.readUpTo, page.readAt)
  cursors.update((held) => withKey(held, page.withUserId, keptIfEqual(held[page.withUserId], cursor)))
}

function onReceipt(dms: Dms, { byUserId, state, upToTs, readAt }: ServerFrameOf<'dm-receipt'>) {
  const { chat, cursors } = dms
  if (state === 'read') {
    cursors.update((held) => advanceReadCursor(held, byUserId, upToTs, readAt))
    return
  }
  chat.threads.update((held) =>
    withMessagesChanged(held, byUserId, (list) => markDelivered(list, selfIdOf(dms), upToTs)),
  )
}

function onEdited(dms: Dms, edit: ServerFrameOf<'dm-edited'>) {
  const { chat } = dms
  chat.onEdited(edit.messageId, edit)
  const { messages } = chat.threads.get()
  const key = findDmConv(messages, edit.messageId)
  const edited = key === null ? undefined : findMessage(messages[key], edit.messageId)

  const { fromUserId: authorId = edited?.fromUserId, mentionUnread } = edit
  if (authorId !== undefined && mentionUnread !== undefined) {
    chat.reading.badges.update((badges) => mentionsRecounted(badges, authorId, mentionUnread))
  }
  if (edited && editPingsMe(edit, edited.fromUserId, selfIdOf(dms)) && !chat.isViewed(edited.fromUserId)) {
    report(dms, edited, true)
  }
}
