import { type MouseEvent, useCallback, useId, useState } from 'react'
import { type PointAnchor, pointAnchor } from './anchor.ts'
import { happenedInside } from './events.ts'

type PopupKind = 'dialog' | 'menu'

/** Selects the trigger of an open popover. A page that finds one inside itself leaves Escape to that popover. */
export const OPEN_POPOVER_TRIGGER = '[aria-haspopup][aria-expanded="true"]'

export const popoverTriggerAria = (id: string, open: boolean, kind: PopupKind = 'dialog') => ({
  'aria-haspopup': kind,
  'aria-expanded': open,
  'aria-controls': open ? id : undefined,
})

/** A popover that its button toggles: `<Button {...menu.trigger}>` and `<Menu {...menu.popover}>`. */
export function usePopover(kind: PopupKind = 'dialog') {
  const id = useId()
  const [anchor, setAnchor] = useState<Element | null>(null)
  const close = useCallback(() => setAnchor(null), [])
  const isOpen = anchor !== null
  const toggle = ({ currentTarget }: MouseEvent) => setAnchor(isOpen ? null : currentTarget)
  return {
    isOpen,
    close,
    trigger: { ...popoverTriggerAria(id, isOpen, kind), onClick: toggle },
    popover: { id, anchor, onClose: close },
  }
}

const RIGHT_BUTTON = 2

/** At the pointer; from the keyboard, at the middle of the row's bottom edge. */
export function contextPoint({ button, ctrlKey, clientX, clientY, currentTarget: row }: MouseEvent): PointAnchor {
  if (button === RIGHT_BUTTON || ctrlKey) return pointAnchor(clientX, clientY, row)
  const { left, width, bottom } = row.getBoundingClientRect()
  return pointAnchor(left + width / 2, bottom, row)
}

/** A row's right-click menu: `<li onContextMenu={menu.open}>` and `<ContextMenu {...menu.popover}>`. */
export function useContextMenu() {
  const [anchor, setAnchor] = useState<PointAnchor | null>(null)
  const close = useCallback(() => setAnchor(null), [])
  const open = useCallback((event: MouseEvent) => {
    // Something in the row may have a menu of its own, and a dialog that the row drew is not the row.
    if (event.defaultPrevented || !happenedInside(event)) return
    event.preventDefault()
    setAnchor(contextPoint(event))
  }, [])
  return { isOpen: anchor !== null, open, close, popover: { anchor, onClose: close } }
}
