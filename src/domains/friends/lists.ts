import type { FriendRecord, Presence, ProfileRecord, ServerFrameOf } from '../../../shared/frames/index.ts'
import { keptIfEqual, mapKept, reconciled } from '../../ground/chat/identity.ts'
import { patched, withKey } from '../../ground/state/records.ts'
import type { FriendsState } from './types.ts'

export const NO_FRIENDS: FriendsState = {
  friends: [],
  incoming: [],
  outgoing: [],
  blocked: [],
  profiles: {},
  friendError: null,
}

/** One object for "nobody", so that an empty list never redraws whoever reads the set. */
export const NO_BLOCKED: ReadonlySet<string> = new Set()

const idOf = (person: FriendRecord) => person.userId

export const blockedIdsOf = (blocked: readonly FriendRecord[]): ReadonlySet<string> =>
  blocked.length > 0 ? new Set(blocked.map(idOf)) : NO_BLOCKED

export const withLists = (state: FriendsState, lists: ServerFrameOf<'friend-list'>): FriendsState =>
  patched(state, {
    friends: reconciled(state.friends, lists.friends, idOf),
    incoming: reconciled(state.incoming, lists.incoming, idOf),
    outgoing: reconciled(state.outgoing, lists.outgoing, idOf),
    blocked: reconciled(state.blocked, lists.blocked ?? [], idOf),
    friendError: null,
  })

/** Those of the new `friends` whose answer to my request was still open. */
export function whoAccepted({ outgoing }: FriendsState, friends: readonly FriendRecord[]): FriendRecord[] {
  const asked = new Set(outgoing.map(idOf))
  return friends.filter((friend) => asked.has(friend.userId))
}

export function withPresence(state: FriendsState, frame: ServerFrameOf<'presence'>): FriendsState {
  const { userId, status, lastSeen, mobile, customStatus } = frame
  const updated = (friend: FriendRecord) => keptIfEqual(friend, { ...friend, status, lastSeen, mobile, customStatus })
  return patched(state, {
    friends: mapKept(state.friends, (friend) => (friend.userId === userId ? updated(friend) : friend)),
  })
}

/** Phones go online and offline all day, so they aren't announced. */
export const cameOnline = (before: Presence, now: Presence): boolean =>
  before.status === 'offline' && now.status === 'online' && now.mobile !== true

export const withProfile = (state: FriendsState, profile: ProfileRecord): FriendsState =>
  patched(state, {
    profiles: withKey(state.profiles, profile.userId, keptIfEqual(state.profiles[profile.userId], profile)),
  })
