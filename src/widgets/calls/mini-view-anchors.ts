import { type RefObject, useLayoutEffect } from 'react'
import { createStore } from '../../ground/state/store.ts'

/** The mini view of a call stands over one of these. */
const anchors = createStore<readonly Element[]>([])

/** Returns the function that removes the element again. */
export function registerMiniViewAnchor(element: Element): () => void {
  anchors.update((all) => [...all, element])
  return () => anchors.update((all) => all.filter((other) => other !== element))
}

/** For an element that stands as long as its component. */
export const useMiniViewAnchor = (element: RefObject<Element | null>) =>
  useLayoutEffect(() => (element.current ? registerMiniViewAnchor(element.current) : undefined), [element])

export const subscribeMiniViewAnchors = anchors.subscribe

export const visibleMiniViewAnchor = (): Element | null =>
  anchors.get().find((anchor) => anchor.getClientRects().length > 0) ?? null
