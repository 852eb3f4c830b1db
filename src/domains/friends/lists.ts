import type { ClientFrame, FriendRecord, Presence, ProfileRecord, ServerFrameOf } from '../../../shared/frames/index.ts'
import { handleKey } from '../../../shared/handles.ts'
import { keptIfEqual, mapKept, reconciled } from '../../ground/chat/identity.ts'
import { pruneWhere } from '../../ground/chat/prune.ts'
import type { Setting } from '../../ground/gateway/revision.ts'
import { patched, withKey } from '../../ground/state/records.ts'
import type { FriendsState } from './types.ts'

export const NO_FRIENDS: FriendsState = {
  friends: [],
  incoming: [],
  outgoing: [],
  blocked: [],
  profiles: {},
  friendError: null,
  sendsReceipts: true,
}

/** One object for "nobody", so that an empty list never redraws whoever reads the set. */
export const NO_BLOCKED: ReadonlySet<string> = new Set()

const idOf = (person: FriendRecord) => person.userId

export const blockedIdsOf = (blocked: readonly FriendRecord[]): ReadonlySet<string> =>
  blocked.length > 0 ? new Set(blocked.map(idOf)) : NO_BLOCKED

/** `presence` is always complete: a field that is absent has been cleared. */
const present = <Person extends object>(person: Person, presence: Presence): Person => {
  const { status, lastSeen, mobile, customStatus } = presence
  return keptIfEqual(person, { ...person, status, lastSeen, mobile, customStatus })
}

/** A profile keeps up with its person's presence: its card may be open. */
function presentProfile(profiles: FriendsState['profiles'], { userId, ...presence }: Presence & { userId: string }) {
  const profile = profiles[userId]
  return profile ? withKey(profiles, userId, present(profile, presence)) : profiles
}

/** With a friendship ends the right to see the person's presence, and the server sends no more of it. */
function profilesAfter({ friends, profiles }: FriendsState, nowFriends: readonly FriendRecord[]) {
  const nowIds = new Set(nowFriends.map(idOf))
  const endedIds = new Set(friends.map(idOf).filter((userId) => !nowIds.has(userId)))
  return nowFriends.reduce(
    presentProfile,
    pruneWhere(profiles, (userId) => !endedIds.has(userId)),
  )
}

export const withLists = (state: FriendsState, lists: ServerFrameOf<'friend-list'>): FriendsState =>
  patched(state, {
    friends: reconciled(state.friends, lists.friends, idOf),
    incoming: reconciled(state.incoming, lists.incoming, idOf),
    outgoing: reconciled(state.outgoing, lists.outgoing, idOf),
    blocked: reconciled(state.blocked, lists.blocked ?? [], idOf),
    profiles: profilesAfter(state, lists.friends),
    friendError: null,
  })

/** Those of the new `friends` whose answer to my request was still open. */
export function whoAccepted({ outgoing }: FriendsState, friends: readonly FriendRecord[]): FriendRecord[] {
  const asked = new Set(outgoing.map(idOf))
  return friends.filter((friend) => asked.has(friend.userId))
}

/** Whether `refusal` says that what the frame asks for is already so. It names nobody, so the lists have to agree. */
export function isDone({ friends, incoming, outgoing }: FriendsState, frame: ClientFrame, refusal: string): boolean {
  switch (frame.type) {
    case 'friend-request': {
      const isAsked = ({ username }: FriendRecord) => handleKey(username) === handleKey(frame.username)
      if (refusal === 'request-pending') return outgoing.some(isAsked)
      return refusal === 'already-friends' && friends.some(isAsked)
    }
    case 'friend-respond': {
      const isListed = (frame.accept ? friends : incoming).some(({ userId }) => userId === frame.userId)
      return refusal === 'no-request' && isListed === frame.accept
    }
    default:
      return false
  }
}

/** Blocking someone, or no longer: undefined for any other frame. */
export function blockSetting({ blocked }: FriendsState, isFresh: boolean, frame: ClientFrame): Setting | undefined {
  if (frame.type !== 'block-user' && frame.type !== 'unblock-user') return undefined
  const { userId } = frame
  return {
    key: `blocked ${userId}`,
    sets: { blocked: frame.type === 'block-user' },
    held: { blocked: blocked.some((person) => person.userId === userId) },
    isFresh,
    labelOf: () => 'Whom you block',
  }
}

export const withPresence = (state: FriendsState, frame: ServerFrameOf<'presence'>): FriendsState =>
  patched(state, {
    friends: mapKept(state.friends, (friend) => (friend.userId === frame.userId ? present(friend, frame) : friend)),
    profiles: presentProfile(state.profiles, frame),
  })

/** Phones go online and offline all day, so they aren't announced. */
export const cameOnline = (before: Presence, now: Presence): boolean =>
  before.status === 'offline' && now.status === 'online' && now.mobile !== true

export const withProfile = (state: FriendsState, profile: ProfileRecord): FriendsState =>
  patched(state, {
    profiles: withKey(state.profiles, profile.userId, keptIfEqual(state.profiles[profile.userId], profile)),
  })
