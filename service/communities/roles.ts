// Roles, their order, and who holds them.
import { canAssignRole, canEditRole, memberAssignBlock } from '../../shared/communities/authority.ts'
import { DEFAULT_ROLE_COLOR } from '../../shared/communities/role-colors.ts'
import type { ServerFrame } from '../../shared/frames/index.ts'
import { MAX_ROLE_NAME_LEN } from '../../shared/limits.ts'
import { EVERYONE_PINNED_PERMS, PERM } from '../../shared/permissions.ts'
import { id, optional, text } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { sendTo } from '../core/peers.ts'
import { updateRow } from '../store/table.ts'
import { presentIn } from './access.ts'
import { type Action, type Actor, type Asked, mayGrant, nameOf, needing, roleFor } from './actors.ts'
import { audit, detailOf, personAsTarget } from './audit.ts'
import { changeCommunity } from './changes.ts'
import { changedMask, IN_COMMUNITY, ids, MASK_SEEN, mask, ON_MEMBER, whole, word } from './checks.ts'
import { storeOverride } from './overrides.ts'
import { channelsOf, keyIn, type Member, memberOf, members, membersOf, type Role, roles, rolesOf } from './records.ts'
import type { Refusal } from './refusals.ts'
import { announceMember, roleRecord } from './views.ts'

/** Every role but @everyone, lowest first. */
const ladderOf = (ctx: Context, communityId: string) => rolesOf(ctx, communityId).filter(({ managed }) => !managed)

function storeLadder(ctx: Context, ladder: Role[]) {
  for (const [index, role] of ladder.entries()) {
    // The comparison is with the stored row, not with the role passed in. A new role has no row
    // yet, so it is written even when its rank is already right, while rows that keep their rank
    // are left alone.
    if (roles(ctx).get(role.id)?.rank !== index + 1) roles(ctx).set(role.id, { ...role, rank: index + 1 })
  }
}

function tellMembers(ctx: Context, communityId: string, frame: ServerFrame) {
  for (const { userId } of presentIn(ctx, communityId)) sendTo(ctx, userId, frame)
}

const announceRole = (ctx: Context, role: Role) =>
  tellMembers(ctx, role.communityId, {
    type: 'community-role-upsert',
    communityId: role.communityId,
    role: roleRecord(role),
  })

/**
 * Replaces the whole list, so callers work out the full set first. The updated row is returned,
 * which lets `assign` announce the member as now stored.
 */
export const setRoleIds = (ctx: Context, { communityId, userId }: Member, roleIds: string[]): Member =>
  updateRow(members(ctx), keyIn(communityId, userId), { roleIds })

/** Why the actor may not assign, move or delete this role. */
function assignRefusal(actor: Actor, role: Role): Refusal | undefined {
  if (canAssignRole(role, actor.scope)) return undefined
  return role.managed ? 'managedRole' : 'roleRank'
}

/** Without a rank the role goes directly above @everyone. The roles from its rank on move up. */
export const createRole: Action<Asked<'community-role-create'>> = (ctx, actor, asked) => {
  const { permissions = 0, color = DEFAULT_ROLE_COLOR } = asked
  const communityId = actor.community.id
  const ladder = ladderOf(ctx, communityId)
  // Keeps the rank between 1 and one above the top. With three roles, a request for 9 gives 4, and
  // one for 0 gives 1.
  const rank = Math.min(Math.max(asked.rank ?? 1, 1), ladder.length + 1)
  const name = nameOf(asked.name, MAX_ROLE_NAME_LEN)
  if (!name) return 'badName'
  // The actor is measured against the place just below the new role, because the role that now
  // holds this rank moves up to make room.
  if (!actor.scope.outranks(rank - 1)) return 'roleRank'
  if (!mayGrant(actor, permissions)) return 'notGrantable'
  const role = { id: newId(ctx, 'ro'), communityId, name, color, rank, permissions, managed: false }
  // With A, B, C at 1, 2, 3 and a new role at rank 2, the ladder becomes A, new, B, C.
  // `storeLadder` then moves B to 3 and C to 4, and writes the new role in the same change.
  changeCommunity(ctx, communityId, () => storeLadder(ctx, ladder.toSpliced(rank - 1, 0, role)))
  announceRole(ctx, role)
  audit(ctx, actor, 'role.create', role)
}

export const updateRole: Action<Asked<'community-role-update'>> = (ctx, actor, asked) => {
  const before = roleFor(ctx, actor, asked.roleId)
  if (!before) return 'noRole'
  if (!canEditRole(before, actor.scope)) return 'roleRank'
  const name = nameOf(asked.name ?? before.name, MAX_ROLE_NAME_LEN)
  const color = asked.color ?? before.color
  // The mask that the sender saw goes in beside the stored and the wanted one. If no permissions
  // were asked for, the stored mask stands in as the wanted one.
  const wanted = changedMask(before.permissions, asked.permissions ?? before.permissions, asked.base?.permissions)
  const permissions = wanted | (before.managed ? EVERYONE_PINNED_PERMS : 0)
  if (!name) return 'badName'
  if (before.managed && (name !== before.name || color !== before.color)) return 'managedRole'
  // XOR leaves just the bits that change, in either direction. From 0110 to 0011 it gives 0101, so
  // the actor must be able to grant both the bit taken and the bit given. Bits that stay as they
  // were don't count against them.
  if (!mayGrant(actor, permissions ^ before.permissions)) return 'notGrantable'

  const role = { ...before, name, color, permissions }
  changeCommunity(ctx, role.communityId, () => roles(ctx).set(role.id, role))
  announceRole(ctx, role)
  const detail = detailOf(
    name !== before.name && `Renamed from ${before.name}`,
    color !== before.color && 'New colour',
    permissions !== before.permissions && 'Changed permissions',
  )
  // An update that changes nothing leaves no audit entry, though the role is still stored and
  // announced.
  if (detail) audit(ctx, actor, 'role.update', role, detail)
}

