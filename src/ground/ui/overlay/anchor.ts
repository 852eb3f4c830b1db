import type { ReferenceType } from '@floating-ui/react-dom'

/** A point relative to the top left corner of `within` (else of the window), so that it follows a scrolling row. */
export interface PointAnchor {
  kind: 'point'
  within: Element | null
  dx: number
  dy: number
}

export type Anchor = Element | PointAnchor

const cornerOf = (within: Element | null) => within?.getBoundingClientRect() ?? { left: 0, top: 0 }

/** `x` and `y` are window coordinates. */
export function pointAnchor(x: number, y: number, within: Element | null = null): PointAnchor {
  const { left, top } = cornerOf(within)
  return { kind: 'point', within, dx: x - left, dy: y - top }
}

export const isPoint = (anchor: Anchor): anchor is PointAnchor => 'kind' in anchor && anchor.kind === 'point'

export const anchorElement = (anchor: Anchor): Element | null => (isPoint(anchor) ? anchor.within : anchor)

/** What the popover is measured against. A point whose container has left the page stays where it was last. */
export function referenceOf(anchor: Anchor): ReferenceType {
  if (!isPoint(anchor)) return anchor
  const { within, dx, dy } = anchor
  let corner = cornerOf(within)
  return {
    get contextElement() {
      return within?.isConnected ? within : undefined
    },
    getBoundingClientRect() {
      if (within?.isConnected) corner = cornerOf(within)
      return new DOMRect(corner.left + dx, corner.top + dy, 0, 0)
    },
  }
}

/** Where a popover is drawn: inside its dialog's focus trap, and never behind an element in full screen. */
export function homeOf(anchor: Anchor): Element {
  const element = anchorElement(anchor)
  const { fullscreenElement, body } = element?.ownerDocument ?? document
  if (!element) return fullscreenElement ?? body
  const dialog = element.closest('[aria-modal="true"]')
  if (!fullscreenElement?.contains(element)) return dialog ?? body
  return dialog && fullscreenElement.contains(dialog) ? dialog : fullscreenElement
}
