// Who may grant what to whom. Outranking is always strict, and nobody outranks the owner.
import type { RoleRecord, RosterMember } from '../frames/index.ts'
import { ALL_PERMS, type CommunityPerms, hasPerm, PERM } from '../permissions.ts'
import { computeMaxRank, grantableMask, type Standing } from './masks.ts'

type Member = { userId: RosterMember['userId']; roleIds: readonly string[] }
type Ranked = Pick<RoleRecord, 'rank' | 'managed'>

interface Ladder {
  ownerId: string
  roles: Standing['roles']
}

/** What one member may hand out and act on in one community. */
export interface GrantScope {
  isOwner: boolean
  myPerms: number
  grantable: number
  canGrantAll: boolean
  myMaxRank: number
  outranks(rank: number): boolean
  outranksMember(member: Member): boolean
}

const rankOf = ({ ownerId, roles }: Ladder, { userId, roleIds }: Member) =>
  computeMaxRank({ isOwner: userId === ownerId, roles, assignedRoleIds: roleIds })

export function grantScopeOf(community: Ladder, actor: Member, perms?: Omit<CommunityPerms, 'channels'>): GrantScope {
  const isOwner = actor.userId === community.ownerId
  const grantable = grantableMask(perms?.authority ?? perms?.community, isOwner)
  const myMaxRank = rankOf(community, actor)
  return {
    isOwner,
    myPerms: perms?.community ?? 0,
    grantable,
    canGrantAll: grantable === ALL_PERMS,
    myMaxRank,
    outranks: (rank) => myMaxRank > rank,
    outranksMember: (member) => myMaxRank > rankOf(community, member),
  }
}

/** Follows the name of a role that holds ADMINISTRATOR. */
export const APEX_GRANT_WARNING = 'grants every permission, including ones added in future'

export const isApexRole = (role: Pick<RoleRecord, 'permissions'>): boolean =>
  hasPerm(role.permissions, PERM.ADMINISTRATOR)

/** Whether its permissions may be changed. That includes @everyone, for whoever holds any role above it. */
export const canEditRole = (role: Ranked, scope: GrantScope): boolean => scope.outranks(role.rank)

/** The same rule decides whether a role may be renamed, recoloured, moved or deleted. */
export const canAssignRole = (role: Ranked, scope: GrantScope): boolean => !role.managed && canEditRole(role, scope)

export const assignableRoles = <Role extends Ranked>(roles: readonly Role[], scope: GrantScope): Role[] =>
  roles.filter((role) => canAssignRole(role, scope))

export type AssignBlock = 'self' | 'outranks' | 'same-rank'

/** Why this member's roles may not be changed by the actor `selfId`; null when they may. */
export function memberAssignBlock(
  member: Member,
  { selfId, scope, ...ladder }: Ladder & { selfId: string; scope: GrantScope },
): AssignBlock | null {
  if (member.userId === selfId) return selfId === ladder.ownerId ? null : 'self'
  if (member.userId === ladder.ownerId) return 'outranks'
  if (scope.outranksMember(member)) return null
  return rankOf(ladder, member) === scope.myMaxRank ? 'same-rank' : 'outranks'
}
