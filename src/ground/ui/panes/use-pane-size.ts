import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { loadPanePrefs, type PaneId, savePanePref } from '../../prefs/index.ts'
import { useStable } from '../../state/latest.ts'
import { effectiveWidth, heldWidth, PANES } from './pane-sizes.ts'

/** What a `PaneSeam` needs of its pane. */
export interface Seam {
  id: PaneId
  width: number
  getCap(): number
  getContainerWidth(): number | null
  commit(width: number): void
  onCollapse?(): void
}

interface PaneOptions {
  /** Measure the container's parent instead. */
  parent?: boolean
  onCollapse?(): void
  /** False while the pane is closed: its width then stays as it is. */
  enabled?: boolean
}

/**
 * The width to draw a pane at, null while it doesn't fit. The chosen width is kept apart from the drawn one, so a pane
 * that a small window narrowed grows back with the window.
 */
export function usePaneSize(
  id: PaneId,
  container: RefObject<HTMLElement | null>,
  { parent = false, onCollapse, enabled = true }: PaneOptions = {},
): { width: number | null; seam: Seam | null } {
  const spec = PANES[id]
  const [chosen, setChosen] = useState(() => loadPanePrefs()[id]?.w ?? spec.default)
  const [width, setWidth] = useState(() => (spec.squeezes ? null : effectiveWidth(spec, chosen, null)))
  // Not state: resizing the window redraws the pane's owner only when the pane's own width changes.
  const measured = useRef<number | null>(null)

  useWidthOf(container, { parent, atOnce: spec.squeezes }, (containerWidth) => {
    const hidden = containerWidth === 0 && measured.current
    if (hidden) return
    measured.current = containerWidth
    if (enabled) setWidth(effectiveWidth(spec, chosen, containerWidth))
  })

  useLayoutEffect(() => {
    if (enabled && measured.current !== null) setWidth(effectiveWidth(spec, chosen, measured.current))
  }, [enabled, spec, chosen])

  const commit = useStable((next: number) => {
    setChosen(next)
    setWidth(effectiveWidth(spec, next, measured.current))
    savePanePref(id, { w: next })
  })

  return useMemo(() => {
    if (width === null) return { width, seam: null }
    const seam: Seam = {
      id,
      width,
      commit,
      getCap: () => heldWidth(spec, Number.POSITIVE_INFINITY, measured.current),
      getContainerWidth: () => measured.current,
      onCollapse: spec.collapses ? onCollapse : undefined,
    }
    return { width, seam }
  }, [id, spec, width, commit, onCollapse])
}

interface WidthOptions {
  parent: boolean
  /**
   * Measure before the observer does, which is just before the next paint. That lays out a page which is still being
   * drawn, so only what can't be drawn without the width asks for it.
   */
  atOnce: boolean
}

function useWidthOf(
  container: RefObject<HTMLElement | null>,
  { parent, atOnce }: WidthOptions,
  onWidth: (width: number) => void,
) {
  const report = useStable(onWidth)
  const watched = useRef<{ element: HTMLElement; observer: ResizeObserver }>(undefined)

  // The container can be drawn at any time; and when it is an ancestor, its ref is set only after our layout effects.
  const follow = () => {
    const element = parent ? container.current?.parentElement : container.current
    if (element === watched.current?.element) return
    watched.current?.observer.disconnect()
    watched.current = undefined
    if (!element) return
    const measure = () => report(Math.round(element.getBoundingClientRect().width))
    if (atOnce) measure()
    // Otherwise a new width would miss the paint that follows.
    watched.current = { element, observer: new ResizeObserver(() => flushSync(measure)) }
    watched.current.observer.observe(element)
  }
  useLayoutEffect(follow)
  useEffect(follow)
  useEffect(
    () => () => {
      watched.current?.observer.disconnect()
      watched.current = undefined
    },
    [],
  )
}
