// Messages in groups.
import type { ChatMessage, EditFields, SendFields } from './messages.ts'

/** Why a message to a group or a channel was refused. A newer server may give other reasons. */
export type ChatRejectReason =
  'not-member' | 'no-permission' | 'throttled' | 'empty' | 'forward-unavailable' | 'too-long'

export type GroupClientFrame =
  ({ type: 'group-send'; groupId: string } & SendFields) | ({ type: 'group-edit'; groupId: string } & EditFields)

export type GroupServerFrame =
  | { type: 'group-message'; message: ChatMessage }
  | { type: 'group-rejected'; groupId?: string; clientNonce?: string; reason: string }
