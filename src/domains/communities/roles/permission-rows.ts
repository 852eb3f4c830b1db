/*
 * Puts permission masks into words and finds permissions by what people type. Labels come from the
 * rows that the caller passes in, so the same mask can be described with a channel's rows or a
 * role's. The filter reads a row's label and description together with the synonyms listed for its
 * key.
 */
import { type PermLabel, permKeyFor } from '../../../../shared/communities/permission-labels.ts'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { hasPerm, PERM } from '../../../../shared/permissions.ts'
import type { ByKey } from '../../../ground/state/records.ts'

/**
 * Shared by several keys, so one of these words finds all of their rows. "calendar" is in both
 * lists, and so finds schedules and leave alike.
 */
const HOURS_WORDS = ['hours', 'calendar', 'rota']
const LEAVE_WORDS = ['holiday', 'time off', 'vacation', 'calendar']

/** What people type when they look for a permission, by its key in `PERM`. */
export const ROLE_KEYWORD_SYNONYMS: ByKey<readonly string[]> = {
  ADMINISTRATOR: ['admin', 'everything', 'full access', 'owner'],
  KICK: ['remove someone', 'boot', 'eject', 'timeout', 'kick for a while'],
  BAN: ['ban', 'block from community', 'keep out', 'unban'],
  MANAGE_MESSAGES: ['moderate', 'purge', 'clean up'],
  MANAGE_ROLES: ['permissions', 'grant', 'rank'],
  MANAGE_COMMUNITY: ['rename', 'settings', 'icon'],
  INVITE: ['add people', 'invite link'],
  ATTACH_FILES: ['upload', 'files', 'pictures'],
  REMOTE_CONTROL: ['screen share', 'take control', 'mouse', 'keyboard'],
  MANAGE_EVENTS: ['calendar', 'schedule an event'],
  MANAGE_SCHEDULE: HOURS_WORDS,
  APPROVE_SCHEDULE: HOURS_WORDS,
  MANAGE_OWN_SCHEDULE: HOURS_WORDS,
  MANAGE_LEAVE: LEAVE_WORDS,
  APPROVE_LEAVE: LEAVE_WORDS,
}

/** The anchor of a permission's row for the settings search. */
export const roleSettingId = (bit: number): string => `community.rolePerm.${permKeyFor(bit)}`

/**
 * A permission without synonyms is found by its label and description alone. The text is
 * lowercased here and the filter in `matchesFilter`; both are needed for case not to matter.
 */
const permHaystack = ({ bit, label, description }: PermLabel) =>
  [label, description, ...(ROLE_KEYWORD_SYNONYMS[permKeyFor(bit)] ?? [])].join(' ').toLowerCase()

/**
 * Every word has to occur, in any order, and part of a word is enough.
 */
export function matchesFilter(row: PermLabel, filter: string): boolean {
  const haystack = permHaystack(row)
  // Spaces at the ends leave empty words: " Manage  ROLE " becomes "", "manage", "role", "". Every
  // text includes the empty word, so these do no harm and a blank filter matches every row.
  const words = filter.toLowerCase().split(/\s+/)
  return words.every((word) => haystack.includes(word))
}

/**
 * The labels follow the order of the rows, and a bit that has no row is passed over in silence.
 */
export const labelsIn = (mask: number, rows: readonly PermLabel[]): string[] =>
  rows.filter(({ bit }) => hasPerm(mask, bit)).map(({ label }) => label)

const SUMMARY_LABELS = 2

export function roleSummary(role: RoleRecord, everyoneMask: number, rows: readonly PermLabel[]): string {
  if (role.managed) return 'Every member'
  if (hasPerm(role.permissions, PERM.ADMINISTRATOR)) return 'Every permission (Administrator)'
  const added = labelsIn(role.permissions & ~everyoneMask, rows)
  if (added.length === 0) return 'Nothing beyond @everyone'
  // Five added permissions show two labels and "+3". With one or two, `rest` isn't above zero and
  // nothing follows the labels.
  const rest = added.length - SUMMARY_LABELS
  return `Adds ${added.slice(0, SUMMARY_LABELS).join(', ')}${rest > 0 ? ` +${rest}` : ''}`
}
