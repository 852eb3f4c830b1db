// The rows that a community is made of.
import type { CommunityKind } from '../../shared/communities/kinds.ts'
import type {
  ChannelKind,
  ChannelOverride,
  CommunityRecord,
  MemberPosition,
  RoleRecord,
} from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex, orderedIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'

type TimePolicy = Pick<
  CommunityRecord,
  'scheduleHorizonDays' | 'workLocationsOff' | 'workLimit' | 'leaveCarry' | 'sickRetainYears' | 'sickRetainGrace'
>

export type Community = Frozen<TimePolicy> &
  Frozen<{
    id: string
    name: string
    kind: CommunityKind
    ownerId: string
    iconAccent?: string
    iconUrl?: string
    showOwnerCrown: boolean
    disabledFeatures: string[]
    channelRetentionDays?: number
  }>

/** Its id is also the key of its messages' thread. */
export type Channel = Frozen<{
  id: string
  communityId: string
  kind: ChannelKind
  name: string
  topic?: string
  position: number
  roomId?: string
  aiPosts?: boolean
  overrides: ChannelOverride[]
}>

export type Role = Frozen<RoleRecord & { communityId: string }>

export type Member = Frozen<{ communityId: string; userId: string; roleIds: string[]; position?: MemberPosition }>

/** A bot in one community. */
export type Install = Frozen<{
  communityId: string
  botId: string
  permissions: number
  scoped: boolean
  channelIds: string[]
}>

/** The key of a row about one person or bot in one community. */
export const keyIn = (communityId: string, id: string): string => `${communityId}:${id}`

const byCommunity = ({ communityId }: { communityId: string }) => communityId

export const communities = storedTable<Community>('communities')
export const channels = storedTable<Channel>('channels')
export const roles = storedTable<Role>('roles')
export const members = storedTable<Member>('community-members')
export const installs = storedTable<Install>('bot-installs')

/** The longest-standing member comes first. */
export const membersOf = groupIndex(members, byCommunity)
export const membershipsOf = groupIndex(members, (member) => member.userId)
export const installsIn = groupIndex(installs, byCommunity)
export const installsOf = groupIndex(installs, (install) => install.botId)

const channelsByPosition = orderedIndex(channels, byCommunity, (channel) => channel.position)
const rolesByRank = orderedIndex(roles, byCommunity, (role) => role.rank)

export const channelsOf = (ctx: Context, communityId: string): Channel[] => [...channelsByPosition(ctx, communityId)]

/** Lowest first, so @everyone leads. The others have the ranks 1, 2, 3 … without gaps. */
export const rolesOf = (ctx: Context, communityId: string): Role[] => [...rolesByRank(ctx, communityId)]

/** @everyone has the id of its community. */
export const everyoneRoleId = (communityId: string): string => communityId

export const memberOf = (ctx: Context, communityId: string, userId: string): Member | undefined =>
  members(ctx).get(keyIn(communityId, userId))

/** Everyone who shares a community with this person, themselves included; some more than once. */
export const fellowMemberIds = (ctx: Context, userId: string): string[] =>
  membershipsOf(ctx, userId).flatMap(({ communityId }) => membersOf(ctx, communityId).map((each) => each.userId))
