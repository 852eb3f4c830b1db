/*
 * Seeds communities, roles and channels and reads them back. Three factories each close over one
 * context. Many of the writes go through asOwner, which runs an action with the owner's access and
 * throws if it is refused; founding, adding members, invites, posts and voice skip that step.
 * Since asOwner returns nothing, the controls that create a role or a channel read it back as the
 * last entry of the community's list, so they depend on the order of those lists.
 */
import type { CommunityKind } from '../../../shared/communities/kinds.ts'
import type {
  ChannelKind,
  CommunityPatch,
  CommunityRecord,
  InviteLimits,
  PositionPatch,
  RolePatch,
  RosterMember,
} from '../../../shared/frames/index.ts'
import { addAccount } from '../../accounts/accounts.ts'
import { accessOf } from '../../communities/access.ts'
import { entriesFor } from '../../communities/audit.ts'
import { ban } from '../../communities/bans.ts'
import { changeCommunity } from '../../communities/changes.ts'
import { createChannel } from '../../communities/channels.ts'
import { channelKind } from '../../communities/chat.ts'
import { addInvite } from '../../communities/invites.ts'
import { found } from '../../communities/lifecycle.ts'
import { addMembers, setPosition } from '../../communities/members.ts'
import { setOverride } from '../../communities/overrides.ts'
import { channels, channelsOf, everyoneRoleId, memberOf, membersOf, roles, rolesOf } from '../../communities/records.ts'
import { createRole, setRoleIds, updateRole } from '../../communities/roles.ts'
import { updateCommunity } from '../../communities/settings.ts'
import {
  announceMember,
  channelRecord,
  communityList,
  communityRecord,
  roleRecord,
  rosterMember,
} from '../../communities/views.ts'
import { enterVoice } from '../../communities/voice.ts'
import { type Context, newId } from '../../core/context.ts'
import { asSent } from './as-sent.ts'
import { asOwner, must, ownerOf } from './owner.ts'
import { type Extra, postAt, postManyAt, threadAt } from './seats.ts'

interface Seed {
  name?: string
  kind?: CommunityKind
  memberIds?: readonly string[]
  /** In place of the text channel "general" and the voice channel "General". */
  channels?: readonly { name: string; kind?: ChannelKind; topic?: string }[]
}

/**
 * The community as this viewer would receive it. Without access there is no record to build, so it
 * throws "no such member".
 */
const recordFor = (ctx: Context, viewerId: string, communityId: string) =>
  asSent<CommunityRecord>(communityRecord(ctx, must(accessOf(ctx, communityId, viewerId), 'member')))

function addStranger(ctx: Context, displayName: string, index: number) {
  // Index 0 gives "0001" and index 9998 gives "9999"; index 9999 starts again at "0001". Beyond
  // that size, a `nameOf` that repeats names would also repeat their numbers.
  const discriminator = String((index % 9999) + 1).padStart(4, '0')
  // Both come from newId and not from the name, which `nameOf` may repeat. Only the account's id
  // is returned, so callers don't learn the password.
  const [email, password] = [`${newId(ctx, 'crowd')}@example.com`, newId(ctx, '')]
  return addAccount(ctx, { displayName, discriminator, email, password, verified: true }).id
}

export const communityControls = (ctx: Context) => ({
  /** Returns the owner's record. The members need no invite. */
  createCommunity(ownerId: string, { name = 'Harbour', kind, memberIds = [], ...seed }: Seed = {}) {
    // Without a list this stays undefined, which leaves the choice of channels to `found`; an
    // empty list is passed on as empty.
    const channels = seed.channels?.map((channel) => ({ ...channel, kind: channel.kind ?? 'text' }))
    const communityId = found(ctx, ownerId, { name, kind, channels })
    // The owner may be named in `memberIds`: they are filtered out here because `found` was
    // already given them.
    addMembers(
      ctx,
      communityId,
      memberIds.filter((userId) => userId !== ownerId),
    )
    return recordFor(ctx, ownerId, communityId)
  },
  community: (viewerId: string, communityId: string) => recordFor(ctx, viewerId, communityId),
  /** With the unread counts. */
  communities: (userId: string) => asSent<CommunityRecord[]>(communityList(ctx, userId).communities),
  updateCommunity: (communityId: string, patch: CommunityPatch) => asOwner(ctx, communityId, updateCommunity, patch),
  roster(communityId: string) {
    // A roster is built for a viewer, and here that is the owner. An unknown community throws at
    // this step.
    const viewerId = ownerOf(ctx, communityId).userId
    return asSent<RosterMember[]>(membersOf(ctx, communityId).map((member) => rosterMember(ctx, member, viewerId)))
  },
  addMember: (communityId: string, userId: string) => addMembers(ctx, communityId, [userId]),
  /** New accounts as members: "Member 1", "Member 2" … Returns their ids. */
  addCrowd(communityId: string, count: number, nameOf = (number: number) => `Member ${number}`) {
    // Names count from 1 and discriminators from index 0, so by default the first account is
    // "Member 1" with "0001".
    const userIds = Array.from({ length: count }, (_, index) => addStranger(ctx, nameOf(index + 1), index))
    addMembers(ctx, communityId, userIds)
    return userIds
  },
  setPosition: (communityId: string, userId: string, patch: PositionPatch) =>
    asOwner(ctx, communityId, setPosition, { userId, ...patch }),
  /** Returns the code. A negative `expiresIn` gives a link that has expired. */
  createInvite: (communityId: string, limits: InviteLimits = {}) => addInvite(ctx, communityId, limits),
  ban: (communityId: string, userId: string) => asOwner(ctx, communityId, ban, { userId }),
  /** Newest first. Seeding with these controls is recorded as the owner's doing. */
  auditLog: (communityId: string) => entriesFor(ctx, ownerOf(ctx, communityId)),
})

