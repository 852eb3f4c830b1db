// People: the own account, friends, blocks, profiles and presence.
import {
  amount,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Readers,
  reason,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'
import {
  type AbsenceWindow,
  absenceWindow,
  type WorkingHoursProjection,
  workingHoursProjection,
} from './time-records.ts'

/** "offline" is what others see while none of the person's connections is live. */
export type PresenceStatus = 'online' | 'away' | 'busy' | 'offline'

/** What a connection may say of itself; "background" is a phone whose app is not in front. */
export type AdvertisedPresence = Exclude<PresenceStatus, 'offline'> | 'background'

/** Has an emoji or a text; with neither there is no status. */
export interface CustomStatus {
  emoji?: string
  text: string
  expiresAt: number | null
}

const customStatus = recordOf<CustomStatus>({
  emoji: optional(text),
  text: orElse(text, ''),
  expiresAt: orElse(time, null),
})

const NAME_AND_AVATAR = { username: text, displayName: text, avatarUrl: optional(text), avatarAccent: optional(text) }

/** The signed-in person's own account, always sent whole. */
export interface UserRecord {
  id: string
  /** The handle: the display name, "#" and four digits. */
  username: string
  displayName: string
  bio?: string
  avatarUrl?: string
  avatarAccent?: string
  customStatus?: CustomStatus | null
  lastIdentityChangeAt?: number | null
  schedulingZone?: string | null
  /** On when absent. */
  readReceipts?: boolean
  /** When the person last chose it, on any device. */
  readReceiptsSetAt?: number
  /** On when absent. */
  shareLastSeen?: boolean
  shareLastSeenSetAt?: number
  aiAllowAll?: boolean
}

export const userRecord = recordOf<UserRecord>({
  id,
  ...NAME_AND_AVATAR,
  bio: optional(text),
  customStatus: optional(customStatus),
  lastIdentityChangeAt: optional(time),
  schedulingZone: optional(text),
  readReceipts: optional(flag),
  readReceiptsSetAt: optional(time),
  shareLastSeen: optional(flag),
  shareLastSeenSetAt: optional(time),
  aiAllowAll: optional(flag),
})

export interface Presence {
  status: PresenceStatus
  lastSeen?: number
  mobile?: boolean
  customStatus?: CustomStatus
}

export const PRESENCE: Readers<Presence> = {
  status: orElse(oneOf('online', 'away', 'busy'), 'offline'),
  lastSeen: optional(time),
  mobile: optional(flag),
  customStatus: optional(customStatus),
}

/** Someone in the friends, request or blocked lists. */
export interface FriendRecord extends Presence {
  userId: string
  username: string
  displayName: string
  avatarUrl?: string
  avatarAccent?: string
}

const FRIEND: Readers<FriendRecord> = { userId: id, ...NAME_AND_AVATAR, ...PRESENCE }
const friend = recordOf<FriendRecord>(FRIEND)
const people = uniqueListOf(friend, 'userId')

export interface ProfileRecord extends Omit<FriendRecord, 'status'> {
  status?: PresenceStatus
  bio?: string
  createdAt?: number
  mutualCount?: number
  /** A sample of the mutual friends. */
  mutuals?: { userId: string; displayName: string }[]
  formerHandles?: { handle: string; until: number }[]
  /** The community that `workingHours` and `absentUntil` describe. */
  workingHoursCommunityId?: string
  workingHours?: WorkingHoursProjection
  absentUntil?: AbsenceWindow
}

const profile = recordOf<ProfileRecord>({
  ...FRIEND,
  status: optional(oneOf('online', 'away', 'busy', 'offline')),
  bio: optional(text),
  createdAt: optional(time),
  mutualCount: optional(amount),
  mutuals: optional(uniqueListOf(recordOf({ userId: id, displayName: text }), 'userId')),
  formerHandles: optional(listOf(recordOf({ handle: text, until: time }))),
  workingHoursCommunityId: optional(id),
  workingHours: optional(workingHoursProjection),
  absentUntil: optional(absenceWindow),
})

export type FriendErrorCode =
  | 'not-found'
  | 'already-friends'
  | 'request-pending'
  | 'no-request'
  | 'bad-name'
  | 'bad-number'
  | 'number-taken'
  | 'identity-too-soon'
  | 'name-full'
  | 'you-blocked'

export type FriendClientFrame =
  | { type: 'friend-request'; username: string }
  | { type: 'friend-respond'; userId: string; accept: boolean }
  /** Also takes back a request that was sent. */
  | { type: 'friend-remove'; userId: string }
  | { type: 'block-user'; userId: string }
  | { type: 'unblock-user'; userId: string }
  | { type: 'report-user'; userId: string; reason: string }
  | { type: 'profile-request'; userId: string; communityId?: string }
  | { type: 'profile-update'; displayName: string; discriminator?: string }
  | { type: 'set-presence'; status: AdvertisedPresence; busyUntil?: number; transfers?: boolean }
  | { type: 'set-bio'; bio: string }
  | { type: 'set-avatar-accent'; accent: string }
  | { type: 'set-custom-status'; status: CustomStatus | null }
  | { type: 'set-share-last-seen'; enabled: boolean }
  | { type: 'set-scheduling-zone'; zone: string | null }
  | { type: 'set-ai-allow-all'; on: boolean }

export const FRIEND_FRAMES = {
  'friend-list': { friends: people, incoming: people, outgoing: people, blocked: optional(people) },
  'friend-request-in': { from: friend },
  /** A `FriendErrorCode`, or one that this version doesn't know. */
  'friend-error': { error: reason },
  /** Always complete: a field that is absent has been cleared. */
  presence: { userId: id, ...PRESENCE },
  'profile-data': { profile },
} satisfies FrameTable
