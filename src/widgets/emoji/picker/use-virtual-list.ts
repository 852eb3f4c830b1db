import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { patched } from '../../../ground/state/records.ts'
import { DEFAULT_GEOMETRY, layOut, measureGeometry, type Section, viewAt } from './layout.ts'

type List = RefObject<HTMLElement | null>

/** Measured before the first paint, and whenever the list changes its size. */
function useGeometry(list: List) {
  const [geometry, setGeometry] = useState(DEFAULT_GEOMETRY)
  useLayoutEffect(() => {
    const element = list.current
    if (!element) return
    const measure = () => {
      const measured = measureGeometry(element)
      if (measured) setGeometry((held) => patched(held, measured))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [list])
  return geometry
}

/** At most once in a frame. */
function useOnScroll(list: List, onScroll: () => void) {
  useEffect(() => {
    const element = list.current
    let frame = 0
    const schedule = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0
        onScroll()
      })
    }
    element?.addEventListener('scroll', schedule, { passive: true })
    return () => {
      element?.removeEventListener('scroll', schedule)
      cancelAnimationFrame(frame)
    }
  }, [list, onScroll])
}

/** The rows of the sections that are near the visible part of the list. New results are shown from their top. */
export function useVirtualList(list: List, sections: readonly Section[], searching: boolean) {
  const geometry = useGeometry(list)
  const layout = useMemo(() => layOut(sections, geometry), [sections, geometry])
  const [view, setView] = useState(() => viewAt(layout, 0, 0))
  /** A section asked for during a search: the list goes there once it is laid out again. */
  const pendingKey = useRef<number>(null)

  const follow = useCallback(() => {
    if (!list.current) return
    const next = viewAt(layout, list.current.scrollTop, list.current.clientHeight)
    setView((held) => patched(held, next))
  }, [list, layout])
  useOnScroll(list, follow)

  const settle = useCallback(() => {
    const key = pendingKey.current
    pendingKey.current = null
    if (list.current && searching) list.current.scrollTop = 0
    else if (list.current && key !== null) list.current.scrollTop = layout.sectionTops.get(key) ?? 0
    follow()
  }, [list, layout, searching, follow])
  useLayoutEffect(settle, [settle])

  const showSection = (key: number) => {
    pendingKey.current = key
    if (!searching) settle()
  }
  const rows = useMemo(() => layout.rows.slice(view.start, view.end), [layout, view.start, view.end])
  return { rows, height: layout.height, activeKey: view.activeKey, showSection }
}
