import {
  autoUpdate,
  flip,
  hide,
  type Middleware,
  type MiddlewareState,
  offset,
  type Placement,
  type ReferenceType,
  shift,
  size,
  useFloating,
} from '@floating-ui/react-dom'
import { type CSSProperties, useLayoutEffect, useMemo } from 'react'
import { useStable } from '../../state/latest.ts'
import { type Anchor, isPoint, referenceOf } from './anchor.ts'
import { endAll, listen } from './events.ts'

const POPOVER_PAD = 8

function viewportPadding({ elements }: MiddlewareState) {
  const page = elements.floating.ownerDocument.documentElement
  const titleBar = Number.parseFloat(getComputedStyle(page).getPropertyValue('--titlebar-h')) || 0
  return { top: titleBar + POPOVER_PAD, right: POPOVER_PAD, bottom: POPOVER_PAD, left: POPOVER_PAD }
}

const wholePixels = (length: number) => `${Math.max(0, Math.floor(length))}px`

const STEPS_AFTER_OFFSET: Middleware[] = [
  flip((state) => ({
    crossAxis: false,
    flipAlignment: false,
    // Above or below, the room is that of the anchor's own scrolling pane; beside it, that of the window.
    ...(/^(top|bottom)/.test(state.initialPlacement)
      ? { altBoundary: true, padding: POPOVER_PAD }
      : { padding: viewportPadding(state) }),
  })),
  shift((state) => ({ padding: viewportPadding(state) })),
  size((state) => ({
    padding: viewportPadding(state),
    apply({ availableWidth, availableHeight, rects, elements: { floating } }) {
      floating.style.setProperty('--popover-max-w', wholePixels(availableWidth))
      floating.style.setProperty('--popover-max-h', wholePixels(availableHeight))
      floating.style.setProperty('--popover-anchor-w', `${Math.round(rects.reference.width)}px`)
    },
  })),
  hide({ padding: -1 }), // a point on the very edge of its pane is still in view
]

interface PlacementOptions {
  anchor: Anchor
  placement: Placement
  gap: number
  onAnchorGone(): void
}

/** Keeps a popover beside its anchor and inside the window, by `left` and `top`: its entry animation scales it. */
export function usePlacement({ anchor, placement, gap, onAnchorGone }: PlacementOptions) {
  const reference = useMemo(() => referenceOf(anchor), [anchor])
  const checkAnchor = useStable(() => {
    if (!isPoint(anchor) && !anchor.isConnected) onAnchorGone()
  })
  useLayoutEffect(checkAnchor)

  const follow = useStable((target: ReferenceType, popover: HTMLElement, update: () => void) => {
    const refresh = () => {
      checkAnchor()
      update()
    }
    // While a dialog pops in, its popovers' coordinates are relative to it; afterwards to the window.
    return endAll(autoUpdate(target, popover, refresh), listen(popover.ownerDocument, 'animationend', refresh))
  })

  const floating = useFloating({
    strategy: 'fixed',
    transform: false,
    placement,
    middleware: [offset(gap), ...STEPS_AFTER_OFFSET],
    elements: { reference },
    whileElementsMounted: follow,
  })

  const style: CSSProperties = {
    ...floating.floatingStyles,
    ...(!floating.isPositioned && { opacity: 0, pointerEvents: 'none' }),
    ...(floating.middlewareData.hide?.referenceHidden && { visibility: 'hidden' }),
  }
  return {
    element: floating.refs.floating,
    setElement: floating.refs.setFloating,
    mounted: floating.elements.floating,
    placed: floating.isPositioned,
    placement: floating.placement,
    style,
  }
}
