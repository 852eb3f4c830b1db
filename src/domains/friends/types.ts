import type { AdvertisedPresence, CustomStatus, FriendRecord, ProfileRecord } from '../../../shared/frames/index.ts'
import type { Expected } from '../../ground/gateway/channel.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import type { ByKey } from '../../ground/state/records.ts'

export interface FriendsState {
  friends: readonly FriendRecord[]
  /** Requests to me, and from me. */
  incoming: readonly FriendRecord[]
  outgoing: readonly FriendRecord[]
  blocked: readonly FriendRecord[]
  /** The answers to `requestProfile`, by user id. */
  profiles: ByKey<ProfileRecord>
  /** The code with which the server refused the last action. */
  friendError: string | null
  /** Whoever sends no read receipts gets none. Those that came before that was switched off are hidden. */
  sendsReceipts: boolean
}

/** None of these changes a list here: the server's answer does. */
export interface FriendActions {
  addFriend(handle: string): void
  respondFriend(userId: string, accept: boolean): void
  /** Also takes back a request that was sent. */
  removeFriend(userId: string): void
  blockUser(userId: string): void
  unblockUser(userId: string): void
  /** Returns whether the report left at once; otherwise it waits in the outbox. */
  reportUser(userId: string, reason: string): boolean
  requestProfile(userId: string, communityId?: string): void
  clearFriendError(): void
  updateProfile(displayName: string, discriminator?: string): void
  setBio(bio: string): void
  setAvatarAccent(accent: string): void
  setCustomStatus(status: CustomStatus | null): void
  setPresence(status: AdvertisedPresence, busyUntil?: number | null, transfers?: boolean): void
  setShareLastSeen(enabled: boolean): void
  setAiAllowAll(on: boolean): void
  setSchedulingZone(zone: string | null): void
  /** For drafts: returns the frame with the account's values as own changes will leave them. */
  expected: Expected
}

export type FriendsApi = FriendsState & FriendActions

export interface FriendSyncOptions {
  send: Send
  isLive?(): boolean
  expected?: Expected
  /** A change was asked for without a connection. It waits for one, or is lost. */
  onChangeUnsent?(waits: boolean): void
  onFriendRequest?(from: FriendRecord): void
  onFriendAccepted?(friend: FriendRecord): void
  /** From offline to online, and not on a phone. */
  onFriendOnline?(friend: FriendRecord): void
}
