import { systemClock } from '../../../shared/clock.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { type Slice, useSlice } from '../../ground/gateway/slice.ts'
import { createFriendSync } from './friend-sync.ts'
import type { FriendSyncOptions, FriendsApi } from './types.ts'

/** Both references are current as soon as this slice has handled a frame, for the slices that handle it next. */
interface FriendSlice extends Slice<FriendsApi> {
  friendsRef: { readonly current: readonly FriendRecord[] }
  blockedIdsRef: { readonly current: ReadonlySet<string> }
}

export const useFriendSync = (options: FriendSyncOptions): FriendSlice =>
  useSlice(options, (latest) => createFriendSync(latest, systemClock))
