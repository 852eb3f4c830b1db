// What a profile card shows: the server's profile, laid over what the opener already knew.
import { isolate } from '../../../../shared/bidi.ts'
import type { PresenceStatus, ProfileRecord } from '../../../../shared/frames/index.ts'
import type { FriendsState } from '../../../domains/friends/index.ts'
import { activeCustomStatus, customStatusLabel, presenceSubLabel } from '../../../ground/ui/identity/index.ts'
import type { ProfileTarget } from '../profile-viewer.ts'

/**
 * `none` means that the person is neither oneself nor in any of the four lists.
 */
export type Relationship = 'self' | 'friend' | 'incoming' | 'outgoing' | 'blocked' | 'none'

export type Mutuals = NonNullable<ProfileRecord['mutuals']>
export type FormerHandles = NonNullable<ProfileRecord['formerHandles']>

/**
 * `status`, `mobile` and `customStatusLine` are set only if `presenceShown` is true. `subLabel`
 * can also come without presence, and is then the hint about the relationship.
 */
interface ResolvedProfileCard {
  displayName: string
  username?: string
  avatarAccent?: string
  avatarUrl?: string
  presenceShown: boolean
  status?: PresenceStatus
  mobile?: boolean
  subLabel?: string
  customStatusLine?: string
  bio?: string
  memberSince?: number
  mutualCount: number
  mutuals: Mutuals
  formerHandles: FormerHandles
}

const MAX_MUTUAL_NAMES = 2

/** The first list that holds a person decides. */
const LISTS = [
  ['friend', 'friends'],
  ['incoming', 'incoming'],
  ['outgoing', 'outgoing'],
  ['blocked', 'blocked'],
] as const

/**
 * A relationship without an entry reads "Not in your friends". Oneself and friends don't get that
 * far, because `presenceOf` counts them as entitled.
 */
const HINTS: Partial<Record<Relationship, string>> = {
  incoming: 'Sent you a friend request',
  outgoing: 'Friend request sent',
  blocked: 'Blocked',
}

/**
 * Taken from the second column of `LISTS`, so a new row there also makes its list required here.
 */
type Lists = Pick<FriendsState, (typeof LISTS)[number][1]>

/**
 * Oneself is checked before the lists. After that the order of `LISTS` counts: someone in both
 * `friends` and `blocked` comes out as `friend`.
 */
export function profileRelationship(userId: string, selfId: string | null, lists: Lists): Relationship {
  if (userId === selfId) return 'self'
  return LISTS.find(([, list]) => lists[list].some((person) => person.userId === userId))?.[0] ?? 'none'
}

const relationshipHint = (relationship: Relationship): string => HINTS[relationship] ?? 'Not in your friends'

interface CardSources {
  profile: ProfileRecord | undefined
  fallback: ProfileTarget
  relationship: Relationship
  /** Presence reaches this client. */
  presenceKnown: boolean
  /**
   * Defaults to the current time. A caller can pass a fixed one to get a repeatable result.
   */
  now?: number
}

/**
 * Names use `||`, so an empty one in the profile gives way to the opener's. Fields that only the
 * profile has stay undefined or become zero or an empty list until it arrives.
 */
export function resolveProfileCard(sources: CardSources): ResolvedProfileCard {
  const { profile, fallback } = sources
  return {
    displayName: profile?.displayName || fallback.displayName,
    username: profile?.username || fallback.username,
    avatarAccent: profile?.avatarAccent ?? fallback.avatarAccent,
    // A picture that the profile lacks has been removed.
    avatarUrl: (profile ?? fallback).avatarUrl,
    ...presenceOf(sources),
    bio: profile?.bio || undefined,
    memberSince: profile?.createdAt,
    mutualCount: profile?.mutualCount ?? 0,
    mutuals: profile?.mutuals ?? [],
    formerHandles: profile?.formerHandles ?? [],
  }
}

function presenceOf({ profile, fallback, relationship, presenceKnown, now = Date.now() }: CardSources) {
  // The server sends a profile only to those who may see the person.
  const entitled = relationship === 'self' || relationship === 'friend' || profile !== undefined
  // For example, a stranger without a profile gets the hint, while one whose profile has arrived
  // goes on to the presence below.
  if (!entitled) return { presenceShown: false, subLabel: relationshipHint(relationship) }

  const status = profile?.status ?? fallback.status
  // Without live presence a status could be out of date, so neither a dot nor a line is shown, not
  // even for a friend.
  if (!presenceKnown || !status) return { presenceShown: false }

  // Both come from one source, unlike `status` and `lastSeen`, which fall back singly. A custom
  // status missing from the profile thus counts as removed, even if the opener still had one.
  const { mobile, customStatus } = profile ?? fallback
  return {
    presenceShown: true,
    status,
    mobile,
    subLabel: presenceSubLabel(status, profile?.lastSeen ?? fallback.lastSeen, mobile, now),
    customStatusLine: customStatusLabel(activeCustomStatus(customStatus, now)) || undefined,
  }
}

/** "Kit, Noor +5" */
export function mutualNames(count: number, sample: Mutuals, limit = MAX_MUTUAL_NAMES): string {
  // Each name is isolated, so that a right-to-left name can't reorder the commas or the number
  // behind it.
  const names = sample.slice(0, limit).map(({ displayName }) => isolate(displayName))
  // Counts all who aren't named: 7 friends with two names give "+5". With 2 friends nothing is
  // left over and the names stand alone. An empty sample gives an empty string, whatever the
  // count.
  const rest = count - names.length
  return names.length > 0 && rest > 0 ? `${names.join(', ')} +${rest}` : names.join(', ')
}
