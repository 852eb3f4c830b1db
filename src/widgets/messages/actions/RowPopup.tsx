/*
 * Draws the one popup that a row holds open, the reaction popover or the action menu, or nothing.
 * Choosing more emoji in the menu shows the full picker at the menu's own anchor, in place of the
 * menu.
 */
import { MessageActionMenu } from './MessageActionMenu.tsx'
import type { Offers } from './offers.ts'
import { ReactionPopover } from './Reactions.tsx'
import type { Popups } from './use-popups.ts'

/** Whichever of a row's popups is open. */
export function RowPopup({ offers, popups }: { offers: Offers; popups: Popups }) {
  const { menu, reaction } = popups
  if (reaction) return <ReactionPopover popup={reaction} popups={popups} offers={offers} />
  if (!menu) return null
  return (
    <MessageActionMenu
      {...offers}
      id={popups.id}
      anchor={menu.anchor}
      placement={menu.more ? 'bottom-end' : undefined}
      onMoreEmoji={() => popups.show({ kind: 'full', from: 'menu', anchor: menu.anchor, kbd: false })}
      onClose={popups.close}
    />
  )
}
