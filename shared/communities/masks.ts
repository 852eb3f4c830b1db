// How roles and overrides combine. The service resolves rights with these rules; the page uses them only to show what
// a change would mean before it is sent.
import type { ChannelOverride, ChannelRecord, InstalledBotRecord, RoleRecord } from '../frames/index.ts'
import { ALL_PERMS, APART_PERMS, hasPerm, PERM } from '../permissions.ts'

export interface Standing {
  isOwner: boolean
  /** All of the community's roles. */
  roles: readonly Pick<RoleRecord, 'id' | 'rank' | 'permissions' | 'managed'>[]
  assignedRoleIds: readonly string[]
}

const heldRoles = ({ roles, assignedRoleIds }: Standing) =>
  roles.filter(({ id, managed }) => managed || assignedRoleIds.includes(id))

export const grantableMask = (mask: number | undefined, isOwner = false): number =>
  isOwner || hasPerm(mask, PERM.ADMINISTRATOR) ? ALL_PERMS : (mask ?? 0)

export function computePerms(member: Standing): number {
  const held = heldRoles(member).reduce((mask, role) => mask | role.permissions, 0)
  return grantableMask(held, member.isOwner) & ALL_PERMS
}

/** Overrides apply lowest role first, so the higher role wins; within one override `allow` wins. */
export function channelPermsOf(member: Standing): (overrides?: readonly ChannelOverride[]) => number {
  const base = computePerms(member)
  const held = heldRoles(member).sort((a, b) => a.rank - b.rank || (a.id < b.id ? -1 : 1))
  return (overrides = []) => {
    if (base === ALL_PERMS || overrides.length === 0) return base
    const applying = held.flatMap(({ id }) => overrides.findLast(({ roleId }) => roleId === id) ?? [])
    return applying.reduce((mask, { allow, deny }) => (mask & ~deny) | allow, base) & ALL_PERMS
  }
}

export const computeChannelPerms = ({
  overrides,
  ...member
}: Standing & { overrides?: readonly ChannelOverride[] }): number => channelPermsOf(member)(overrides)

export const computeMaxRank = (member: Standing): number =>
  member.isOwner ? Infinity : Math.max(0, ...heldRoles(member).map((role) => role.rank))

/** The bits that the member would lose if the role took the mask `draft`. */
export function bitsLostByRoleEdit({ roleId, draft, ...member }: Standing & { roleId: string; draft: number }): number {
  const roles = member.roles.map((role) => (role.id === roleId ? { ...role, permissions: draft } : role))
  return computePerms(member) & ~computePerms({ ...member, roles })
}

export interface RoleEdit {
  draft: number
  /** What the role inherits from @everyone; 0 for @everyone itself. */
  everyone: number
  grantable: number
  editable: boolean
}

interface RolePermRowState {
  granted: boolean
  effective: boolean
  via: 'administrator' | 'everyone' | null
  locked: boolean
  lockReason: 'read-only' | 'not-grantable' | 'implied' | null
}

export function rolePermRowState(bit: number, edit: RoleEdit): RolePermRowState {
  const granted = hasPerm(edit.draft, bit)
  const via = heldVia(bit, edit)
  const lockReason = lockReasonOf(bit, edit)
  return { granted, effective: granted || via !== null, via, locked: lockReason !== null, lockReason }
}

function heldVia(bit: number, { draft, everyone }: RoleEdit): RolePermRowState['via'] {
  if (!hasPerm(APART_PERMS, bit) && hasPerm(draft, PERM.ADMINISTRATOR)) return 'administrator'
  return hasPerm(everyone, bit) ? 'everyone' : null
}

function lockReasonOf(bit: number, edit: RoleEdit): RolePermRowState['lockReason'] {
  if (!edit.editable) return 'read-only'
  if (!hasPerm(edit.grantable, bit)) return 'not-grantable'
  return heldVia(bit, edit) === 'administrator' ? 'implied' : null
}

export function botActsInChannel(
  bot: Pick<InstalledBotRecord, 'permissions' | 'scoped' | 'channelIds'>,
  channel: Pick<ChannelRecord, 'id' | 'kind' | 'private'>,
  bit: number = PERM.VIEW,
): boolean {
  if (channel.kind !== 'text' || !hasPerm(bot.permissions, bit)) return false
  return (!bot.scoped && !channel.private) || (bot.channelIds?.includes(channel.id) ?? false)
}
