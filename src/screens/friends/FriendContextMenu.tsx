import Ban from 'lucide-react/icons/ban'
import Flag from 'lucide-react/icons/flag'
import UserMinus from 'lucide-react/icons/user-minus'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { ContextMenu, MenuItem, MenuSeparator, MenuTitle, type PopoverProps } from '../../ground/ui/overlay/index.ts'
import {
  MuteMenuItem,
  type OnCall,
  ReachMenuItems,
  useFriendActions,
  useProfileViewer,
} from '../../widgets/people/index.ts'

interface FriendContextMenuProps extends Pick<PopoverProps, 'id' | 'anchor' | 'placement' | 'onClose'> {
  friend: FriendRecord
  onCall?: OnCall
}

export function FriendContextMenu({ friend, onCall, ...popover }: FriendContextMenuProps) {
  const { openReport } = useProfileViewer()
  const { blockUser, removeFriend } = useFriendActions()
  return (
    <ContextMenu {...popover} aria-label={`Options for ${friend.displayName}`}>
      <MenuTitle>{friend.displayName}</MenuTitle>
      <ReachMenuItems friend={friend} onCall={onCall} />
      <MuteMenuItem convoId={friend.userId} />
      <MenuSeparator />
      <MenuItem icon={Flag} onSelect={() => openReport(friend)}>
        Report
      </MenuItem>
      <MenuItem icon={Ban} danger onSelect={() => blockUser(friend)}>
        Block
      </MenuItem>
      <MenuSeparator />
      <MenuItem icon={UserMinus} danger onSelect={() => removeFriend(friend)}>
        Remove friend
      </MenuItem>
    </ContextMenu>
  )
}
