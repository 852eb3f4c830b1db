import type { ClientFrame } from '../../../shared/frames/index.ts'
import { EPHEMERAL_TYPES } from './frame-fates.ts'
import type { Send } from './slice.ts'

/**
 * What a person changes, and nothing shows that it waits: the screen closes at once, or keeps showing what the server
 * holds. Changes that a screen follows to their end aren't listed.
 */
const CHANGES: ReadonlySet<ClientFrame['type']> = new Set([
  'friend-request',
  'friend-respond',
  'friend-remove',
  'block-user',
  'unblock-user',
  'profile-update',
  'set-bio',
  'set-custom-status',
  'avatar-clear',
  'set-read-receipts',
  'set-share-last-seen',
  'set-scheduling-zone',
  'set-ai-allow-all',
  'ai-permission-set',
  'ai-permission-quiet',
  'ai-permission-presence',
  'ai-token-update',
  'ai-token-revoke',
  'ai-activity-delete',
  'dm-edit',
  'dm-delete',
  'dm-react',
  'dm-pin',
  'group-edit',
  'group-delete',
  'group-react',
  'group-pin',
  'channel-edit',
  'channel-delete-msg',
  'channel-react',
  'channel-pin',
  'group-create',
  'group-add-member',
  'group-leave',
  'group-ai-set',
  'community-create',
  'community-invite-accept',
  'community-leave',
  'community-update',
  'community-icon-clear',
  'community-delete',
  'community-transfer-owner',
  'community-role-create',
  'community-role-delete',
  'community-roles-reorder',
  'community-member-roles',
  'community-remove-member',
  'community-ban',
  'community-unban',
  'community-invite-create',
  'community-invite-revoke',
  'community-bot-install',
  'community-bot-uninstall',
  'channel-create',
  'channel-update',
  'channel-delete',
  'channel-reorder',
  'channel-ai-set',
  'community-event-create',
  'community-event-update',
  'community-event-delete',
  'community-event-rsvp',
  'community-event-invite',
])

/** Reports each such change that is made without a connection: whether it waits for one, or is lost. */
export const reportingUnsent =
  (send: Send, onUnsent: (waits: boolean) => void): Send =>
  (frame) => {
    const written = send(frame)
    if (!written && CHANGES.has(frame.type)) onUnsent(!EPHEMERAL_TYPES.has(frame.type))
    return written
  }
