export { activeCustomStatus, customStatusLabel } from '../../../../shared/custom-status.ts'
export { AccentSwatches } from './AccentSwatches.tsx'
export { Avatar } from './Avatar.tsx'
export {
  AVATAR_PRESETS,
  autoAvatarGrad,
  avatarGrad,
  resolveAvatarColor,
  resolveAvatarGrad,
  senderHue,
} from './accents.ts'
export { CutLine } from './CutLine.tsx'
export { FileName } from './FileName.tsx'
export { Handle } from './Handle.tsx'
export { HostedPicture } from './HostedPicture.tsx'
export { PresenceDot, presenceLabel, STATUS_LABEL } from './PresenceDot.tsx'
export { isPresent, presenceRank, presenceSubLabel } from './presence-labels.ts'
export { SeparatedText } from './SeparatedText.tsx'
export { UnreadBadge, type UnreadTally, unreadSpoken } from './UnreadBadge.tsx'
export { useActiveStatus } from './use-active-status.ts'
export { usePictureFailure } from './use-picture-failure.ts'
