import type { Chat } from '../../ground/chat/chat.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import type { DmActions } from './types.ts'

export const dmActions = ({ paging, pending, reading, openHistory }: Chat, send: Send): DmActions => ({
  ...paging,
  requestHistory: openHistory,
  sendDm: (toUserId, body, extra) => pending.enqueue({ toUserId, body, extra }),
  retryPendingDm: pending.retry,
  discardPendingDm: pending.discard,
  markRead: reading.markRead,
  sendRead: reading.sendRead,
  setActiveConversation: reading.setActive,
  setReadReceipts: (enabled) => send({ type: 'set-read-receipts', enabled }),
  sendDmTyping: (toUserId, isTyping) => send({ type: 'dm-typing', toUserId, isTyping }),
  editDm: (messageId, newBody, mentions, baseEditedAt) =>
    send({ type: 'dm-edit', messageId, newBody, mentions, ...(baseEditedAt !== undefined && { baseEditedAt }) }),
  deleteDm: (messageId) => send({ type: 'dm-delete', messageId }),
  reactDm: (messageId, emoji, add) => send({ type: 'dm-react', messageId, emoji, add }),
  pinDm: (messageId, pinned) => send({ type: 'dm-pin', messageId, pinned }),
  requestDmPins: (withUserId) => send({ type: 'dm-pins-req', withUserId }),
})
