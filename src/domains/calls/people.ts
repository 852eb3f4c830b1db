// Who a call's peers are. A peer names itself, so what this person's own lists say of the account comes first.

import { useMemo } from 'react'
import type { FriendRecord, UserRecord } from '../../../shared/frames/index.ts'
import { derived, type Source } from '../../ground/state/source.ts'
import type { CommunitiesApi } from '../communities/index.ts'
import type { GroupsApi } from '../groups/index.ts'
import type { RemoteControlState } from './control/index.ts'

/**
 * The three lists of this person in which an account may turn up.
 */
interface KnownLists {
  friends: Source<{ friends: readonly FriendRecord[] }>
  groups: Source<GroupsApi>
  communities: Source<CommunitiesApi>
}

export interface PeopleSource extends Pick<GroupsApi, 'groups'>, Pick<CommunitiesApi, 'communityRosters'> {
  friends: readonly FriendRecord[]
  self: UserRecord | null
}

type Person = Pick<FriendRecord, 'displayName' | 'avatarAccent' | 'avatarUrl'>
type Participants = ReadonlyMap<string, { name: string; userId?: string }>

/** A source, so that each tile selects its own person: `useSelected(people, (known) => peerAvatar(id, seed, known))`. */
export function usePeerAvatarSources(self: UserRecord | null, { friends, groups, communities }: KnownLists) {
  // Changes inside a list reach readers through the derived source itself. `self` is a plain value
  // caught by the function, so a new one needs a new source.
  return useMemo(
    () =>
      derived(
        [friends, groups, communities],
        (): PeopleSource => ({
          self,
          friends: friends.get().friends,
          groups: groups.get().groups,
          communityRosters: communities.get().communityRosters,
        }),
      ),
    [self, friends, groups, communities],
  )
}

/**
 * The first list that knows the account supplies the whole record, and nothing is merged. A friend
 * without an accent gets none, even if a group's record of them has one.
 */
function findPerson(userId: string, { self, friends, groups, communityRosters }: PeopleSource): Person | null {
  if (self?.id === userId) return self
  const isThem = (person: { userId: string }) => person.userId === userId
  // A function, so that the members of all groups are gathered only when no friend matches.
  const groupMembers = () => Object.values(groups).flatMap((group) => group.members)
  // Each roster is keyed by user id. The first community that has the account is enough.
  const communityMember = () => Object.values(communityRosters).find((roster) => roster[userId])?.[userId]
  return friends.find(isThem) ?? groupMembers().find(isThem) ?? communityMember() ?? null
}

interface PeerAvatar {
  /** Gives the automatic colour to someone without an accent. */
  seed: string
  accent?: string
  avatarUrl?: string
  name?: string
}

export function peerAvatar(userId: string | undefined, fallbackSeed: string, people: PeopleSource): PeerAvatar {
  // Without an account no list can be asked, so accent, picture and name stay undefined.
  if (!userId) return { seed: fallbackSeed }
  const person = findPerson(userId, people)
  // An account found in no list still gives the seed. Its colour therefore stays the same when a
  // reconnect brings a new peer id.
  return { seed: userId, accent: person?.avatarAccent, avatarUrl: person?.avatarUrl, name: person?.displayName }
}

/**
 * An empty display name gives way to the fallback as well, hence `||` and not `??`.
 */
export const callPeerLabel = (peerId: string, participants: Participants, people: PeopleSource, fallback: string) =>
  peerAvatar(participants.get(peerId)?.userId, peerId, people).name || fallback

export function controlLabels(
  control: Pick<RemoteControlState, 'incomingRequest' | 'controlledBy' | 'controllingPeer'>,
  participants: Participants,
  people: PeopleSource,
) {
  const { incomingRequest, controlledBy, controllingPeer } = control
  const label = (peerId: string, name = 'screen') => callPeerLabel(peerId, participants, people, name)
  // Each label stays empty when its part of the state is. A request and a controller bring their
  // own name as the fallback, while `controllingPeer` is a bare id whose name has to come from the
  // participants.
  return {
    incoming: incomingRequest && label(incomingRequest.peerId, incomingRequest.name),
    controlledBy: controlledBy && label(controlledBy.peerId, controlledBy.name),
    controlling: controllingPeer && label(controllingPeer, participants.get(controllingPeer)?.name),
  }
}
