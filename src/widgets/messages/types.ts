import type { ChatMessage, MentionEntry } from '../../../shared/frames/index.ts'
import type { MentionCandidate } from '../composer/index.ts'
import type { Seed } from './edit/use-row-edit.ts'

/** What a secret thread adds to a message. */
interface SecretAnnotation {
  /** A control line, which the thread draws itself. */
  systemLine?: string
  /** Why the message didn't open. Such a row has no verified author. */
  notice?: string
  /** The notice reports a danger. */
  red?: boolean
  notes?: readonly string[]
  sentFrom?: string
  /** Where the sender says it came from; nothing proves it. */
  forwardClaim?: { label: string; tip: string }
  /** Stands for a replied-to message that isn't on this device. */
  replyMissing?: string
  failedLabel?: string
}

export type RowMessage = ChatMessage & { secret?: SecretAnnotation }

export interface MessageSender {
  userId: string
  displayName: string
  discriminator?: string
  avatarAccent?: string
  avatarUrl?: string
}

/** An author as the thread names them. */
export interface ThreadAuthor {
  name: string
  isBot: boolean
  /** As in "Deleted bot": no further mark is added. */
  nameSaysBot?: boolean
}

export type ResolveAuthor = (userId: string, kind?: 'user' | 'bot') => ThreadAuthor

/** What a row asks of its thread. Each must stay the same function, or every row redraws with the thread. */
export interface RowActions {
  /** `baseEditedAt`: the version that the edit started from. */
  onEdit(messageId: string, body: string, mentions: MentionEntry[], baseEditedAt?: number): void
  onDelete(messageId: string): void
  onReact(messageId: string, emoji: string, add: boolean): void
  resolveAuthor?: ResolveAuthor
  onReply?(message: RowMessage): void
  onPin?(messageId: string, pinned: boolean): void
  onJumpTo?(messageId: string): void
  onOpenProfile?(sender: MessageSender): void
  /** `byItself`: nobody asked for the edit box, which must not close another one. */
  onEditingChange?(messageId: string, editing: boolean, byItself: boolean): void
  onBanAuthor?(userId: string): void
  onStopAi?(userId: string): void
  onDismissPrivate?(messageId: string): void
  /** Forwards a secret message out of its chat. */
  onForwardOut?(messageId: string): void
}

/** A row's share of the long-text store. */
export interface LongTextRow {
  fullText?: string | null
  fullStatus?: 'idle' | 'loading' | 'ready' | 'failed'
  /** The `editedAt` that `fullText` belongs to. */
  fullVersion?: number | null
  /** The most characters that an edit may hold. */
  textCap?: number
  /** Why the server refused the last edit. */
  editRejected?: string
  onLoadFull?(messageId: string, editedAt?: number): void
  onFetchFull?(messageId: string, editedAt?: number): Promise<string | null | undefined>
  onClearEditRejection?(messageId: string): void
}

/** An own send that isn't a message of the thread yet. */
export interface PendingRow {
  pending?: boolean
  failure?: string
  sentId?: string
  slowSend?: boolean
  waitingForConnection?: boolean
  onRetryFailed?(rowId: string): void
  onDiscardFailed?(rowId: string): void
}

export interface MessageBubbleProps extends RowActions, LongTextRow, PendingRow {
  m: RowMessage
  selfId: string
  /** "search-match", "search-active", both or nothing. */
  searchCls: string
  sender?: MessageSender
  senderName: string
  startsGroup: boolean
  conversationRef?: string
  /** Each of these three is allowed unless false. */
  canReact?: boolean
  canPin?: boolean
  canEdit?: boolean
  /** May delete other people's messages. */
  canModerate?: boolean
  /** Without it, the row keeps its edit mode itself. */
  editing?: boolean
  /** By message id. The thread keeps what is typed into an edit box, since the box may go before it is saved. */
  unsavedEdits?: Map<string, Seed>
  /** Only for the row that is being edited. */
  mentionCandidates?: readonly MentionCandidate[]
  /** A bot's answer that only this person sees. */
  privateReply?: boolean
  blocked?: boolean
  /** The author of the replied-to message is blocked. */
  replyBlocked?: boolean
}
