// The animated pictures on the screen share what a window can draw. One for which too little is left stands still until
// others leave the screen.
import { type RefObject, useEffect, useState, useSyncExternalStore } from 'react'
import { createStore } from '../../../ground/state/store.ts'

const MAX_MOVING_PIXELS = 2 ** 23 // four recordings of a screen, or dozens of usual GIFs

/** Their pixels, in the order in which they came onto the screen. */
const onScreen = createStore<ReadonlyMap<symbol, number>>(new Map())

/** What those that came before leave over; everything for a picture that isn't on the screen yet. */
function pixelsLeftFor(id: symbol): number {
  let left = MAX_MOVING_PIXELS
  for (const [each, pixels] of onScreen.get()) {
    if (each === id) return left
    if (pixels <= left) left -= pixels
  }
  return MAX_MOVING_PIXELS
}

function leave(id: symbol) {
  onScreen.update((pictures) => {
    if (!pictures.has(id)) return pictures
    return new Map([...pictures].filter(([each]) => each !== id))
  })
}

/** Whether the picture in this element may move now. One that stands still has no pixels to count. */
export function useMayMove(element: RefObject<Element | null>, pixels: number): boolean {
  const [id] = useState(() => Symbol())
  useEffect(() => {
    if (!element.current || pixels === 0) return
    const observer = new IntersectionObserver((changes) => {
      if (!changes.at(-1)?.isIntersecting) return leave(id)
      onScreen.update((pictures) => new Map([...pictures, [id, pixels]]))
    })
    observer.observe(element.current)
    return () => {
      observer.disconnect()
      leave(id)
    }
  }, [element, id, pixels])
  return useSyncExternalStore(onScreen.subscribe, () => pixels <= pixelsLeftFor(id))
}
