export { activeCustomStatus, customStatusLabel } from '../../../shared/custom-status.ts'
export { Avatar } from './Avatar.tsx'
export {
  AVATAR_PRESETS,
  autoAvatarGrad,
  avatarGrad,
  resolveAvatarGrad,
  senderHue,
} from './accents.ts'
export { PresenceDot, presenceLabel, STATUS_LABEL } from './PresenceDot.tsx'
export { isPresent, lastSeenLabel, presenceRank, presenceSubLabel, RANK } from './presence-labels.ts'
export { UnreadBadge, type UnreadTally, unreadBadgeText, unreadSpoken } from './UnreadBadge.tsx'
export { useActiveStatus } from './use-active-status.ts'
