// The animated pictures on the screen share what a window can draw. One for which too little is left stands still until
// others leave the screen.
import { type RefObject, useEffect, useState, useSyncExternalStore } from 'react'
import { createStore } from '../../../ground/state/store.ts'

const MAX_MOVING_PIXELS = 2 ** 23 // four recordings of a screen, or dozens of usual GIFs
/** What moves holds up the frame that shows it until it is decoded, so larger ones wait until their turn is known. */
const MAX_UNCOUNTED_PIXELS = MAX_MOVING_PIXELS / 4

/** Their pixels, in the order in which they came onto the screen. */
const onScreen = createStore<ReadonlyMap<symbol, number>>(new Map())

/** What those that came before leave over. A picture that isn't on the screen yet has no turn. */
function pixelsLeftFor(id: symbol): number {
  let left = MAX_MOVING_PIXELS
  for (const [each, pixels] of onScreen.get()) {
    if (each === id) return left
    if (pixels <= left) left -= pixels
  }
  return MAX_UNCOUNTED_PIXELS
}

/** Calls `enter` whenever the element comes onto the screen, and what that returned when it leaves. */
export function whileOnScreen(element: Element, enter: () => () => void): () => void {
  let leave: (() => void) | undefined
  const observer = new IntersectionObserver((changes) => {
    leave?.()
    leave = changes.at(-1)?.isIntersecting ? enter() : undefined
  })
  observer.observe(element)
  return () => {
    observer.disconnect()
    leave?.()
  }
}

/** Whether the picture in this element may move now. One that stands still has no pixels to count. */
export function useMayMove(element: RefObject<Element | null>, pixels: number): boolean {
  const [id] = useState(() => Symbol())
  useEffect(() => {
    if (!element.current || pixels === 0) return
    return whileOnScreen(element.current, () => {
      onScreen.update((pictures) => new Map([...pictures, [id, pixels]]))
      return () => onScreen.update((pictures) => new Map([...pictures].filter(([each]) => each !== id)))
    })
  }, [element, id, pixels])
  return useSyncExternalStore(onScreen.subscribe, () => pixels <= pixelsLeftFor(id))
}
