import type { ChatMessage, MentionEntry } from '../../../shared/frames/index.ts'

export interface MessageSender {
  userId: string
  displayName: string
  avatarAccent?: string
  avatarUrl?: string
}

/** An author as the thread names them. */
export interface ThreadAuthor {
  name: string
}

/** What a row asks of its thread. Each must stay the same function, or every row redraws with the thread. */
export interface RowActions {
  resolveAuthor(userId: string): ThreadAuthor
  onReply(message: ChatMessage): void
  onJumpTo(messageId: string): void
  onReact(messageId: string, emoji: string, add: boolean): void
  /** `baseEditedAt`: the version that the edit started from. */
  onEdit(messageId: string, body: string, mentions: MentionEntry[], baseEditedAt: number): void
  onEditingChange(messageId: string, editing: boolean): void
  onClearEditRejection(messageId: string): void
  onDelete(messageId: string): void
}

export interface MessageBubbleProps extends RowActions {
  m: ChatMessage
  selfId: string
  sender: MessageSender
  senderName: string
  startsGroup: boolean
  editing?: boolean
  /** Why the server refused the last edit. */
  editRejected?: string
  /** An own send that isn't a message of the thread yet; the next six are only for such a row. */
  pending?: boolean
  failure?: string
  sentId?: string
  slowSend?: boolean
  waitingForConnection?: boolean
  onRetryFailed?(rowId: string): void
  onDiscardFailed?(rowId: string): void
}
