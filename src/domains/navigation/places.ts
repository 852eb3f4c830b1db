import { isolate } from '../../../shared/bidi.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { unreachable } from '../../../shared/unreachable.ts'
import { derived, type Source } from '../../ground/state/source.ts'
import type { CommunitiesApi } from '../communities/index.ts'
import type { GroupsApi } from '../groups/index.ts'
import { SECRET_CHAT } from '../secret/index.ts'

/** What the home screen shows. "sdm" is a secret conversation, "community" a community with no channel open. */
export type Place =
  | { kind: 'friends' }
  | { kind: 'dm' | 'sdm' | 'group'; id: string }
  | { kind: 'channel'; communityId: string; channelId: string }
  | { kind: 'community' | 'calendar'; communityId: string }
  | { kind: 'my-calendar' }

/** Where Back can lead: also the call, while it is in front. */
export type NavPlace = Place | { kind: 'call' }

export const FRIENDS_PLACE: Place = { kind: 'friends' }
export const CALL_PLACE: NavPlace = { kind: 'call' }

const idsOf = (place: NavPlace) => [
  place.kind,
  'id' in place && place.id,
  'communityId' in place && place.communityId,
  'channelId' in place && place.channelId,
]

export const samePlace = (a: NavPlace, b: NavPlace): boolean => idsOf(a).every((id, at) => id === idsOf(b)[at])

/** The reference of the place's thread, if it has one. */
export function placeRef(place: NavPlace): string | null {
  if (place.kind === 'channel') return `chan:${place.channelId}`
  return 'id' in place ? `${place.kind}:${place.id}` : null
}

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

export function placeAlive(place: Place, world: World): boolean {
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

/** Completes "Back to …". */
export function placeLabel(place: NavPlace, world: World): string {
  if (place.kind === 'call') return 'the call'
  const { dmFriend, group, community, channel } = recordsAt(place, world)
  switch (place.kind) {
    case 'friends':
      return 'Friends'
    case 'my-calendar':
      return 'My calendar'
    case 'dm':
      return dmFriend ? isolate(dmFriend.displayName) : 'a conversation'
    case 'sdm':
      return dmFriend ? SECRET_CHAT.place(dmFriend.displayName) : 'a conversation'
    case 'group':
      return isolate(group?.name.trim() || 'a group')
    case 'channel':
      return channel ? `#${isolate(channel.name)}` : 'a channel'
    case 'calendar':
      return community ? `${isolate(community.name)} calendar` : 'the calendar'
    case 'community':
      return isolate(community?.name ?? 'a community')
    default:
      return unreachable(place)
  }
}
