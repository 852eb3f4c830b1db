export { handleKey, parseHandle } from '../../shared/handles.ts'
export { BlockedIdsContext, FriendsContext, useBlockedIds, useFriendsApi } from './context.ts'
export { blockedIdsOf, NO_BLOCKED } from './lists.ts'
export { FriendsPage } from './page/FriendsPage.tsx'
export { FriendAvatar } from './people/FriendAvatar.tsx'
export { MuteMenuItem, type OnCall, ReachMenuItems } from './people/MenuItems.tsx'
export {
  ProfileCard,
  type ProfileTarget,
  type ProfileViewer,
  ProfileViewerProvider,
  ReportModal,
  useOpenProfile,
  useProfileViewer,
} from './people/profile-viewer.ts'
export { rosterSubLabel, useRosterSubLabel } from './people/roster-label.ts'
export { useFriendActions } from './people/use-friend-actions.ts'
export { requestFriendsPending } from './show-pending.ts'
export { blockUserConfirm, friendErrorText, HANDLE_SHAPE_PROBLEM, removeFriendConfirm } from './texts.ts'
export type { FriendSyncOptions, FriendsApi, FriendsState } from './types.ts'
export { type FriendSlice, useFriendSync } from './use-friend-sync.ts'
