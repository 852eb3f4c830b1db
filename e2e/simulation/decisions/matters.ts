// What people decide. Each right, name and membership is a matter of its own, under words that say what it is.
import { COMMUNITY_FEATURES, featureOff } from '../../../shared/communities/features.ts'
import type { ChannelOverride, CommunityRecord, RosterMember, UserRecord } from '../../../shared/frames/index.ts'
import { hasPerm, PERM } from '../../../shared/permissions.ts'
import { overrideOf, triStateOf } from '../../../src/domains/communities/roles/overrides.ts'

/**
 * The judge compares values with ===, so they have to be primitives. An object or array built anew
 * at each reading would look like a change every time.
 */
export type Decisions = ReadonlyMap<string, unknown>
/**
 * From the name used in the story to its bit in a permission mask.
 */
type Rights = Readonly<Record<string, number>>

export const CHANNEL_RIGHTS = { View: PERM.VIEW, Post: PERM.POST, React: PERM.ADD_REACTIONS }
export const ROLE_RIGHTS = { Kick: PERM.KICK, Ban: PERM.BAN, 'Manage roles': PERM.MANAGE_ROLES }
export const BOT_RIGHTS = CHANNEL_RIGHTS

/** Everything and everyone is named by its id. */
export const matter = {
  // These texts are the keys by which a device's view is compared with the service's, so both must
  // come from here. Communities, channels and roles share this one, which relies on their ids
  // being different.
  nameOf: (id: string) => `the name of ${id}`,
  presence: (id: string) => `${id} being here`,
  feature: (feature: string) => `the feature ${feature}`,
  right: (right: string, id: string) => `${right} of ${id}`,
  override: (right: string, roleId: string, channelId: string) => `${right} for ${roleId} in ${channelId}`,
  role: (userId: string, roleId: string) => `${userId} having ${roleId}`,
  ban: (userId: string) => `${userId} being banned`,
  own: (field: string, userId: string) => `the ${field} of ${userId}`,
  mute: (userId: string, convoId: string) => `when ${userId} hears of ${convoId} again`,
  listing: (userId: string, convoId: string) => `${userId} listing ${convoId}`,
  block: (userId: string, otherId: string) => `${userId} blocking ${otherId}`,
}

/** A value in the words of the story. */
export const inWords = (value: unknown): string => (value === '' ? 'none' : String(value))

/** What the service holds, or what a device has heard of it. What isn't known is left out. */
export interface Known {
  community?: CommunityRecord
  /** By channel id. */
  overrides?: Readonly<Record<string, readonly ChannelOverride[]>>
  members?: readonly RosterMember[]
  bannedIds?: readonly string[]
  self?: UserRecord
  /** When each mute ends, by conversation. */
  mutes?: ReadonlyMap<string, number>
  listedIds?: readonly string[]
  blockedIds?: readonly string[]
}

/**
 * Pairs fit for a Map. Arrays and generators both qualify, so the functions below can be joined
 * with yield*.
 */
type Found = Iterable<readonly [matter: string, value: unknown]>

/**
 * Splits a mask into one matter for each right. Two people who change different bits of the same
 * mask are then not taken for rivals.
 */
const rightsIn = (mask: number, rights: Rights, matterOf: (right: string) => string): Found =>
  Object.entries(rights).map(([right, bit]) => [matterOf(right), hasPerm(mask, bit)])

function* inCommunity({ id, name, channels, roles, disabledFeatures }: CommunityRecord): Found {
  yield [matter.nameOf(id), name]
  // The record lists what is disabled, so the value is turned round: true means that the feature
  // is on.
  for (const feature of COMMUNITY_FEATURES) yield [matter.feature(feature), !featureOff(disabledFeatures, feature)]
  for (const channel of channels) yield [matter.nameOf(channel.id), channel.name]
  for (const role of roles) {
    // A managed role keeps its name out of the matters, while its rights are still included below.
    if (!role.managed) yield [matter.nameOf(role.id), role.name]
    yield* rightsIn(role.permissions, ROLE_RIGHTS, (right) => matter.right(right, role.id))
  }
}

