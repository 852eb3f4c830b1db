// What becomes of a frame when no live connection can carry it, or when the connection that carried it died.
import type { ClientFrame } from '../../../shared/frames/index.ts'

/** Requests of the protocol that this client never makes. They have their fate all the same. */
type UnsentType = 'bot-history-req' | 'bot-members-req' | 'bot-message-full-req' | 'set-ai-see-presence'

/** What a person does, in the words of the notice that it was given up. */
export type ActionKind =
  | 'messages'
  | 'edits'
  | 'deletions'
  | 'reports'
  | 'leaveRequests'
  | 'hoursRequests'
  /** Of being sick, or of being back. */
  | 'sickReports'
  /** On someone's request. */
  | 'decisions'
  /** Reactions, pins, friend requests, blocks, profile changes … */
  | 'others'

interface Fate {
  /** It is written as soon as the socket is open, or not before the connection has claimed its secret device. */
  from?: 'opening' | 'claim'
  /** Without a live connection it is dropped, or waits for one; "once" however often it was asked for. */
  offline: 'dropped' | 'waits' | 'waits once'
  /** It only asks. */
  isRead?: true
  /** A person did it, and it still counts later: it is written again until the server has read it. */
  action?: ActionKind
  /** No screen shows that it waits, or that nothing came of it, so the person is told. */
  isTold?: true
  /** It is never written twice. The person reads "The connection was lost while you …" instead, unless this is empty. */
  once?: string
  /** It changes who may read, so later words wait until it has arrived. */
  isForReaders?: true
  /** Of too many that wait, these are given up first. */
  givesWay?: true
  /** The newest with the same value in this field takes the place of those that wait. */
  newestOf?: string
  /** It also takes the place of those of this type. */
  undoes?: ClientFrame['type']
}

/** It means something only now, or whatever caused it causes it again. */
const live: Fate = { offline: 'dropped' }
const beforeLogin: Fate = { ...live, from: 'opening' }
const ofDevice: Fate = { ...live, from: 'claim' }
/** Asked again on every connection, by a screen or by a slice. */
const reread: Fate = { ...live, isRead: true }
/** These wait for the connection: a screen that doesn't ask again would take an answer that never comes for an empty one. */
const read: Fate = { offline: 'waits once', isRead: true, givesWay: true }
const readMark: Fate = { offline: 'waits', givesWay: true }
const hangUp: Fate = { offline: 'waits' }

const followed = (action: ActionKind = 'others'): Fate => ({ offline: 'waits', action })
/** "Retry" sends it under the same nonce. */
const message: Fate = { ...followed('messages'), newestOf: 'clientNonce' }
const untilRead: Fate = { ...followed(), isTold: true }
const deletion: Fate = { ...untilRead, action: 'deletions' }
const edit: Fate = { ...untilRead, action: 'edits', newestOf: 'messageId' }
/** Written twice, it would exist twice. */
const added = (what: string): Fate => ({ ...untilRead, once: `added ${what}` })
/** Written late or twice, these would undo what was decided since. */
const decided = (once: string): Fate => ({ ...untilRead, once })
/** What of it is still undecided is laid over what the server holds by then: see `revision.ts`. */
const setting = (what: string): Fate => decided(`changed ${what}`)
const liveSetting = (what: string): Fate => ({ ...live, isTold: true, once: `changed ${what}` })

const aiSetting = liveSetting('an AI setting')
const companySetting = liveSetting('your company’s settings')
const privacySetting = setting('your privacy settings')
const profile = setting('your profile')

