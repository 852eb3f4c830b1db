import Ellipsis from 'lucide-react/icons/ellipsis'
import Reply from 'lucide-react/icons/reply'
import { IconButton } from '../../ground/ui/controls/index.ts'
import { usePopover } from '../../ground/ui/overlay/index.ts'
import { MessageActionMenu, type MessageActions } from './MessageActionMenu.tsx'
import { AddReaction } from './Reactions.tsx'

/** The row's toolbar, seen while the pointer or the keyboard is on it. */
export function MessageTools(actions: MessageActions) {
  const { reactions, onReply } = actions
  const { trigger, popover } = usePopover('menu')
  return (
    <div className="msg-tools">
      {onReply && <IconButton small icon={Reply} label="Reply to this message" title="Reply" onClick={onReply} />}
      {reactions && <AddReaction reactions={reactions} from="pill" />}
      <IconButton {...trigger} small icon={Ellipsis} label="More actions" />
      {popover.anchor && <MessageActionMenu {...actions} {...popover} anchor={popover.anchor} />}
    </div>
  )
}
