import { useEffect, useRef } from 'react'

/** Scrolls the element into view whenever there is news: the button that brought it may be far away. */
export function useShownOn(news: unknown) {
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (news) box.current?.scrollIntoView({ block: 'nearest' })
  }, [news])
  return box
}