const FATES: Readonly<Record<ClientFrame['type'] | UnsentType, Fate>> = {
  // The connection
  hello: beforeLogin,
  ping: beforeLogin,
  'session-token-ack': live,
  'turn-request': live,
  'sessions-req': reread,
  'session-revoke': { ...live, once: 'signed out a device' },
  'session-revoke-others': { ...live, once: 'signed out your other devices' },

  // Oneself and one's friends
  'set-presence': live,
  'profile-request': read,
  'profile-update': profile,
  'set-bio': profile,
  'set-avatar-accent': { ...followed(), once: '' },
  'set-custom-status': setting('your status'),
  'set-scheduling-zone': setting('your time zone'),
  'set-read-receipts': privacySetting,
  'set-share-last-seen': privacySetting,
  'avatar-upload-request': live,
  'avatar-commit': { ...followed(), once: 'changed your picture' },
  'avatar-clear': setting('your picture'),
  'friend-request': untilRead,
  'friend-respond': untilRead,
  'friend-remove': decided('removed a friend or a request'),
  'block-user': setting('whom you block'),
  'unblock-user': setting('whom you block'),
  'report-user': followed('reports'),

  // Conversations
  'conversation-hide': { ...followed(), newestOf: 'convoId', once: '' },
  'conversation-mute': { ...followed(), once: '', givesWay: true },
  'message-full-req': live,
  'message-search-req': live,
  'dm-send': message,
  'dm-edit': edit,
  'dm-delete': deletion,
  'dm-react': untilRead,
  'dm-pin': untilRead,
  'dm-pins-req': read,
  'dm-history-req': read,
  'dm-read': readMark,
  'dm-typing': live,

  // Groups
  'group-create': added('a group'),
  'group-add-member': untilRead,
  'group-leave': decided('left a group'),
  'group-ai-set': aiSetting,
  'group-send': message,
  'group-edit': edit,
  'group-delete': deletion,
  'group-react': untilRead,
  'group-pin': untilRead,
  'group-pins-req': read,
  'group-history-req': read,
  'group-read': readMark,
  'group-typing': live,

  // Communities
  'community-create': added('a community'),
  'community-update': setting('a community’s settings'),
  'community-delete': deletion,
  'community-leave': decided('left a community'),
  'community-transfer-owner': untilRead,
  'community-icon-upload-request': live,
  'community-icon-commit': { ...followed(), once: 'changed a community’s icon' },
  'community-icon-clear': setting('a community’s icon'),
  'community-audit-req': read,
  'community-roster-req': read,
  'community-remove-member': { ...decided('removed a member'), isForReaders: true },
  'community-ban': { ...decided('banned a member'), isForReaders: true },
  'community-unban': decided('lifted a ban'),
  'community-bans-req': read,
  'community-invite-create': added('an invite link'),
  'community-invite-revoke': untilRead,
  'community-invite-accept': untilRead,
  'community-invite-list': read,
  'community-invite-peek': read,

  // … their roles and rights
  'community-role-create': added('a role'),
  'community-role-update': setting('a role'),
  'community-role-delete': { ...deletion, isForReaders: true },
  'community-roles-reorder': setting('the order of roles'),
  'community-member-roles': { ...decided('changed someone’s roles'), isForReaders: true },
  'community-overrides-req': read,
  'channel-set-override': setting('a channel’s permissions'),
  'channel-overrides-req': read,

  // … and their channels
  'channel-create': added('a channel'),
  'channel-update': setting('a channel'),
  'channel-delete': deletion,
  'channel-reorder': setting('the order of channels'),
  'channel-ai-set': aiSetting,
  'channel-send': message,
  'channel-edit': edit,
  'channel-delete-msg': deletion,
  'channel-react': untilRead,
  'channel-pin': untilRead,
  'channel-pins-req': read,
  'channel-history-req': read,
  'channel-read': readMark,
  'channel-typing': live,

  // Bots
  'community-bot-install': setting('a bot'),
  'community-bot-uninstall': { ...decided('removed a bot'), isForReaders: true },
  'bot-list-req': reread,
  'bot-peek-req': read,
  'bot-history-req': read,
  'bot-members-req': read,
  'bot-message-full-req': live,
  'command-invoke': live,
  'command-recents-req': reread,
  'commands-set': followed(),
  'command-reply': followed(),

  // Events
  'community-events-req': reread,
  'my-events-req': reread,
  'community-event-create': added('an event'),
  'community-event-update': setting('an event'),
  'community-event-delete': deletion,
  'community-event-rsvp': setting('your answer to an event'),
  'community-event-invite': decided('changed whom you invited'),
  'community-event-join': live,

  // Calls
  'call-invite': live,
  'call-cancel': followed(),
  'call-decline': followed(),
  'call-promote': followed(),
  'call-log': followed(),
  'callback-request': followed(),
  'callback-dismiss': followed(),
  'dm-call-join': live,
  'dm-call-leave': hangUp,
  'group-call-join': live,
  'group-call-leave': hangUp,
  'voice-join': live,
  'voice-leave': hangUp,

  // Files between friends
  'file-offer': { ...live, once: 'offered a file' },
  'file-accept': followed(),
  'file-decline': followed(),
  'file-cancel': followed(),
  'file-complete': followed(),
  'file-relay-request': live,
  'file-relay-done': followed(),
  'file-relay-fetch': live,
  'file-relay-ack': followed(),

  // Attachments
  'media-upload-request': live,
  'media-fetch': read,
  'media-rerequest': live,
  'media-history-req': read,
  'media-usage-req': read,
  'media-remove-server-copy': { ...followed('deletions'), offline: 'waits once' },
  'device-key-register': live,
  'media-key-wrap': live,
  'media-key-bad': live,
  'chan-epoch-commit': live,
  'chan-epoch-wrap': live,
  'chan-epoch-bad': live,
  'media-have': live,
  'media-reserve-request': live,
  'media-reserve-done': live,
  'media-reserve-bad': live,
  'media-direct-status-req': live,
  'media-direct-want': live,
  'media-direct-done': live,
  'report-evidence-copy': live,
  'report-evidence-upload-req': live,
  'report-evidence-uploaded': live,

  // Secret chats, which keep their own unsent messages
  'secret-device-claim': live,
  'secret-identity-publish': live,
  'secret-roster-publish': live,
  'secret-identity-reset': live,
  'secret-roster-req': live,
  'secret-status-req': live,
  'secret-provision': live,
  'secret-recovery-restore': live,
  'secret-recovery-req': live,
  'secret-hk-bundles-req': live,
  'secret-hk-retained-req': live,
  'secret-pair-redeem': live,
  'secret-dm-send': ofDevice,
  'secret-dm-edit': ofDevice,
  'secret-hk-backfill': ofDevice,
  'secret-backfill-page-req': ofDevice,
  'secret-key-seals-req': ofDevice,
  'secret-pair-ticket-req': ofDevice,
  'secret-ct-req': ofDevice,
  'secret-hk-bundle-put': ofDevice,
  'secret-key-seal-put': ofDevice,
  'secret-seal-request': ofDevice,

  // AI tools
  'ai-token-list-req': reread,
  'ai-token-create': live,
  'ai-token-update': aiSetting,
  'ai-token-revoke': untilRead,
  'ai-activity-req': reread,
  'ai-activity-delete': deletion,
  'ai-draft-send': { ...untilRead, newestOf: 'draftId', undoes: 'ai-draft-discard' },
  // Not told: "This will be sent" would sound as if the draft still went out.
  'ai-draft-discard': { ...followed(), newestOf: 'draftId', undoes: 'ai-draft-send' },
  'ai-permission-list-req': reread,
  'ai-permission-set': untilRead,
  'ai-permission-quiet': aiSetting,
  'ai-permission-presence': aiSetting,
  'ai-permission-ask': live,
  'ai-reach-req': reread,
  'set-ai-allow-all': aiSetting,
  'set-ai-see-presence': live,

  // Leave
  'leave-types-req': read,
  'leave-balance-req': read,
  'leave-setup-list-req': read,
  'leave-member-approved-req': read,
  'leave-request-list-req': read,
  'team-absences-req': read,
  'leave-payroll-req': live, // each answer is listed in the audit log
  'leave-request': followed('leaveRequests'),
  'leave-request-decide': followed('decisions'),
  'leave-request-cancel': followed(),
  'leave-request-reverse': followed(),
  'leave-type-set': companySetting,
  'leave-type-archive': companySetting,
  'leave-entitlement-set': companySetting,
  'leave-carry-policy-set': companySetting,
  'leave-payout-add': companySetting,
  'leave-payout-delete': companySetting,

  // Hours and holidays
  'member-schedule-list-req': read,
  'member-schedule-impact-req': live,
  'schedule-deviation-list-req': read,
  'schedule-corrections-req': read,
  'schedule-request-list-req': read,
  'working-rules-req': read,
  'holiday-calendars-req': read,
  'holiday-template-preview-req': live,
  'schedule-deviation-set': { ...followed('hoursRequests'), once: 'changed planned hours' },
  'schedule-change-request': followed('hoursRequests'),
  'schedule-change-decide': followed('decisions'),
  'schedule-request-cancel': followed(),
  'member-schedule-set': companySetting,
  'member-schedule-delete': companySetting,
  'community-schedule-policy-set': companySetting,
  'community-member-position-set': companySetting,
  'working-rules-set': companySetting,
  'working-rules-default-set': companySetting,
  'working-rules-delete': companySetting,
  'holiday-calendar-set': companySetting,
  'holiday-calendar-delete': companySetting,
  'holiday-day-override': companySetting,
  'holiday-rule-set': companySetting,
  'holiday-rule-delete': companySetting,

  // Being sick
  'sick-reports-req': read,
  'sick-member-reports-req': read,
  'sick-report': { ...followed('sickReports'), offline: 'waits once' }, // a second one would be refused
  'sick-recovered': followed('sickReports'),
  'sick-ack': followed(),
  'sick-step-set': { ...followed(), once: 'changed a follow-up step' },
  'sick-allowance-set': companySetting,
  'sick-allowance-default-set': companySetting,
  'sick-retention-set': companySetting,

  // Work places
  'work-locations-req': read,
  'work-offices-req': read,
  'work-patterns-req': read,
  'work-location-set': { ...followed(), once: 'changed where you work' },
  'work-pattern-set': { ...followed(), once: 'changed where you work' },
  'work-office-set': companySetting,
  'work-office-delete': companySetting,
  'work-limit-set': companySetting,
  'work-locations-policy-set': companySetting,
}

const typesWhere = (holds: (fate: Fate) => boolean): ReadonlySet<string> =>
  new Set(Object.entries(FATES).flatMap(([type, fate]) => (holds(fate) ? type : [])))

/** Dropped without a live connection, never queued. */
export const EPHEMERAL_TYPES = typesWhere(({ offline }) => offline === 'dropped')
/** Written on any open socket. */
export const PRE_AUTH_TYPES = typesWhere(({ from }) => from === 'opening')
/** Not written between the hello and "auth-ok" either. */
export const CLAIM_BOUND_TYPES = typesWhere(({ from }) => from === 'claim')
/** Queued at most once for each request. */
export const DEDUPE_ON_FLUSH_TYPES = typesWhere(({ offline }) => offline === 'waits once')

/** The stored queue may hold a type of a later version, which is kept like any action. */
export const fateOf = ({ type }: ClientFrame): Fate => (Object.hasOwn(FATES, type) ? FATES[type] : followed())
