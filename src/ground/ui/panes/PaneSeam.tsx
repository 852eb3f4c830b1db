import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react'
import { useLatest } from '../../state/latest.ts'
import { hasCommandModifier } from '../controls/index.ts'
import { heldWidth, PANES } from './pane-sizes.ts'
import { followDrag } from './seam-drag.ts'
import type { Seam } from './use-pane-size.ts'

const SEAM_KEY_STEP = 16
const SEAM_KEY_STEP_BIG = 64
const ARROW_DIRECTION: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 }

interface PaneSeamProps {
  api: Seam
  /** The edge of the pane that the seam stands on: "end" is the right one. */
  edge: 'start' | 'end'
  label: string
  /** The pane's element id. */
  controls: string
  /** Selects the ancestor that carries `--pane-w`, where that isn't the seam's parent. */
  host?: string
}

/** The handle that resizes a pane. It goes inside the pane, which must be positioned. */
export function PaneSeam({ api, edge, label, controls, host }: PaneSeamProps) {
  const spec = PANES[api.id]
  const direction = edge === 'end' ? 1 : -1
  const latest = useLatest(api)
  const cancelDrag = useRef<() => void>(null)
  useEffect(() => () => cancelDrag.current?.(), [])

  const startDrag = (press: PointerEvent<HTMLElement>) => {
    const handle = press.currentTarget
    const pane = (host && handle.closest<HTMLElement>(host)) || handle.parentElement
    if (press.button !== 0 || !pane) return
    cancelDrag.current?.()
    cancelDrag.current = followDrag({ handle, pane, press, direction, seam: () => latest.current })
  }

  const step = (pixels: number) => {
    const width = heldWidth(spec, api.width + direction * pixels, api.getContainerWidth())
    if (width !== api.width) api.commit(width)
  }

  const resizeByKey = (event: KeyboardEvent) => {
    if (event.defaultPrevented || hasCommandModifier(event)) return
    const arrow = ARROW_DIRECTION[event.key]
    if (arrow) step(arrow * (event.shiftKey ? SEAM_KEY_STEP_BIG : SEAM_KEY_STEP))
    else if (event.key === 'Home') api.commit(spec.min)
    // Without a fixed maximum, End means "as wide as it may be", however the window changes.
    else if (event.key === 'End') api.commit(spec.max ?? Number.MAX_SAFE_INTEGER)
    else return
    event.preventDefault()
  }

  return (
    <hr
      className={`seam ${edge}`}
      tabIndex={0}
      title={`${label} — double-click to reset`}
      aria-label={label}
      aria-controls={controls}
      aria-orientation="vertical"
      aria-valuenow={api.width}
      aria-valuemin={spec.min}
      aria-valuemax={spec.max ?? api.getCap()}
      onPointerDown={startDrag}
      // A press takes no focus and selects no text.
      onMouseDown={(event) => event.preventDefault()}
      onKeyDown={resizeByKey}
      onDoubleClick={() => api.commit(spec.default)}
    />
  )
}
