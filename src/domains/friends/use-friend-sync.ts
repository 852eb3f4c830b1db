import { systemClock } from '../../../shared/clock.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import type { Slice } from '../../ground/gateway/slice.ts'
import { useLatest, useSameRecord } from '../../ground/state/latest.ts'
import { useOnce, useStore } from '../../ground/state/store.ts'
import { createFriendSync } from './friend-sync.ts'
import type { FriendSyncOptions, FriendsApi } from './types.ts'

/** Both references are current as soon as this slice has handled a frame, for the slices that handle it next. */
export interface FriendSlice extends Slice<FriendsApi> {
  friendsRef: { readonly current: readonly FriendRecord[] }
  blockedIdsRef: { readonly current: ReadonlySet<string> }
}

export function useFriendSync(options: FriendSyncOptions): FriendSlice {
  const latest = useLatest(options)
  const { state, actions, ...slice } = useOnce(() => createFriendSync(() => latest.current, systemClock))
  return { ...slice, api: useSameRecord({ ...useStore(state), ...actions }) }
}
