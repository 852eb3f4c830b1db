import type { ChatMessage, FriendRecord, MentionEntry, SendExtra } from '../../../shared/frames/index.ts'
import type { ChatLink } from '../../ground/chat/chat.ts'
import type { Counts } from '../../ground/chat/counters.ts'
import type { Messages } from '../../ground/chat/history.ts'
import type { Paging } from '../../ground/chat/paging.ts'
import type { PendingRows } from '../../ground/chat/pending.ts'
import type { ByKey } from '../../ground/state/records.ts'

/** Every map is by the friend's user id. */
export interface DmsState {
  dms: ByKey<Messages>
  unread: Counts
  mentionUnread: Counts
  /** A key is there once `requestDmPins` was answered. */
  pins: ByKey<Messages>
  /** A key is there once a history page has landed. */
  hasMoreHistory: ByKey<boolean>
  /** True while the thread is a jumped window that stops short of the newest message. */
  hasMoreNewerHistory: ByKey<boolean>
  /** A key is there from a reconnect until the next history page: the thread may lack what was written meanwhile. */
  staleUpTo: ByKey<number>
  pendingDms: PendingRows
  jumpTarget: ByKey<string>
  /** The message time up to which the friend has read. */
  receipts: ByKey<number>
  /** When the friend read that far, where it is known. */
  receiptTimes: ByKey<number>
  typing: ByKey<boolean>
}

/** Edits, deletions, reactions and pins change nothing here until the server's frame comes back. */
export interface DmActions extends Paging {
  sendDm(toUserId: string, body: string, extra?: SendExtra): void
  retryPendingDm(toUserId: string, nonce: string): void
  discardPendingDm(toUserId: string, nonce: string): void
  /** Clears the counts on this device; `sendRead` tells the server. */
  markRead(friendId: string): void
  sendRead(withUserId: string, upToTs: number): void
  setActiveConversation(friendId: string | null): void
  setReadReceipts(enabled: boolean): void
  sendDmTyping(toUserId: string, isTyping: boolean): void
  /** `baseEditedAt`: the `editedAt` of the version that was edited. */
  editDm(messageId: string, newBody: string, mentions: MentionEntry[], baseEditedAt?: number): void
  deleteDm(messageId: string): void
  reactDm(messageId: string, emoji: string, add: boolean): void
  pinDm(messageId: string, pinned: boolean): void
  requestDmPins(withUserId: string): void
}

export type DmsApi = DmsState & DmActions

export interface DmSyncOptions extends ChatLink {
  friendsRef: { readonly current: readonly FriendRecord[] }
  /** For every new message of a friend, on screen or not, and for an unseen edit that adds a mention of oneself. */
  onDirectMessage?(message: ChatMessage, senderName: string, mentionsMe: boolean): void
  /** The conversation was read on some device, this one included. */
  onReadElsewhere?(friendId: string, upToTs: number): void
}
