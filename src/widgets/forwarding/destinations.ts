import type { FriendRecord } from '../../../shared/frames/index.ts'
import { type CommunityRecord, postableChannels } from '../../domains/communities/index.ts'
import { type GroupRecord, groupLabel } from '../../domains/groups/index.ts'
import { resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import type { ForwardDestination } from './types.ts'

type Kind = ForwardDestination['kind']

const REF_PREFIX = { dm: 'dm', group: 'group', channel: 'chan' } as const satisfies Record<Kind, string>

const conversationRefFor = (kind: Kind, id: string): string => `${REF_PREFIX[kind]}:${id}`

const place = (kind: Kind, id: string, name: string) => ({ ref: conversationRefFor(kind, id), kind, id, name })

interface Places {
  friends: readonly FriendRecord[]
  groups: readonly GroupRecord[]
  communities: readonly CommunityRecord[]
  selfId: string
}

export const buildForwardDestinations = ({ friends, groups, communities, selfId }: Places): ForwardDestination[] => [
  ...friends.map(({ userId, displayName, avatarUrl, avatarAccent }) => ({
    ...place('dm', userId, displayName),
    avatarUrl,
    accent: resolveAvatarGrad(avatarAccent, userId),
  })),
  ...groups.map((group) => ({
    ...place('group', group.id, groupLabel(group, selfId)),
    subtitle: group.members.length === 1 ? '1 member' : `${group.members.length} members`,
  })),
  ...communities.flatMap((community) =>
    postableChannels(community).map(({ id, name }) => ({
      ...place('channel', id, name),
      subtitle: community.name,
      communityId: community.id,
    })),
  ),
]

export function forwardDestinationMatches({ name, subtitle = '' }: ForwardDestination, query: string): boolean {
  const wanted = query.trim().toLowerCase()
  return name.toLowerCase().includes(wanted) || subtitle.toLowerCase().includes(wanted)
}
