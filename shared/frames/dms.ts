// Direct messages. `withUserId` is always the other person, as seen by whoever sends or receives the frame.
import { callEvent } from './calls.ts'
import {
  chatMessage,
  chatMessages,
  DELETED_FIELDS,
  EDITED_FIELDS,
  type EditFields,
  envelope,
  HISTORY_PAGE_FIELDS,
  PINNED_FIELDS,
  REACTION_FIELDS,
  REFUSED_SEND_FIELDS,
  type SendFields,
} from './messages.ts'
import { type FrameTable, flag, id, listOf, oneOf, optional, orElse, time } from './readers.ts'
import { transferRecords } from './transfers.ts'

export type DmRejectReason =
  | 'not-friends'
  | 'throttled'
  | 'empty'
  | 'forward-unavailable'
  | 'too-long'
  | 'secret-unavailable'
  | 'secret-no-identity'
  /** Sealed for a roster that has moved since. */
  | 'secret-held'

export type DmClientFrame =
  | ({ type: 'dm-send'; toUserId: string } & SendFields)
  | ({ type: 'dm-edit' } & EditFields)
  | { type: 'dm-delete'; messageId: string }
  | { type: 'dm-react'; messageId: string; emoji: string; add: boolean }
  | { type: 'dm-pin'; messageId: string; pinned: boolean }
  | { type: 'dm-pins-req'; withUserId: string }
  | { type: 'dm-read'; withUserId: string; upToTs: number; secret?: boolean }
  | { type: 'dm-typing'; toUserId: string; isTyping: boolean; secret?: boolean }
  /** The page before a message, the page around one, or with neither the newest page. */
  | {
      type: 'dm-history-req'
      withUserId: string
      before?: number
      beforeId?: string
      aroundId?: string
      secret?: boolean
    }
  | { type: 'set-read-receipts'; enabled: boolean }

const secret = optional(flag)

export const DM_FRAMES = {
  dm: { message: chatMessage },
  /** A `DmRejectReason`, or one that this version doesn't know. */
  'dm-rejected': { toUserId: id, ...REFUSED_SEND_FIELDS },
  'dm-history': {
    withUserId: id,
    ...HISTORY_PAGE_FIELDS,
    /** How far the other person has read, and when. */
    readUpTo: optional(time),
    readAt: optional(time),
    callEvents: optional(listOf(callEvent)),
    fileTransfers: optional(transferRecords),
    secret,
  },
  'dm-edited': { ...EDITED_FIELDS, fromUserId: optional(id), envelope },
  /** `fromUserId` unsent it. After a `purge` no hidden copy may stay. */
  'dm-deleted': { ...DELETED_FIELDS, fromUserId: optional(id), purge: optional(flag) },
  'dm-reaction': REACTION_FIELDS,
  'dm-pinned': { withUserId: id, ...PINNED_FIELDS },
  'dm-pins': { withUserId: id, messages: chatMessages, secret },
  'dm-typing': { fromUserId: id, isTyping: flag, secret },
  'dm-receipt': {
    byUserId: id,
    state: orElse(oneOf('read'), 'delivered'),
    upToTs: time,
    readAt: optional(time),
    secret,
  },
} satisfies FrameTable
