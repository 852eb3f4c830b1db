/*
 * Lists the search entries of the roles tab: some written out, then one for each permission in
 * `PERM_META`. A permission's keywords are taken from its label and description and joined with
 * synonyms from the communities domain, so rewording a description also changes what the search
 * finds.
 */
import {
  PERM_META,
  type PermMeta,
  permKeyFor,
  permSectionsFor,
} from '../../../../../shared/communities/permission-labels.ts'
import { COMPANY_ONLY_PERMS, hasPerm } from '../../../../../shared/permissions.ts'
import { ROLE_KEYWORD_SYNONYMS, roleSettingId } from '../../../../domains/communities/index.ts'
import { type CommunityEntry, entryOn } from './entry.ts'

/**
 * Words too common to tell one permission from another. Words of one or two letters need no place
 * here, because the length check below drops them.
 */
const KEYWORD_STOPWORDS = new Set(
  `and the this that with your them their who what any own from for are has have into out not need needing without
  other others anyone someone every first here they you can`.split(/\s+/),
)

/**
 * Splits at everything except ASCII letters and digits: "Don't kick" gives "don", "t" and "kick",
 * and the "t" is then dropped as too short.
 */
const keywordsFromProse = (prose: string) =>
  prose
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter((word) => word.length >= 3 && !KEYWORD_STOPWORDS.has(word))

/**
 * Looks up the section heading for a permission's bit. If two sections held the same bit, the
 * later one would win.
 */
const SECTION_OF_BIT = new Map(
  permSectionsFor(true).flatMap(({ label, perms }) => perms.map(({ bit }) => [bit, label])),
)

/**
 * The id comes from `roleSettingId`, so these entries are built directly rather than with
 * `entryOn`. A bit that no section lists falls under "Everything", and the `Set` removes words
 * that occur in both the prose and the synonyms.
 */
function permissionEntry({ bit, label, description }: PermMeta): CommunityEntry {
  const synonyms = ROLE_KEYWORD_SYNONYMS[permKeyFor(bit)] ?? []
  return {
    id: roleSettingId(bit),
    tab: 'roles',
    label,
    section: SECTION_OF_BIT.get(bit) ?? 'Everything',
    companyOnly: hasPerm(COMPANY_ONLY_PERMS, bit),
    keywords: [...new Set([...keywordsFromProse(`${label} ${description}`), ...synonyms])],
  }
}

const roles = entryOn('roles')

/**
 * The written-out entries stand before the permissions, so they also come first among hits of
 * equal score.
 */
export const ROLE_ENTRIES = [
  roles('roleList', 'This community’s roles', [
    'role',
    'roles',
    'new role',
    'create role',
    'delete role',
    'reorder',
    'rank',
    'hierarchy',
    'authority',
    'everyone',
    'moderator',
    'admin',
  ]),
  roles(
    'roleIdentity',
    'Name and colour',
    ['role name', 'rename role', 'colour', 'color', 'swatch', 'tint', 'name colour'],
    { section: 'Role' },
  ),
  roles(
    'rolePosition',
    'Position',
    ['rank', 'order', 'move up', 'move down', 'hierarchy', 'position', 'higher', 'lower', 'outrank'],
    { section: 'Role' },
  ),
  roles(
    'roleMembers',
    'Members',
    ['who has', 'holders', 'assign', 'give role', 'members', 'take role', 'remove role', 'manage members'],
    { section: 'Role' },
  ),
  roles(
    'roleChannels',
    'Channel access',
    [
      'private',
      'private channel',
      'override',
      'overrides',
      'hide channel',
      'channel permissions',
      'channel access',
      'deny',
      'allow',
    ],
    { section: 'Channel access' },
  ),
  ...PERM_META.map(permissionEntry),
]
