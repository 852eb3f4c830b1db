// What becomes of a frame that can't be written now is part of the protocol. A type in none of these lists is durable:
// queued, saved, and replayed after the next "auth-ok".
import type { ClientFrame } from '../../../shared/frames/index.ts'

/** Requests of the protocol that this client never makes. They have their fate all the same. */
type UnsentType = 'bot-history-req' | 'bot-members-req' | 'bot-message-full-req' | 'set-ai-see-presence'

type FrameTypes = ReadonlySet<ClientFrame['type'] | UnsentType>

/** Written on any open socket. */
export const PRE_AUTH_TYPES: FrameTypes = new Set(['hello', 'ping'])

/** Ephemeral, and not written between the hello and "auth-ok" either: the server refuses them before the claim. */
export const CLAIM_BOUND_TYPES: FrameTypes = new Set([
  'secret-dm-send',
  'secret-dm-edit',
  'secret-hk-backfill',
  'secret-backfill-page-req',
  'secret-key-seals-req',
  'secret-pair-ticket-req',
  'secret-ct-req',
  'secret-hk-bundle-put',
  'secret-key-seal-put',
  'secret-seal-request',
])

/** Dropped, never queued. */
export const EPHEMERAL_TYPES: FrameTypes = new Set([
  // The answer is large and its cache doesn't outlive a restart; the caller waits for a live connection instead.
  'message-full-req',
  'bot-message-full-req',
  // They belong to one socket.
  'ping',
  'hello',
  // A replay would announce what has passed.
  'set-presence',
  'dm-typing',
  'group-typing',
  'channel-typing',
  // Call gestures mean something only when made.
  'call-invite',
  'group-call-join',
  'voice-join',
  'dm-call-join',
  // Their waiter gives up after 20 s; a grant replayed later would reach nobody, or the wrong waiter.
  'file-offer',
  'file-relay-request',
  'file-relay-fetch',
  'avatar-upload-request',
  'community-icon-upload-request',
  'media-upload-request',
  // Each is sent again by its cause, or its waiter gives up.
  'device-key-register',
  'media-key-wrap',
  'media-key-bad',
  'chan-epoch-commit',
  'chan-epoch-wrap',
  'chan-epoch-bad',
  // Bound to this connection's proof of possession, or asked again on every new socket.
  'secret-device-claim',
  'secret-identity-publish',
  'secret-roster-publish',
  'secret-identity-reset',
  'secret-roster-req',
  'secret-status-req',
  'secret-provision',
  // Valid only once the socket has claimed its device; secret chats keep their own queue.
  'secret-dm-send',
  'secret-dm-edit',
  // Bound to a connection or to a ticket of 60 s, or asked again by whoever needs the answer.
  'secret-recovery-restore',
  'secret-recovery-req',
  'secret-key-seals-req',
  'secret-key-seal-put',
  'secret-seal-request',
  'secret-hk-bundles-req',
  'secret-hk-bundle-put',
  'secret-hk-retained-req',
  'secret-backfill-page-req',
  'secret-hk-backfill',
  'secret-ct-req',
  'secret-pair-ticket-req',
  'secret-pair-redeem',
  // A tap whose waiter gives up, or an answer to an ask that the server repeats.
  'media-rerequest',
  'media-have',
  'media-reserve-request',
  'media-reserve-done',
  'media-reserve-bad',
  // The server asks again for what is missing; a replay could name an expired upload address.
  'report-evidence-copy',
  'report-evidence-upload-req',
  'report-evidence-uploaded',
  // Direct media sessions end with the socket.
  'media-direct-status-req',
  'media-direct-want',
  'media-direct-done',
  // Every answer records an export in the audit log.
  'leave-payroll-req',
  // A replayed revoke would also end sessions signed in since.
  'sessions-req',
  'session-revoke',
  'session-revoke-others',
  // Confirms only the token pushed on that same socket.
  'session-token-ack',
  // Asked again on every new socket.
  'bot-list-req',
  // A switch sent later could reverse a change made since; a new token's secret would reach no waiting pane.
  'ai-token-list-req',
  'ai-permission-list-req',
  'ai-token-create',
  'ai-activity-req',
  'ai-token-update',
  'ai-permission-quiet',
  'set-ai-see-presence',
  'group-ai-set',
  'channel-ai-set',
  'ai-permission-presence',
  'set-ai-allow-all',
  'ai-reach-req',
  'ai-permission-ask',
  // A replayed join would open a room for nobody; the reads are asked again.
  'community-event-join',
  'community-events-req',
  'my-events-req',
  // A replayed command would run for nobody.
  'command-invoke',
  'command-recents-req',
  // Asked again on every new socket.
  'turn-request',
  // Live searches and previews, whose stale answers are discarded.
  'message-search-req',
  'member-schedule-impact-req',
  'holiday-template-preview-req',
])

/**
 * Reads that nothing asks again after a reconnect, so they are durable; but each waits only once, or a pane opened
 * many times during an outage would push the person's own messages out of the queue.
 */
export const DEDUPE_ON_FLUSH_TYPES: FrameTypes = new Set([
  // Conversations and rosters.
  'profile-request',
  'dm-history-req',
  'dm-pins-req',
  'group-history-req',
  'group-pins-req',
  'community-roster-req',
  // Time, leave and schedules.
  'member-schedule-list-req',
  'leave-types-req',
  'leave-balance-req',
  'holiday-calendars-req',
  'working-rules-req',
  'leave-request-list-req',
  'leave-setup-list-req',
  'leave-member-approved-req',
  'team-absences-req',
  'work-locations-req',
  'work-offices-req',
  'work-patterns-req',
  'sick-reports-req',
  'sick-member-reports-req',
  'schedule-request-list-req',
  'schedule-deviation-list-req',
  'schedule-corrections-req',
  // The service would refuse a second report, and tell the member to end the first.
  'sick-report',
  // Channels and communities.
  'channel-history-req',
  'channel-pins-req',
  'channel-overrides-req',
  'community-overrides-req',
  // Media; removing the same server copy twice changes nothing.
  'media-history-req',
  'media-usage-req',
  'media-remove-server-copy',
  'media-fetch',
  // Administration.
  'community-invite-list',
  'community-invite-peek',
  'community-audit-req',
  'community-bans-req',
  // Bots.
  'bot-peek-req',
  'bot-history-req',
  'bot-members-req',
])
