// The actions that a community's audit log records, and who may read them.
import { hasPerm, PERM } from '../permissions.ts'

/**
 * A closed set: an entry of `ACTIONS` with any other kind doesn't compile.
 */
export type AuditTargetKind = 'role' | 'member' | 'channel' | 'community' | 'invite' | 'bot'

/** Any one of an audience's bits admits a reader. */
const AUDIENCE_PERMS = {
  leave: PERM.APPROVE_LEAVE | PERM.MANAGE_LEAVE,
  leaveBalance: PERM.MANAGE_LEAVE,
  schedule: PERM.APPROVE_SCHEDULE | PERM.MANAGE_SCHEDULE,
  contract: PERM.MANAGE_SCHEDULE,
}

/**
 * What is known of an action without looking at a single log entry: how to word it, what sort of
 * thing it was done to, and who may see it.
 */
interface AuditActionMeta {
  /** Follows the actor's name. */
  label: string
  /**
   * Not always the prefix of the action's name: 'community.transfer' is about a member, and
   * 'leave.type' about the community.
   */
  targetKind: AuditTargetKind
  /** Absent when the action is for every reader of the log. */
  audience?: keyof typeof AUDIENCE_PERMS
}

/**
 * `satisfies` checks each entry but keeps the exact keys, from which `AuditAction` is derived; an
 * annotation as a `Record<string, …>` would turn that type into plain `string`. The order matters
 * too, since `AUDIT_ACTIONS` takes it over. An entry without an `audience` is open to everyone who
 * may read the log, so an action that tells of someone's leave, absence or contract needs one.
 */
const ACTIONS = {
  'role.create': { label: 'created a role', targetKind: 'role' },
  'role.update': { label: 'edited a role', targetKind: 'role' },
  'role.delete': { label: 'deleted a role', targetKind: 'role' },
  'role.reorder': { label: 'reordered the roles', targetKind: 'community' },
  'member.roles': { label: 'changed a member’s roles', targetKind: 'member' },
  'member.kick': { label: 'removed a member', targetKind: 'member' },
  'member.ban': { label: 'banned a member', targetKind: 'member' },
  'member.unban': { label: 'let a member back in', targetKind: 'member' },
  'member.join': { label: 'joined the community', targetKind: 'member' },
  'member.leave': { label: 'left the community', targetKind: 'member' },
  'channel.create': { label: 'created a channel', targetKind: 'channel' },
  'channel.update': { label: 'edited a channel', targetKind: 'channel' },
  'channel.delete': { label: 'deleted a channel', targetKind: 'channel' },
  'channel.override': { label: 'changed a channel’s permissions', targetKind: 'channel' },
  'community.update': { label: 'changed the community settings', targetKind: 'community' },
  'community.icon': { label: 'changed the community icon', targetKind: 'community' },
  'community.transfer': { label: 'transferred ownership', targetKind: 'member' },
  'invite.create': { label: 'created an invite link', targetKind: 'invite' },
  'invite.revoke': { label: 'revoked an invite link', targetKind: 'invite' },
  'bot.install': { label: 'installed a bot', targetKind: 'bot' },
  'bot.update': { label: 'changed a bot’s access', targetKind: 'bot' },
  'bot.uninstall': { label: 'removed a bot', targetKind: 'bot' },
  'leave.decide': { label: 'decided a leave request', targetKind: 'member', audience: 'leave' },
  'schedule.decide': { label: 'decided a schedule change request', targetKind: 'member', audience: 'schedule' },
  'community.policy': { label: 'changed which features are on or how long messages are kept', targetKind: 'community' },
  'leave.reverse': { label: 'undid approved leave', targetKind: 'member', audience: 'leave' },
  'leave.cancel': { label: 'cancelled approved leave', targetKind: 'member', audience: 'leave' },
  'leave.entitlement': { label: 'set a member’s leave entitlement', targetKind: 'member', audience: 'leaveBalance' },
  'leave.reprice': {
    label: 're-priced approved leave after a contract or holiday change',
    targetKind: 'member',
    audience: 'leaveBalance',
  },
  'leave.payout': { label: 'recorded or removed a leave payout', targetKind: 'member', audience: 'leaveBalance' },
  'sick.report': { label: 'recorded a member’s absence', targetKind: 'member', audience: 'leaveBalance' },
  'sick.allowance': { label: 'set a member’s sick allowance', targetKind: 'member', audience: 'leaveBalance' },
  'leave.type': { label: 'changed the leave types', targetKind: 'community' },
  'leave.export': {
    label: 'exported the leave figures for payroll',
    targetKind: 'community',
    audience: 'leaveBalance',
  },
  'holiday.calendar': { label: 'changed the public holidays', targetKind: 'community' },
  'time.policy': { label: 'changed the working-time settings', targetKind: 'community' },
  'schedule.set': { label: 'set a member’s working contract', targetKind: 'member', audience: 'contract' },
  'schedule.delete': { label: 'removed a member’s working contract', targetKind: 'member', audience: 'contract' },
  'schedule.rules': { label: 'changed the working rules', targetKind: 'community' },
  'work.office': { label: 'changed the office places', targetKind: 'community' },
} satisfies Record<string, AuditActionMeta>

/**
 * Grows with the table: a new entry is all it takes to add an action.
 */
export type AuditAction = keyof typeof ACTIONS

/**
 * The same object under a wider type. In `ACTIONS` itself the entries without an audience have no
 * such property, so `audience` couldn't be read there for an action that isn't known in advance.
 */
export const AUDIT_ACTION_META: Record<AuditAction, AuditActionMeta> = ACTIONS

/**
 * Looks at the table's own keys only. With `in`, inherited names such as 'toString' would pass as
 * actions, and the lookups that rely on this guard would return something that is no entry.
 */
const isAuditAction = (action: string): action is AuditAction => Object.hasOwn(ACTIONS, action)

/** In the order of the audit pane's filter. */
export const AUDIT_ACTIONS: readonly AuditAction[] = Object.keys(ACTIONS).filter(isAuditAction)

/**
 * For text from outside the type system: 'role.create' comes back typed, anything not in the table
 * as null.
 */
export const parseAuditAction = (action: string): AuditAction | null => (isAuditAction(action) ? action : null)

/**
 * Takes any string, so that an entry with an unknown action still gets a line in the log. The
 * fallback follows the actor's name just as the labels do.
 */
export const auditActionLabel = (action: string): string =>
  isAuditAction(action) ? ACTIONS[action].label : 'took an action this version doesn’t recognise'

/** `mask`: the reader's community mask. */
export function mayReadAuditAction(mask: number, action: AuditAction): boolean {
  // Undefined for most actions, and then the right to read the log is enough.
  const { audience } = AUDIT_ACTION_META[action]
  // Both conditions must hold: an audience narrows the log's readers and never adds to them. One
  // shared bit is enough for the second. With the log permission, APPROVE_LEAVE alone opens
  // 'leave.decide', but not 'leave.entitlement', whose audience is MANAGE_LEAVE only. That second
  // test reads the mask's bits directly, without `hasPerm`, so the mask must already hold every
  // bit the reader is meant to have.
  return hasPerm(mask, PERM.VIEW_AUDIT_LOG) && (!audience || (mask & AUDIENCE_PERMS[audience]) !== 0)
}
