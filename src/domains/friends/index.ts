export { FriendsContext, useBlockedIds, useFriendsApi } from './context.ts'
export {
  clearFriendsPending,
  friendsPendingRequested,
  requestFriendsPending,
  subscribeFriendsPending,
} from './show-pending.ts'
export {
  blockUserConfirm,
  cancelFriendRequestConfirm,
  FRIEND_REQUEST_SENT_NEXT,
  FRIEND_REQUEST_WAITING,
  friendErrorText,
  HANDLE_SHAPE_PROBLEM,
  IDENTITY_ERRORS,
  incomingRequestsLine,
  removeFriendConfirm,
} from './texts.ts'
export type { FriendSyncOptions, FriendsApi, FriendsState } from './types.ts'
export { useFriendSync } from './use-friend-sync.ts'
