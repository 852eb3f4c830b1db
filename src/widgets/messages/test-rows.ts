import { vi } from 'vitest'
import type { MessageBubbleProps, RowMessage } from './types.ts'

let count = 0

/** A row by Ada, as "me" sees it in a group, with every common callback recorded. */
export const rowProps = (message: Partial<RowMessage> = {}, props: Partial<MessageBubbleProps> = {}) => ({
  m: { id: `m${++count}`, fromUserId: 'ada', body: 'Hello', ts: 0, ...message },
  selfId: 'me',
  searchCls: '',
  senderName: 'Ada',
  startsGroup: true,
  conversationRef: 'group:g',
  onEdit: vi.fn(),
  onDelete: vi.fn(),
  onReact: vi.fn(),
  onReply: vi.fn(),
  onPin: vi.fn(),
  onLoadFull: vi.fn(),
  onClearEditRejection: vi.fn(),
  ...props,
})
