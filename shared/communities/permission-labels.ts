// What the permissions are called, and how the role editor groups them.
import { APART_PERMS, hasPerm, PERM } from '../permissions.ts'

/**
 * Sections are shown in this order, while the order of rows within a section comes from PERM_META.
 * The category type is derived from this list, so a row can't name a category that has no section.
 */
const PERM_CATEGORY_META = [
  { category: 'text', label: 'Text channels' },
  { category: 'voice', label: 'Voice channels' },
  { category: 'moderation', label: 'Moderation' },
  { category: 'general', label: 'Management' },
  { category: 'company', label: 'Company' },
] as const

type PermCategory = (typeof PERM_CATEGORY_META)[number]['category']

/**
 * The part that bot rows and role rows share. Bots need no category or tier, as their rows aren't
 * split into sections.
 */
export interface PermLabel {
  /**
   * One bit of the permission mask, not a combination.
   */
  bit: number
  label: string
  description: string
}

export interface PermMeta extends PermLabel {
  /**
   * Decides the section in permSectionsFor, and through `row` the tier as well.
   */
  category: PermCategory
  /** "company" rows are offered only in a company. */
  tier: 'base' | 'company'
}

/**
 * Built by permSectionsFor, which leaves out a section that has no rows, so `perms` holds at least
 * one.
 */
interface PermSection {
  category: PermCategory
  label: string
  perms: PermMeta[]
}

/**
 * The tier follows from the category, so a row can't sit in the company section and still be
 * offered elsewhere.
 */
const row = (bit: number, category: PermCategory, label: string, description: string): PermMeta => ({
  bit,
  label,
  description,
  category,
  tier: category === 'company' ? 'company' : 'base',
})

/** In the order of display. VIEW has no row, since @everyone always holds it; READ_MEMBERS is for bots. */
export const PERM_META: readonly PermMeta[] = [
  row(PERM.POST, 'text', 'Send messages', 'Post in text channels.'),
  row(PERM.ATTACH_FILES, 'text', 'Attach media', 'Post pictures and files in text channels.'),
  row(PERM.ADD_REACTIONS, 'text', 'Add reactions', 'React to messages.'),
  row(PERM.JOIN_CALL, 'voice', 'Join voice', 'Join an active voice channel.'),
  row(PERM.START_CALL, 'voice', 'Start voice', 'Be the first into a voice channel.'),
  row(
    PERM.REMOTE_CONTROL,
    'voice',
    'Request remote control',
    'Ask someone sharing their screen to let you control it. They still say yes or no.',
  ),
  row(PERM.MANAGE_MESSAGES, 'moderation', 'Manage messages', "Delete anyone's messages."),
  row(PERM.KICK, 'moderation', 'Kick members', 'Remove members (below your rank), for now or for a set time.'),
  row(
    PERM.BAN,
    'moderation',
    'Ban members',
    'Keep someone out until a ban is lifted, including people who already left.',
  ),
  row(
    PERM.VIEW_AUDIT_LOG,
    'moderation',
    'View audit log',
    'See who changed this community, and when. Read-only — it grants nothing else.',
  ),
  row(PERM.INVITE, 'general', 'Add members', 'Add your friends to the community.'),
  row(PERM.MANAGE_EVENTS, 'general', 'Manage events', 'Schedule, edit, and cancel events on the calendar.'),
  row(PERM.MANAGE_CHANNELS, 'general', 'Manage channels', 'Create, rename, and delete channels.'),
  row(PERM.MANAGE_ROLES, 'general', 'Manage roles', 'Create roles and assign them (below your rank).'),
  row(PERM.MANAGE_COMMUNITY, 'general', 'Manage community', 'Edit community-wide settings.'),
  row(
    PERM.MANAGE_OWN_SCHEDULE,
    'company',
    'Change own working hours',
    'Move your own hours to other days without needing approval.',
  ),
  row(
    PERM.APPROVE_SCHEDULE,
    'company',
    'Approve schedule changes',
    "Accept or decline members' requests to move their working hours.",
  ),
  row(PERM.APPROVE_LEAVE, 'company', 'Approve leave', 'Decide leave requests from members below your rank.'),
  row(PERM.MANAGE_SCHEDULE, 'company', 'Set working schedules', "Set members' contracted hours and working week."),
  row(PERM.MANAGE_LEAVE, 'company', 'Manage leave', "Define leave types and set members' entitlements."),
  row(PERM.MANAGE_ORG, 'company', 'Manage org', "Set members' job titles, departments, and who reports to whom."),
  row(PERM.ADMINISTRATOR, 'general', 'Administrator', 'Grants every permission. Assign with care.'),
]

/**
 * Worded for a bot, so the same bit can read differently here and in PERM_META. VIEW and
 * READ_MEMBERS are named in this list only.
 */
export const BOT_PERM_META: readonly PermLabel[] = [
  { bit: PERM.VIEW, label: 'Read messages', description: 'See channels and read what is posted.' },
  { bit: PERM.POST, label: 'Send messages', description: 'Post its own messages.' },
  { bit: PERM.ADD_REACTIONS, label: 'Add reactions', description: 'React to messages.' },
  {
    bit: PERM.READ_MEMBERS,
    label: 'Read the member list',
    description: 'See who is in the community — names and ids, including people who never post.',
  },
]

/**
 * These rows are kept out of the sections and come from apartPermsFor instead. ADMINISTRATOR is
 * one of them: it has the category 'general' but doesn't appear in that section.
 */
const isApart = ({ bit }: PermMeta) => hasPerm(APART_PERMS, bit)

/**
 * A company gets the whole list, any other community only the base rows. The filter makes a new
 * array, so the shared PERM_META stays as it is.
 */
export const permMetaFor = (isCompany: boolean): PermMeta[] =>
  PERM_META.filter(({ tier }) => isCompany || tier === 'base')

/**
 * Together with permSectionsFor this covers each row of permMetaFor exactly once. An editor that
 * shows only the sections would miss these.
 */
export const apartPermsFor = (isCompany: boolean): PermMeta[] => permMetaFor(isCompany).filter(isApart)

export function permSectionsFor(isCompany: boolean): PermSection[] {
  // Tier and apartness are settled before the grouping, so the emptiness check below sees only
  // rows that will be shown.
  const rows = permMetaFor(isCompany).filter((meta) => !isApart(meta))
  // Starts from the categories rather than the rows, which keeps the section order fixed. Outside
  // a company no row has the category 'company', so that section ends up empty and is dropped.
  return PERM_CATEGORY_META.map((section) => ({
    ...section,
    perms: rows.filter(({ category }) => category === section.category),
  })).filter(({ perms }) => perms.length > 0)
}

/** The name of a single bit; any other mask in decimal. */
export const permKeyFor = (mask: number): string =>
  Object.entries(PERM).find(([, bit]) => bit === mask)?.[0] ?? String(mask)
