/*
 * Draws the "More options" button and its menu. Reporting and blocking are offered for anyone,
 * muting and unfriending only for a friend. The entries just call the handlers from the props, so
 * any question or closing of the card is up to the caller.
 */
import Ban from 'lucide-react/icons/ban'
import Bell from 'lucide-react/icons/bell'
import BellOff from 'lucide-react/icons/bell-off'
import Ellipsis from 'lucide-react/icons/ellipsis'
import Flag from 'lucide-react/icons/flag'
import UserMinus from 'lucide-react/icons/user-minus'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { Menu, MenuItem, MenuSeparator, usePopover } from '../../../ground/ui/overlay/index.ts'

const MENU_GAP_PX = 6

export interface OverflowActions {
  /**
   * Chooses icon and text of the mute entry. Both name what a click will do, so a muted
   * conversation shows the plain bell and "Unmute".
   */
  muted: boolean
  onMute(): void
  onReport(): void
  onBlock(): void
  onUnfriend(): void
}

export function ProfileOverflow(props: OverflowActions & { isFriend: boolean }) {
  const { isFriend, muted, onMute, onReport, onBlock, onUnfriend } = props
  // Called here, outside the keyed `Menu`, so the popover's own hooks aren't reset when a change
  // of `isFriend` remounts the menu.
  const menu = usePopover('menu')
  return (
    <>
      <IconButton icon={Ellipsis} label="More options" title="More" {...menu.trigger} />
      {/* By its key, the menu takes the focus again when its entries change. */}
      <Menu
        key={String(isFriend)}
        {...menu.popover}
        aria-label="Profile options"
        placement="bottom-end"
        gap={MENU_GAP_PX}
      >
        {isFriend && (
          <>
            <MenuItem icon={muted ? Bell : BellOff} onSelect={() => onMute()}>
              {muted ? 'Unmute conversation' : 'Mute conversation'}
            </MenuItem>
            <MenuSeparator />
          </>
        )}
        <MenuItem icon={Flag} danger onSelect={() => onReport()}>
          Report
        </MenuItem>
        <MenuItem icon={Ban} danger onSelect={() => onBlock()}>
          Block
        </MenuItem>
        {isFriend && (
          <MenuItem icon={UserMinus} danger onSelect={() => onUnfriend()}>
            Remove friend
          </MenuItem>
        )}
      </Menu>
    </>
  )
}
