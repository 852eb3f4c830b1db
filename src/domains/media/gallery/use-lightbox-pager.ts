/*
 * Keeps the lightbox's place in a list that may still grow at its end. While more may come, the
 * index is held within the list, and a step past the last picture is remembered until the list
 * grows or loading stops; a complete list wraps around. `usePrefetch` asks for pictures before the
 * end is reached.
 */
import { useEffect, useRef, useState } from 'react'

const LIGHTBOX_PREFETCH_WITHIN = 3

/** How the lightbox gets past the last picture that its host holds. */
export interface OlderPictures {
  hasMore: boolean
  loading: boolean
  failed: boolean
  prefetch(): void
  fetchMore(): void
}

export type LightboxPager = ReturnType<typeof useLightboxPager>

function usePrefetch(index: number, length: number, more: OlderPictures | undefined) {
  // Allows one request per length, so a prefetch that brings nothing isn't repeated on every
  // render.
  const askedAtLength = useRef(0)
  useEffect(() => {
    const isNearEnd = index >= length - LIGHTBOX_PREFETCH_WITHIN
    if (!more?.hasMore || more.loading || !isNearEnd || askedAtLength.current === length) return
    askedAtLength.current = length
    more.prefetch()
  })
}

/** Goes round a complete list, and forward into older pictures while more may come. */
export function useLightboxPager(length: number, startIndex: number, more?: OlderPictures) {
  const [place, setPlace] = useState({ index: startIndex, wantsNext: false })
  const open = more?.hasMore ?? false
  const loading = more?.loading ?? false
  const last = Math.max(0, length - 1)
  const index = open ? Math.min(place.index, last) : place.index % (last + 1)

  // Set during render; clearing `wantsNext` keeps this from looping. If no picture came, the index
  // stays on the last one.
  if (place.wantsNext && (index < last || !open || !loading)) {
    setPlace({ index: Math.min(index + 1, last), wantsNext: false })
  }
  usePrefetch(index, length, more)

  function go(delta: -1 | 1) {
    if (length === 0) return
    const target = index + delta
    const wantsNext = open && target > last
    // The fetch must show as `loading` by the next render, or the waiting step is dropped there.
    if (wantsNext) more?.fetchMore()
    // Adding `length` keeps a step back from 0 positive: in a list of 5, (-1 + 5) % 5 is 4.
    setPlace({ index: open ? Math.min(Math.max(target, 0), last) : (target + length) % length, wantsNext })
  }

  return {
    index,
    go,
    open,
    canPrev: open ? index > 0 : length > 1,
    canNext: open || length > 1,
    waiting: place.wantsNext && loading,
    failedAtEnd: open && more?.failed === true && !loading && index === last,
  }
}