/**
 * Runs inside the `changeCommunity` call of `remove`. The row has to go first: `ladderOf` then no
 * longer finds the role, and the ranks above it close up. Deleting rank 2 of 3 turns rank 3 into
 * 2.
 */
function dropRole(ctx: Context, { communityId, id: roleId }: Role) {
  roles(ctx).delete(roleId)
  storeLadder(ctx, ladderOf(ctx, communityId))
  for (const member of membersOf(ctx, communityId)) {
    const kept = member.roleIds.filter((each) => each !== roleId)
    // Only members who held the role get a new row.
    if (kept.length < member.roleIds.length) setRoleIds(ctx, member, kept)
  }
  for (const channel of channelsOf(ctx, communityId)) {
    // Channels without an override for this role are skipped. The others get one that neither
    // allows nor denies anything.
    if (channel.overrides.some((each) => each.roleId === roleId))
      storeOverride(ctx, channel, { roleId, allow: 0, deny: 0 })
  }
  tellMembers(ctx, communityId, { type: 'community-role-removed', communityId, roleId })
}

const remove: Action<{ roleId: string }> = (ctx, actor, { roleId }) => {
  const role = roleFor(ctx, actor, roleId)
  if (!role) return 'noRole'
  const refusal = assignRefusal(actor, role)
  if (refusal) return refusal
  changeCommunity(ctx, role.communityId, () => dropRole(ctx, role))
  // Uses the role as read before the deletion, as its row is gone by now.
  audit(ctx, actor, 'role.delete', role)
}

const reorder: Action<Asked<'community-roles-reorder'>> = (ctx, actor, { orderedRoleIds }) => {
  // The ids come highest first and are turned round to match the ladder. Repeated ids count once,
  // and ids that find no role drop out.
  const ladder = [...new Set(orderedRoleIds)].flatMap((roleId) => roleFor(ctx, actor, roleId) ?? []).reverse()
  if (ladder.some(({ managed }) => managed)) return 'managedRole'
  // A list that lacks a newly created role comes out short and is refused. One that still names a
  // deleted role can pass, because that id has already dropped out.
  if (ladder.length !== ladderOf(ctx, actor.community.id).length) return 'staleOrder'
  // Only roles whose rank would change need the actor's authority, so roles above the actor may be
  // in the list if they stay put. The moved roles trade ranks among themselves, so none ends up
  // higher than the highest of them stood before.
  const moved = ladder.filter((role, index) => role.rank !== index + 1)
  if (!moved.every((role) => canAssignRole(role, actor.scope))) return 'roleRank'
  if (moved.length === 0) return
  changeCommunity(ctx, actor.community.id, () => storeLadder(ctx, ladder))
  audit(ctx, actor, 'role.reorder')
}

/** Rank alone decides who may hand a role out, whatever the role allows. */
const assign: Action<Asked<'community-member-roles'>> = (ctx, actor, { userId, add = [], remove = [] }) => {
  const { id: communityId, ownerId } = actor.community
  const member = memberOf(ctx, communityId, userId)
  const all = rolesOf(ctx, communityId)
  if (!member) return 'noMember'
  if (memberAssignBlock(member, { selfId: actor.userId, scope: actor.scope, ownerId, roles: all })) return 'memberRank'
  // All ids are checked before anything is stored: one refused role stops the whole request.
  for (const roleId of [...add, ...remove]) {
    const role = roleFor(ctx, actor, roleId)
    const refusal = role ? assignRefusal(actor, role) : 'noRole'
    if (refusal) return refusal
  }
  // Removal wins over adding. A member with a, given b and c while a and c are taken, ends up with
  // b alone.
  const roleIds = [...new Set([...member.roleIds, ...add])].filter((roleId) => !remove.includes(roleId))
  changeCommunity(ctx, communityId, () => announceMember(ctx, setRoleIds(ctx, member, roleIds)))
  // Notes come from comparing the lists before and after, so giving a role that the member already
  // holds is not recorded.
  const notes = all
    .filter((role) => roleIds.includes(role.id) !== member.roleIds.includes(role.id))
    .map((role) => `${roleIds.includes(role.id) ? 'Gave' : 'Took'} ${role.name}`)
  if (notes.length > 0) audit(ctx, actor, 'member.roles', personAsTarget(ctx, userId), detailOf(...notes))
}

/**
 * The name is not part of this, because creating a role demands one and updating does not.
 */
const ROLE = { ...IN_COMMUNITY, color: optional(word), permissions: optional(mask) }

export const communityRoles: Domain = {
  frames: [
    on('community-role-create', { ...ROLE, name: text, rank: optional(whole) }, needing(PERM.MANAGE_ROLES, createRole)),
    on(
      'community-role-update',
      { ...ROLE, roleId: id, name: optional(text), base: MASK_SEEN },
      needing(PERM.MANAGE_ROLES, updateRole),
    ),
    on('community-role-delete', { ...IN_COMMUNITY, roleId: id }, needing(PERM.MANAGE_ROLES, remove)),
    on('community-roles-reorder', { ...IN_COMMUNITY, orderedRoleIds: ids }, needing(PERM.MANAGE_ROLES, reorder)),
    on(
      'community-member-roles',
      { ...ON_MEMBER, add: optional(ids), remove: optional(ids) },
      needing(PERM.MANAGE_ROLES, assign),
    ),
  ],
}
