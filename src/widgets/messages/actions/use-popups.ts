import { type MouseEvent, useId, useState } from 'react'
import { type Anchor, contextPoint, popoverTriggerAria } from '../../../ground/ui/overlay/index.ts'

export interface ReactionPopup {
  kind: 'quick' | 'full'
  from: 'pill' | 'chip' | 'menu'
  anchor: Anchor
  /** The keyboard opened it. */
  kbd: boolean
}

/** `more`: opened from the toolbar, not by a right-click. */
type Popup = ReactionPopup | { kind: 'menu'; anchor: Anchor; more: boolean }

export type Popups = ReturnType<typeof usePopups>

/** A row's reaction popover and its menu, of which one at most is open. */
export function usePopups({ available, canReact }: { available: boolean; canReact: boolean }) {
  const id = useId()
  const [held, show] = useState<Popup | null>(null)
  const open = available && (canReact || held?.kind === 'menu') ? held : null
  if (open !== held) show(null)

  const menu = open?.kind === 'menu' ? open : null
  const reaction = open?.kind === 'menu' ? null : open

  return {
    id,
    menu,
    reaction,
    show,
    /** The click that closes one popup may already have opened the next. */
    close: () => show((latest) => (latest === open ? null : latest)),
    openMenuAt(event: MouseEvent) {
      event.preventDefault()
      show({ kind: 'menu', anchor: contextPoint(event), more: false })
    },
    moreTrigger: {
      ...popoverTriggerAria(id, menu?.more === true, 'menu'),
      onClick: ({ currentTarget: anchor }: MouseEvent) =>
        show(menu?.more ? null : { kind: 'menu', anchor, more: true }),
    },
    stripTrigger: (from: 'pill' | 'chip') => ({
      ...popoverTriggerAria(id, reaction?.from === from),
      onClick: ({ currentTarget: anchor, detail }: MouseEvent) =>
        show(reaction?.anchor === anchor ? null : { kind: 'quick', from, anchor, kbd: detail === 0 }),
    }),
  }
}
