import { apartPermsFor, type PermMeta, permSectionsFor } from '../../../../shared/communities/permission-labels.ts'
import { DEFAULT_ROLE_COLOR } from '../../../../shared/communities/role-colors.ts'
import type { RolePatch, RoleRecord } from '../../../../shared/frames/index.ts'
import { COMPANY_ONLY_PERMS, hasPerm, mixedMask, PERM } from '../../../../shared/permissions.ts'
import { changedFields } from '../requests.ts'

export type RoleDraft = Required<RolePatch>

/** Powers that can be used on the holders of a lower role. */
export const RANK_SENSITIVE_PERMS = PERM.ADMINISTRATOR | PERM.KICK | PERM.BAN | PERM.MANAGE_ROLES
export const COMPANY_RANK_SENSITIVE_PERMS = COMPANY_ONLY_PERMS & ~PERM.MANAGE_OWN_SCHEDULE

/** Giving one of these to @everyone draws a warning, and a new role never copies them from @everyone. */
export const EVERYONE_WARN_PERMS =
  RANK_SENSITIVE_PERMS |
  COMPANY_RANK_SENSITIVE_PERMS |
  PERM.MANAGE_MESSAGES |
  PERM.MANAGE_CHANNELS |
  PERM.MANAGE_COMMUNITY |
  PERM.MANAGE_EVENTS |
  PERM.VIEW_AUDIT_LOG

const NEW_DRAFT: RoleDraft = { name: '', color: DEFAULT_ROLE_COLOR, permissions: PERM.VIEW }

export const draftFromRole = ({ name, color, permissions }: RoleRecord): RoleDraft => ({ name, color, permissions })

export const newRoleDraft = (everyoneMask: number, grantable: number): RoleDraft => ({
  ...NEW_DRAFT,
  permissions: NEW_DRAFT.permissions | (everyoneMask & grantable & ~EVERYONE_WARN_PERMS),
})

export const rebaseRoleDraft = (draft: RoleDraft, from: RoleDraft, live: RoleDraft): RoleDraft => ({
  ...live,
  ...changedFields(from, draft),
  permissions: mixedMask(draft.permissions ^ from.permissions, draft.permissions, live.permissions),
})

/** What a save sends. Only what changed, so that a rename can't bring back a permission that was taken meanwhile. */
export const rolePatch = (draft: RoleDraft, held: RoleDraft, pinned: number): RolePatch =>
  changedFields(
    { ...held, permissions: held.permissions | pinned },
    { ...draft, name: draft.name.trim(), permissions: draft.permissions | pinned },
  )

/** The parts of the form that the patch changes, as the save bar lists them. */
export function changeLabels(patch: RolePatch, held: RoleDraft, isCompany: boolean): string[] {
  const flipped = (patch.permissions ?? held.permissions) ^ held.permissions
  const isFlipped = ({ bit }: PermMeta) => hasPerm(flipped, bit)
  const sections = [...permSectionsFor(isCompany), { label: 'Everything', perms: apartPermsFor(isCompany) }]
  return [
    ...('name' in patch ? ['Name'] : []),
    ...('color' in patch ? ['Colour'] : []),
    ...sections.filter(({ perms }) => perms.some(isFlipped)).map(({ label }) => label),
  ]
}
