// A community as each of its members and bots is sent it.
import type {
  ChannelRecord,
  CommunityRecord,
  InstalledBotRecord,
  RoleRecord,
  RosterMember,
  ServerFrameOf,
} from '../../shared/frames/index.ts'
import { hasPerm, PERM } from '../../shared/permissions.ts'
import { accountOf } from '../accounts/accounts.ts'
import { bots } from '../bots/records.ts'
import { countsOf } from '../chat/sides.ts'
import type { Context } from '../core/context.ts'
import { callersOf, sendTo } from '../core/peers.ts'
import { blockStandsBetween } from '../friends/contacts.ts'
import { HIDDEN_PRESENCE, presenceOf } from '../friends/presence.ts'
import type { Frozen } from '../store/frozen.ts'
import { timeFactsOf } from '../time/absences.ts'
import { type Access, accessesOf, accessOf, isPrivate, presentIn, visibleChannels } from './access.ts'
import { seatIn } from './chat.ts'
import { type Channel, type Install, installsIn, type Member, membershipsOf, type Role, rolesOf } from './records.ts'

/** What a bot needs in a channel to be asked a command and to answer it. */
export const COMMAND_PERMS = PERM.VIEW | PERM.POST

/**
 * Leaves out the community id, which the enclosing record or frame already carries.
 */
export const roleRecord = ({ communityId: _, ...role }: Role): RoleRecord => role

/**
 * The overrides stay on the server. The client learns just whether the channel is private, and its
 * own mask comes separately in `myPerms`.
 */
export function channelRecord(channel: Channel): ChannelRecord {
  const { overrides: _, ...fields } = channel
  return { ...fields, private: isPrivate(channel) }
}

/** Names only the channels that the viewer sees. */
function botRecord(ctx: Context, install: Install, visible: Channel[]): Frozen<InstalledBotRecord> | [] {
  const { communityId, botId, permissions, scoped } = install
  const bot = bots(ctx).get(botId)
  const access = accessOf(ctx, communityId, botId)
  // An empty array makes the caller's `flatMap` skip the bot, so an install whose account or
  // access can't be found is left out without failing the whole record.
  if (!bot || !access) return []
  // Both id lists start from the viewer's visible channels, so a bot's presence in a hidden
  // channel does not show.
  const idsWhere = (holds: (channel: Channel) => boolean) => visible.filter(holds).map(({ id }) => id)
  // The two channel lists are worked out separately: `channelIds` from the install,
  // `commandChannelIds` from the bot's own mask in the channel. The viewer's permissions affect
  // only which channels are considered.
  return {
    botId,
    name: bot.name,
    description: bot.description,
    avatarUrl: bot.avatarUrl,
    commands: bot.commands,
    online: callersOf(ctx, botId).length > 0,
    permissions,
    scoped,
    channelIds: idsWhere(({ id }) => install.channelIds.includes(id)),
    commandChannelIds: idsWhere((channel) => hasPerm(access.maskIn(channel), COMMAND_PERMS)),
  }
}

/** A bot learns nothing of roles and of other bots. */
export function communityRecord(ctx: Context, viewer: Access): Frozen<CommunityRecord> {
  const { community, isBot, mask, authority, maskIn } = viewer
  const visible = visibleChannels(ctx, viewer)
  // Keyed by channel id and limited to visible channels, so the masks don't give away the ids of
  // the others.
  const channelMasks = Object.fromEntries(visible.map((channel) => [channel.id, maskIn(channel)]))
  // Roles are stored lowest first and sent highest first, the same order in which a reorder
  // request lists them.
  return {
    ...community,
    channels: visible.map(channelRecord),
    roles: isBot ? [] : rolesOf(ctx, community.id).map(roleRecord).reverse(),
    bots: isBot ? [] : installsIn(ctx, community.id).flatMap((install) => botRecord(ctx, install, visible)),
    myPerms: { community: mask, channels: channelMasks, authority },
  }
}

/**
 * Builds the plain record and then replaces its channels with counted ones. The order of the
 * spread matters: `channels` must come last to win.
 */
function withCounts(ctx: Context, viewer: Access): Frozen<CommunityRecord> {
  const counted = (channel: Channel) => ({ ...channelRecord(channel), ...countsOf(ctx, seatIn(viewer, channel)) })
  return { ...communityRecord(ctx, viewer), channels: visibleChannels(ctx, viewer).map(counted) }
}

/**
 * Bots get the plain record, without counts. People get the counts for their own seat in each
 * channel.
 */
export const communityList = (ctx: Context, userId: string): Frozen<ServerFrameOf<'community-list'>> => ({
  type: 'community-list',
  communities: accessesOf(ctx, userId).map((viewer) => (viewer.isBot ? communityRecord : withCounts)(ctx, viewer)),
})

/**
 * The result depends on the viewer, so a record made for one person must not be sent to another.
 */
export function rosterMember(ctx: Context, member: Member, viewerId: string): RosterMember {
  const { userId, roleIds, position } = member
  const { displayName, discriminator, avatarAccent, avatarUrl } = accountOf(ctx, userId)
  // With a block between the two, the viewer gets the fixed hidden presence in place of the real
  // one. The member stays on the roster, with name and roles.
  const presence = blockStandsBetween(ctx, userId, viewerId) ? HIDDEN_PRESENCE : presenceOf(ctx, userId, viewerId)
  return {
    userId,
    displayName,
    discriminator,
    avatarAccent,
    avatarUrl,
    roleIds,
    position,
    ...presence,
    ...timeFactsOf(ctx, member),
  }
}

/** Tells the connected members that this one has joined or changed. */
export function announceMember(ctx: Context, member: Member): void {
  const { communityId } = member
  for (const { userId } of presentIn(ctx, communityId)) {
    // Built anew for each recipient because of the presence in it. A changed member also travels
    // under `added`, so clients have to replace an entry that they already have.
    sendTo(ctx, userId, { type: 'community-member-delta', communityId, added: [rosterMember(ctx, member, userId)] })
  }
}

/**
 * For changes to the person and not to one membership. Someone who shares two communities with
 * them gets two frames, one for each.
 */
export function announceInCommunities(ctx: Context, userId: string): void {
  for (const member of membershipsOf(ctx, userId)) announceMember(ctx, member)
}
