import { useLayoutEffect, useMemo, useRef } from 'react'
import { useStable } from '../../state/latest.ts'
import { type Anchor, anchorElement } from './anchor.ts'
import { canTakeFocusBack, giveFocusBack } from './focus.ts'

/**
 * Hands the focus back when a popover closes around it: a menu always, any other popover only after keyboard use.
 * `surfaces` are the popover and those opened from it.
 */
export function useFocusReturn(anchor: Anchor, surfaces: ReadonlySet<Element>, always: boolean) {
  const page = anchorElement(anchor)?.ownerDocument ?? document
  const isInside = (element: Element | null) => [...surfaces].some((surface) => surface.contains(element))

  // Read while drawing: by the first effect, a field inside may have taken the focus.
  const given = useMemo(() => ({ anchor, focused: page.activeElement }), [anchor, page])
  const opener = useRef(given.focused)
  if (given.focused?.isConnected && !isInside(given.focused)) opener.current = given.focused

  const handBack = useStable(() => {
    const heir = [opener.current, anchorElement(anchor)].find(canTakeFocusBack)
    if (isInside(page.activeElement)) giveFocusBack(heir, { preventScroll: true })
  })

  const byKeyboard = useRef(false)
  useLayoutEffect(
    () => () => {
      if (always || byKeyboard.current) handBack()
    },
    [always, handBack],
  )

  const noteInput = (keyboard: boolean) => {
    byKeyboard.current = keyboard
  }
  return { handBack, noteInput }
}