function* ofBot({ bots = [] }: CommunityRecord, botId: string): Found {
  const bot = bots.find((each) => each.botId === botId)
  // Given even when the bot is absent, so that its removal is a change from true to false. Its
  // rights then drop out of the map, and the judge doesn't count vanished matters as changes.
  yield [matter.presence(botId), bot !== undefined]
  if (bot) yield* rightsIn(bot.permissions, BOT_RIGHTS, (right) => matter.right(right, botId))
}

function* ofOverrides({ channels, roles }: CommunityRecord, overrides: NonNullable<Known['overrides']>): Found {
  // A channel without an entry is unknown and gives nothing. Two channels with entries and three
  // roles give 18 matters, as there are three CHANNEL_RIGHTS.
  for (const { id } of channels.filter((channel) => overrides[channel.id])) {
    for (const role of roles) {
      const override = overrideOf(overrides[id], role.id)
      for (const [right, bit] of Object.entries(CHANNEL_RIGHTS))
        yield [matter.override(right, role.id, id), triStateOf(override, bit)]
    }
  }
}

function* ofMember({ roles }: CommunityRecord, members: readonly RosterMember[], userId: string): Found {
  const member = members.find((each) => each.userId === userId)
  yield [matter.presence(userId), member !== undefined]
  if (!member) return
  // Follows the community's roles and not the member's list, so a role the member lacks appears as
  // false. Someone who isn't a member has no such matters at all.
  for (const { id, managed } of roles) if (!managed) yield [matter.role(userId, id), member.roleIds.includes(id)]
}

/**
 * Fields left out of the record get the value they stand for, so a bio that goes from absent to ''
 * is no change. The two settings below count as on until they are set to false.
 */
function* ofOneself({ id, bio = '', customStatus, avatarUrl = '', ...shown }: UserRecord): Found {
  yield [matter.own('bio', id), bio]
  yield [matter.own('status', id), customStatus?.text ?? '']
  yield [matter.own('picture', id), avatarUrl]
  yield [matter.own('read receipts', id), shown.readReceipts ?? true]
  yield [matter.own('last seen', id), shown.shareLastSeen ?? true]
}

interface Cast {
  peopleIds: readonly string[]
  botId: string
  /** A role that may be deleted. */
  roleId: string
}

/**
 * The part about the community and the part about oneself are independent: either can be unknown
 * while the other is still given.
 */
function* everythingIn(known: Known, { peopleIds, botId, roleId }: Cast): Found {
  const { community, overrides, members, bannedIds, self, mutes, listedIds, blockedIds } = known
  if (community) {
    yield* inCommunity(community)
    yield* ofBot(community, botId)
    // A deleted role takes its name and rights out of the map, so this false is what remains to
    // show the deletion.
    yield [matter.presence(roleId), community.roles.some(({ id }) => id === roleId)]
    if (overrides) yield* ofOverrides(community, overrides)
    for (const userId of peopleIds) {
      if (members) yield* ofMember(community, members, userId)
      // An empty list is knowledge, an undefined one isn't: with [] 'u1' is known not to be
      // banned, and with undefined the matter is left out. The other lists here work the same way.
      if (bannedIds) yield [matter.ban(userId), bannedIds.includes(userId)]
    }
  }
  if (!self) return
  yield* ofOneself(self)
  for (const convoId of peopleIds.filter((id) => id !== self.id)) {
    // No entry and an end of 0 both read as 0, so lifting a mute either way gives the same value.
    if (mutes) yield [matter.mute(self.id, convoId), mutes.get(convoId) ?? 0]
    if (listedIds) yield [matter.listing(self.id, convoId), listedIds.includes(convoId)]
    if (blockedIds) yield [matter.block(self.id, convoId), blockedIds.includes(convoId)]
  }
}

/**
 * Runs the generators to their end at once, so the result is a snapshot that the judge can keep as
 * what was held before a frame.
 */
export const decisionsIn = (known: Known, cast: Cast): Decisions => new Map(everythingIn(known, cast))