export const roleControls = (ctx: Context) => ({
  /** It ranks above all earlier roles. */
  createRole(
    communityId: string,
    { memberIds = [], ...role }: RolePatch & { name: string; memberIds?: readonly string[] },
  ) {
    // The rank is the number of roles before this one is added: with three in the list, the new
    // role gets rank 3.
    asOwner(ctx, communityId, createRole, { ...role, rank: rolesOf(ctx, communityId).length })
    // Holds only while rolesOf lists the newest role last. Read it before anything else adds a
    // role.
    const created = must(rolesOf(ctx, communityId).at(-1), 'role')
    // All members get the role inside one change of the community. The `map` runs to its end
    // before the loop starts, so an unknown id throws before anyone has been given the role.
    changeCommunity(ctx, communityId, () => {
      for (const member of memberIds.map((userId) => must(memberOf(ctx, communityId, userId), 'member'))) {
        // setRoleIds takes the whole list, so the roles that the member already has must be
        // repeated here or they would be lost.
        announceMember(ctx, setRoleIds(ctx, member, [...member.roleIds, created.id]))
      }
    })
    return roleRecord(created)
  },
  // The role's own record tells which community, and so which owner, the change is made for.
  updateRole: (roleId: string, patch: RolePatch) =>
    asOwner(ctx, must(roles(ctx).get(roleId), 'role').communityId, updateRole, { roleId, ...patch }),
  everyoneRole: (communityId: string) => roleRecord(must(roles(ctx).get(everyoneRoleId(communityId)), 'community')),
  // A side that is left out is sent as 0, not as "unchanged": giving only `allow` also sends a
  // `deny` of 0.
  setOverride(channelId: string, roleId: string, { allow = 0, deny = 0 }: { allow?: number; deny?: number }) {
    const { communityId } = must(channels(ctx).get(channelId), 'channel')
    asOwner(ctx, communityId, setOverride, { channelId, roleId, allow, deny })
  },
})

/**
 * The address that postAt resolves to a seat; for a channel, the conversation's id is the
 * channel's id.
 */
const at = (userId: string, channelId: string) => ({ kind: channelKind, userId, convoId: channelId })

export const channelControls = (ctx: Context) => ({
  createChannel(communityId: string, name: string, kind: ChannelKind = 'text') {
    asOwner(ctx, communityId, createChannel, { name, kind })
    // As with roles, the new channel is taken to be the last one listed.
    return channelRecord(must(channelsOf(ctx, communityId).at(-1), 'channel'))
  },
  /** `fromId` may be a bot's. */
  postInChannel: (fromId: string, channelId: string, body: string, extra: Extra = {}) =>
    postAt(ctx, at(fromId, channelId), { body, ...extra }),
  postManyInChannel: (fromId: string, channelId: string, count: number, bodyOf?: (number: number) => string) =>
    postManyAt(ctx, at(fromId, channelId), count, bodyOf),
  // Reading needs a seat of the viewer's own; where seatAt finds none, this throws "no such
  // reader".
  channelThread: (viewerId: string, channelId: string) =>
    threadAt(ctx, must(channelKind.seatAt(ctx, viewerId, channelId), 'reader')),
  // Enters as the person themselves, not through the owner.
  joinVoice: (channelId: string, userId: string) =>
    enterVoice(ctx, userId, must(channels(ctx).get(channelId), 'channel')),
})
