import Ellipsis from 'lucide-react/icons/ellipsis'
import Pin from 'lucide-react/icons/pin'
import PinOff from 'lucide-react/icons/pin-off'
import Reply from 'lucide-react/icons/reply'
import SmilePlus from 'lucide-react/icons/smile-plus'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { isPoint } from '../../../ground/ui/overlay/index.ts'
import type { Offers } from './offers.ts'
import type { Popups } from './use-popups.ts'

/** Such a button keeps its place, so that the toolbar is alike on every row. */
const UNAVAILABLE = { disabled: true, 'aria-hidden': true, tabIndex: -1, title: undefined }

interface ToolbarProps {
  offers: Offers
  popups: Popups
  /** The pointer or the focus is on the row. */
  attended: boolean
}

/** Mounted only when it can be used: hidden toolbars would be half of a thread's elements. */
export function Toolbar({ offers: { onReply, onReact, onPin, pinned }, popups, attended }: ToolbarProps) {
  const open = popups.menu ?? popups.reaction
  const holdsPopup = open !== null && !isPoint(open.anchor) && popups.reaction?.from !== 'chip'
  if (!attended && !holdsPopup) return null

  const pinWord = pinned ? 'Unpin' : 'Pin'
  return (
    <div className={classNames('msg-tools', holdsPopup && 'holds-popup')} aria-live="off">
      <IconButton
        small
        icon={Reply}
        label="Reply to this message"
        {...(onReply ? { title: 'Reply', onClick: onReply } : UNAVAILABLE)}
      />
      <IconButton
        small
        icon={SmilePlus}
        label="Add reaction"
        {...(onReact ? popups.stripTrigger('pill') : UNAVAILABLE)}
      />
      <IconButton
        small
        icon={pinned ? PinOff : Pin}
        label={`${pinWord} message`}
        {...(onPin ? { title: pinWord, onClick: onPin } : UNAVAILABLE)}
      />
      <IconButton small icon={Ellipsis} label="More actions" {...popups.moreTrigger} />
    </div>
  )
}
