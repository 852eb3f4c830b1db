import { autoUpdate, hide, offset, shift, useFloating } from '@floating-ui/react-dom'
import { type FocusEvent, type PointerEvent, useState } from 'react'
import { Layer } from '../../../ground/ui/overlay/index.ts'

const MIDDLEWARE = [offset(12), shift({ padding: 8 }), hide()]

interface Icon {
  key: string
  element: Element
}

/** Which of the rail's icons is to be labelled: the one under the pointer, else the one with the keyboard's focus. */
export function useFlyoutIcon() {
  const [hovered, setHovered] = useState<Icon | null>(null)
  const [focused, setFocused] = useState<Icon | null>(null)

  const eventsOf = (key: string) => {
    const forget = (icon: Icon | null) => (icon?.key === key ? null : icon)
    return {
      onPointerEnter: ({ currentTarget: element }: PointerEvent) => setHovered({ key, element }),
      onPointerLeave: () => setHovered(forget),
      onFocus: ({ currentTarget: element }: FocusEvent) =>
        setFocused(element.matches(':focus-visible') ? { key, element } : null),
      onBlur: () => setFocused(forget),
    }
  }
  // An icon that is removed fires no leave or blur event.
  return { icon: [hovered, focused].find((icon) => icon?.element.isConnected), eventsOf }
}

/** An icon's label, hidden from screen readers: the icon carries its own name. */
export function RailFlyout({ anchor, label }: { anchor: Element; label: string }) {
  const { refs, floatingStyles, middlewareData } = useFloating({
    elements: { reference: anchor },
    placement: 'right',
    strategy: 'fixed',
    middleware: MIDDLEWARE,
    whileElementsMounted: autoUpdate,
  })
  const visibility = middlewareData.hide?.referenceHidden ? 'hidden' : undefined
  return (
    <Layer>
      <div ref={refs.setFloating} className="tooltip" style={{ ...floatingStyles, visibility }} aria-hidden>
        {label}
      </div>
    </Layer>
  )
}
