import type { ReactNode } from 'react'
import type { SendExtra } from '../../../../shared/frames/index.ts'
import type { Messages } from '../../../ground/chat/history.ts'
import type { PendingList } from '../../../ground/chat/pending.ts'
import type { RowActions } from '../../../widgets/messages/index.ts'
import type { ThreadHistory } from '../../../widgets/thread/index.ts'

/** For every absent list, so that what is derived from it stays the same. */
export const NONE = [] as const

/** What a host gives the view of a direct conversation and of a group alike. An action that is absent has no button. */
export interface ChatProps extends Pick<RowActions, 'onEdit' | 'onDelete' | 'onReact' | 'onPin'> {
  selfId: string
  /** The chat of a call: no header and no banner. */
  compact?: boolean
  history: ThreadHistory
  /** A first page of history has come. */
  historyLoaded: boolean
  pendingSends: PendingList
  landOnId?: string
  /** Absent until the server has answered `onRequestPins`. */
  pins?: Messages
  /** Who is in the conversation's call. */
  callParticipants: readonly string[]
  aiDrafts?: ReactNode
  /** Without it nothing is said about who is online. */
  presenceLive: boolean
  waitingForConnection: boolean
  onSend(body: string, extra?: SendExtra): void
  onTyping(isTyping: boolean): void
  onLanded?(): void
  onRequestPins?(): void
  onRetryFailedSend?(nonce: string): void
  onDiscardFailedSend?(nonce: string): void
  onJoinCall?(): void
  onAddPeople?(): void
  onClose?(): void
}
