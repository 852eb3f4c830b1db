import type { ChannelRecord, CommunityRecord, RoleRecord, RosterMember } from '../frames/index.ts'
import { PERM } from '../permissions.ts'

const PLAIN_MEMBER = PERM.VIEW | PERM.POST | PERM.ADD_REACTIONS

export const roleOf = (id: string, rank: number, permissions = 0): RoleRecord => ({
  id,
  name: id,
  color: 'default',
  rank,
  permissions,
  managed: false,
})

export const everyoneRole = (permissions = PLAIN_MEMBER): RoleRecord => ({
  ...roleOf('everyone', 0, permissions),
  name: '@everyone',
  managed: true,
})

/** The member's id is their name in lower case. */
export const memberOf = (displayName: string, fields: Partial<RosterMember> = {}): RosterMember => ({
  userId: displayName.toLowerCase(),
  displayName,
  status: 'online',
  roleIds: [],
  ...fields,
})

type ChannelFields = Partial<ChannelRecord> & { id: string }

/** Owned by "owner", and seen by a plain member. Its channels are text channels named like their ids. */
export const communityOf = (
  id: string,
  {
    channels = [],
    ...fields
  }: Partial<Omit<CommunityRecord, 'channels'>> & { channels?: readonly ChannelFields[] } = {},
): CommunityRecord => ({
  id,
  name: id,
  kind: 'social',
  ownerId: 'owner',
  channels: channels.map((channel, position) => ({
    communityId: id,
    kind: 'text',
    name: channel.id,
    position,
    ...channel,
  })),
  roles: [everyoneRole()],
  myPerms: { community: PLAIN_MEMBER, channels: {} },
  ...fields,
})
