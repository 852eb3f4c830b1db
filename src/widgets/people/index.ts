import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export { AccountBar } from './account/AccountBar.tsx'
export { BotChip } from './BotChip.tsx'
export { FriendAvatar } from './FriendAvatar.tsx'
export { FriendQr } from './friend-qr.ts'
export { MuteMenuItem, type OnCall, ReachMenuItems } from './MenuItems.tsx'
export { CommunityMemberList } from './members/CommunityMemberList.tsx'
export { PictureField } from './picture/PictureField.tsx'
export { ProfileCardView } from './profile/ProfileCardView.tsx'
export {
  ProfileCard,
  type ProfileTarget,
  type ProfileViewer,
  ProfileViewerProvider,
  ReportModal,
  useProfileViewer,
} from './profile-viewer.ts'
export { useRosterSubLabel } from './roster-label.ts'
export { CUSTOM_STATUS_PLACEMENT } from './status/durations.ts'
export { openStatusEditor, registerStatusEditor } from './status/editor-slot.ts'
export { useFriendActions } from './use-friend-actions.ts'

export const CustomStatusModal = lazyScreen(() =>
  import('./status/CustomStatusModal.tsx').then((m) => m.CustomStatusModal),
)
