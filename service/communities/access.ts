// What a member or a bot may do in a community. It is resolved anew for every frame, with the rules that the page uses.
import { policyDeniedBits } from '../../shared/communities/features.ts'
import { botActsInChannel, computeChannelPerms, computePerms } from '../../shared/communities/masks.ts'
import { hasPerm, PERM } from '../../shared/permissions.ts'
import type { Context } from '../core/context.ts'
import { connectedIds } from '../core/peers.ts'
import {
  type Channel,
  type Community,
  channelsOf,
  communities,
  everyoneRoleId,
  installs,
  installsIn,
  installsOf,
  keyIn,
  memberOf,
  membershipsOf,
  membersOf,
  rolesOf,
} from './records.ts'

export interface Access {
  community: Community
  /** A person's id or a bot's. */
  userId: string
  isBot: boolean
  roleIds: readonly string[]
  /** The community's mask before the feature switches take bits from it. So is a channel's `authorityIn`. */
  authority: number
  mask: number
  authorityIn(channel: Channel): number
  maskIn(channel: Channel): number
}

export const isPrivate = ({ communityId, overrides }: Channel): boolean =>
  overrides.some(
    ({ roleId, allow, deny }) => roleId === everyoneRoleId(communityId) && hasPerm(deny & ~allow, PERM.VIEW),
  )

type Granted = Omit<Access, 'community' | 'userId' | 'mask' | 'maskIn'>

function grantedToMember(ctx: Context, community: Community, userId: string): Granted | undefined {
  const roleIds = memberOf(ctx, community.id, userId)?.roleIds
  if (!roleIds) return undefined
  const standing = {
    isOwner: userId === community.ownerId,
    roles: rolesOf(ctx, community.id),
    assignedRoleIds: roleIds,
  }
  const authorityIn = ({ overrides }: Channel) => computeChannelPerms({ ...standing, overrides })
  return { isBot: false, roleIds, authority: computePerms(standing), authorityIn }
}

function grantedToBot(ctx: Context, community: Community, botId: string): Granted | undefined {
  const install = installs(ctx).get(keyIn(community.id, botId))
  if (!install) return undefined
  const { permissions } = install
  const authorityIn = (channel: Channel) =>
    botActsInChannel(install, { ...channel, private: isPrivate(channel) }, permissions) ? permissions : 0
  return { isBot: true, roleIds: [], authority: permissions, authorityIn }
}

/** Undefined for an outsider. Both ids may come from a client. */
export function accessOf(ctx: Context, communityId: string, userId: string): Access | undefined {
  const community = communities(ctx).get(communityId)
  const granted = community && (grantedToMember(ctx, community, userId) ?? grantedToBot(ctx, community, userId))
  if (!community || !granted) return undefined
  const kept = ~policyDeniedBits(community.disabledFeatures)
  const maskIn = (channel: Channel) => granted.authorityIn(channel) & kept
  return { ...granted, community, userId, mask: granted.authority & kept, maskIn }
}

/** One for each community of this person or bot. */
export const accessesOf = (ctx: Context, userId: string): Access[] =>
  [...membershipsOf(ctx, userId), ...installsOf(ctx, userId)].flatMap(
    ({ communityId }) => accessOf(ctx, communityId, userId) ?? [],
  )

/** The members, then the bots. */
export const everyoneIn = (ctx: Context, communityId: string): Access[] =>
  [
    ...membersOf(ctx, communityId).map(({ userId }) => userId),
    ...installsIn(ctx, communityId).map(({ botId }) => botId),
  ].flatMap((id) => accessOf(ctx, communityId, id) ?? [])

/** The members who are connected now; never a bot. */
export const presentIn = (ctx: Context, communityId: string): Access[] =>
  [...connectedIds(ctx)].flatMap((id) => accessOf(ctx, communityId, id) ?? []).filter(({ isBot }) => !isBot)

export const holdsAny = ({ mask }: Access, bits: number): boolean => (mask & bits) !== 0

export const sees = (access: Access, channel: Channel): boolean =>
  channel.communityId === access.community.id && hasPerm(access.maskIn(channel), PERM.VIEW)

export const visibleChannels = (ctx: Context, access: Access): Channel[] =>
  channelsOf(ctx, access.community.id).filter((channel) => sees(access, channel))
