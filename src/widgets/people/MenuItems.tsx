// The entries that a friend's menu has both on the friends page and in the rail.
import Bell from 'lucide-react/icons/bell'
import BellOff from 'lucide-react/icons/bell-off'
import Phone from 'lucide-react/icons/phone'
import User from 'lucide-react/icons/user'
import Video from 'lucide-react/icons/video'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import type { CallKind } from '../../domains/calls/index.ts'
import { useConversationMute } from '../../ground/chat/use-conversation-mute.ts'
import { MenuItem } from '../../ground/ui/overlay/index.ts'
import { useProfileViewer } from './profile-viewer.ts'

export type OnCall = (friend: FriendRecord, kind: CallKind) => void

export function ReachMenuItems({ friend, onCall }: { friend: FriendRecord; onCall?: OnCall }) {
  const { openProfile } = useProfileViewer()
  return (
    <>
      <MenuItem icon={User} onSelect={() => openProfile(friend)}>
        View profile
      </MenuItem>
      {onCall && (
        <>
          <MenuItem icon={Phone} onSelect={() => onCall(friend, 'voice')}>
            Voice call
          </MenuItem>
          <MenuItem icon={Video} onSelect={() => onCall(friend, 'video')}>
            Video call
          </MenuItem>
        </>
      )}
    </>
  )
}

export function MuteMenuItem({ convoId }: { convoId: string }) {
  const { muted, mute, unmute } = useConversationMute(convoId)
  return (
    <MenuItem icon={muted ? Bell : BellOff} onSelect={muted ? unmute : () => mute(Number.POSITIVE_INFINITY)}>
      {muted ? 'Unmute conversation' : 'Mute conversation'}
    </MenuItem>
  )
}
