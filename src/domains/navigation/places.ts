import type { FriendRecord } from '../../../shared/frames/index.ts'
import { unreachable } from '../../../shared/unreachable.ts'
import { derived, type Source } from '../../ground/state/source.ts'
import type { CommunitiesApi } from '../communities/index.ts'
import type { GroupsApi } from '../groups/index.ts'

/** What the home screen shows. "sdm" is a secret conversation, "community" a community with no channel open. */
export type Place =
  | { kind: 'friends' }
  | { kind: 'dm' | 'sdm' | 'group'; id: string }
  | { kind: 'channel'; communityId: string; channelId: string }
  | { kind: 'community' | 'calendar'; communityId: string }
  | { kind: 'my-calendar' }

export const FRIENDS_PLACE: Place = { kind: 'friends' }

/** The records that places name. */
export interface World extends Pick<GroupsApi, 'groups'>, Pick<CommunitiesApi, 'communities'> {
  friends: readonly FriendRecord[]
}

export interface WorldSources {
  friends: Source<Pick<World, 'friends'>>
  groups: Source<Pick<World, 'groups'>>
  communities: Source<Pick<World, 'communities'>>
}

export const worldOf = ({ friends, groups, communities }: WorldSources): Source<World> =>
  derived([friends, groups, communities], () => ({
    friends: friends.get().friends,
    groups: groups.get().groups,
    communities: communities.get().communities,
  }))

export function recordsAt(place: Place, { friends, groups, communities }: World) {
  const direct = place.kind === 'dm' || place.kind === 'sdm'
  const community = ('communityId' in place && communities[place.communityId]) || null
  return {
    dmFriend: (direct && friends.find(({ userId }) => userId === place.id)) || null,
    group: (place.kind === 'group' && groups[place.id]) || null,
    community,
    channel: (place.kind === 'channel' && community?.channels.find(({ id }) => id === place.channelId)) || null,
  }
}

export function placeExists(place: Place, world: World): boolean {
  const { dmFriend, group, community, channel } = recordsAt(place, world)
  switch (place.kind) {
    case 'friends':
    case 'my-calendar':
      return true
    case 'dm':
    case 'sdm':
      return dmFriend !== null
    case 'group':
      return group !== null
    case 'channel':
      return channel !== null
    case 'community':
    case 'calendar':
      return community !== null
    default:
      return unreachable(place)
  }
}
