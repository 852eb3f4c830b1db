// What a member or a bot may do in a community. It is resolved anew for every frame, with the rules that the page uses.
import { policyDeniedBits } from '../../shared/communities/features.ts'
import { botActsInChannel, channelPermsOf, computePerms } from '../../shared/communities/masks.ts'
import { hasPerm, PERM } from '../../shared/permissions.ts'
import type { Context } from '../core/context.ts'
import { connectedIds } from '../core/peers.ts'
import {
  type Channel,
  type Community,
  channelsOf,
  communities,
  everyoneRoleId,
  type Install,
  installs,
  installsIn,
  installsOf,
  keyIn,
  type Member,
  memberOf,
  membershipsOf,
  membersOf,
  rolesOf,
} from './records.ts'

/** Those who hold the same roles share one, when they are looked up together. */
export interface Rights {
  community: Community
  isBot: boolean
  roleIds: readonly string[]
  /** The community's mask before the feature switches take bits from it. So is a channel's `authorityIn`. */
  authority: number
  mask: number
  authorityIn(channel: Channel): number
  maskIn(channel: Channel): number
}

export interface Access extends Rights {
  /** A person's id or a bot's. */
  userId: string
  rights: Rights
}

export const isPrivate = ({ communityId, overrides }: Channel): boolean =>
  overrides.some(
    ({ roleId, allow, deny }) => roleId === everyoneRoleId(communityId) && hasPerm(deny & ~allow, PERM.VIEW),
  )

type Granted = Pick<Rights, 'isBot' | 'roleIds' | 'authority' | 'authorityIn'>

function grantedToMember(ctx: Context, community: Community, { userId, roleIds }: Member): Granted {
  const standing = {
    isOwner: userId === community.ownerId,
    roles: rolesOf(ctx, community.id),
    assignedRoleIds: roleIds,
  }
  const permsUnder = channelPermsOf(standing)
  const authorityIn = ({ overrides }: Channel) => permsUnder(overrides)
  return { isBot: false, roleIds, authority: computePerms(standing), authorityIn }
}

function grantedToBot(install: Install): Granted {
  const { permissions } = install
  const authorityIn = (channel: Channel) =>
    botActsInChannel(install, { ...channel, private: isPrivate(channel) }, permissions) ? permissions : 0
  return { isBot: true, roleIds: [], authority: permissions, authorityIn }
}

function rightsFrom(community: Community, granted: Granted): Rights {
  const kept = ~policyDeniedBits(community.disabledFeatures)
  const maskIn = (channel: Channel) => granted.authorityIn(channel) & kept
  return { ...granted, community, mask: granted.authority & kept, maskIn }
}

/** `known`: the rights that were worked out so far, by the roles that give them. */
function rightsOf(ctx: Context, community: Community, userId: string, known: Map<string, Rights>): Rights | undefined {
  const member = memberOf(ctx, community.id, userId)
  const key = member && userId !== community.ownerId ? member.roleIds.join() : userId
  const held = known.get(key)
  if (held) return held
  const install = installs(ctx).get(keyIn(community.id, userId))
  const granted = member ? grantedToMember(ctx, community, member) : install && grantedToBot(install)
  const rights = granted && rightsFrom(community, granted)
  if (rights) known.set(key, rights)
  return rights
}

/** Undefined for an outsider. Both ids may come from a client. */
export function accessOf(
  ctx: Context,
  communityId: string,
  userId: string,
  known = new Map<string, Rights>(),
): Access | undefined {
  const community = communities(ctx).get(communityId)
  const rights = community && rightsOf(ctx, community, userId, known)
  return rights && { ...rights, userId, rights }
}

/** Thousands of members hold few different sets of roles, so each set is worked out once. */
function accessesIn(ctx: Context, communityId: string, userIds: string[]): Access[] {
  const known = new Map<string, Rights>()
  return userIds.flatMap((userId) => accessOf(ctx, communityId, userId, known) ?? [])
}

/** One for each community of this person or bot. */
export const accessesOf = (ctx: Context, userId: string): Access[] =>
  [...membershipsOf(ctx, userId), ...installsOf(ctx, userId)].flatMap(
    ({ communityId }) => accessOf(ctx, communityId, userId) ?? [],
  )

/** The members, then the bots. */
export const everyoneIn = (ctx: Context, communityId: string): Access[] =>
  accessesIn(ctx, communityId, [
    ...membersOf(ctx, communityId).map(({ userId }) => userId),
    ...installsIn(ctx, communityId).map(({ botId }) => botId),
  ])

/** The members who are connected now; never a bot. */
export const presentIn = (ctx: Context, communityId: string): Access[] =>
  accessesIn(ctx, communityId, [...connectedIds(ctx)]).filter(({ isBot }) => !isBot)

export const holdsAny = ({ mask }: Access, bits: number): boolean => (mask & bits) !== 0

export const sees = (access: Access, channel: Channel): boolean =>
  channel.communityId === access.community.id && hasPerm(access.maskIn(channel), PERM.VIEW)

export const visibleChannels = (ctx: Context, access: Access): Channel[] =>
  channelsOf(ctx, access.community.id).filter((channel) => sees(access, channel))
