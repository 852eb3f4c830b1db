// Direct messages. `withUserId` is always the other person, as seen by whoever sends or receives the frame.
import type { ChatMessage, EditedFields, EditFields, SendFields } from './messages.ts'

export type DmRejectReason =
  | 'not-friends'
  | 'throttled'
  | 'empty'
  | 'forward-unavailable'
  | 'too-long'
  | 'secret-unavailable'
  | 'secret-no-identity'

export type DmClientFrame =
  | ({ type: 'dm-send'; toUserId: string } & SendFields)
  | ({ type: 'dm-edit' } & EditFields)
  | { type: 'dm-delete'; messageId: string }
  | { type: 'dm-react'; messageId: string; emoji: string; add: boolean }
  | { type: 'dm-pin'; messageId: string; pinned: boolean }
  | { type: 'dm-pins-req'; withUserId: string }
  | { type: 'dm-read'; withUserId: string; upToTs: number }
  | { type: 'dm-typing'; toUserId: string; isTyping: boolean }
  /** The page before a message, the page around one, or with neither the newest page. */
  | { type: 'dm-history-req'; withUserId: string; before?: number; beforeId?: string; aroundId?: string }
  | { type: 'set-read-receipts'; enabled: boolean }

export type DmServerFrame =
  | { type: 'dm'; message: ChatMessage }
  /** A `DmRejectReason`, or one that this version doesn't know. */
  | { type: 'dm-rejected'; toUserId: string; clientNonce?: string; reason: string }
  | {
      type: 'dm-history'
      withUserId: string
      messages: ChatMessage[]
      hasMore?: boolean
      hasMoreNewer?: boolean
      /** Both exactly as they were asked. */
      before?: number
      aroundId?: string
      /** How far the other person has read, and when. */
      readUpTo?: number
      readAt?: number
      secret?: boolean
    }
  | ({ type: 'dm-edited'; fromUserId?: string; envelope?: unknown } & EditedFields)
  | { type: 'dm-deleted'; messageId: string }
  | { type: 'dm-reaction'; messageId: string; emoji: string; userId: string; add: boolean }
  | { type: 'dm-pinned'; withUserId: string; messageId: string; userId: string; pinned: boolean; pinnedAt?: number }
  | { type: 'dm-pins'; withUserId: string; messages: ChatMessage[]; secret?: boolean }
  | { type: 'dm-typing'; fromUserId: string; isTyping: boolean; secret?: boolean }
  | {
      type: 'dm-receipt'
      byUserId: string
      state: 'delivered' | 'read'
      upToTs: number
      readAt?: number
      secret?: boolean
    }
