import { dragOutcome, PANES } from './pane-sizes.ts'
import type { Seam } from './use-pane-size.ts'

const SEAM_DRAG_THRESHOLD = 5
const DRAGGING = 'pane-dragging'

interface Drag {
  handle: HTMLElement
  /** The element that carries `--pane-w`. */
  pane: HTMLElement
  press: { pointerId: number; clientX: number }
  /** 1 where dragging right widens the pane, -1 where dragging left does. */
  direction: number
  seam(): Seam
}

/** Follows a press on a seam to its end. It paints the pane directly, and commits once, at the release. */
export function followDrag({ handle, pane, press, direction, seam }: Drag): () => void {
  const spec = PANES[seam().id]
  const startWidth = seam().width
  const listening = new AbortController()
  let dragging = false

  const outcomeAt = (x: number) =>
    dragOutcome(spec, startWidth + direction * (x - press.clientX), seam().getContainerWidth())

  const paint = (width: number) => {
    pane.style.setProperty('--pane-w', `${width}px`)
    handle.setAttribute('aria-valuenow', String(width))
  }

  const setDragging = (now: boolean) => {
    dragging = now
    handle.toggleAttribute('data-dragging', now)
    document.documentElement.classList.toggle(DRAGGING, now)
  }

  const end = () => {
    listening.abort()
    if (dragging) setDragging(false)
  }

  const cancel = () => {
    if (dragging) paint(seam().width)
    end()
  }

  const move = (event: PointerEvent) => {
    const releasedOutOfSight = !(event.buttons & 1)
    if (releasedOutOfSight) return cancel()
    if (!dragging && Math.abs(event.clientX - press.clientX) < SEAM_DRAG_THRESHOLD) return
    if (!dragging) setDragging(true)
    const outcome = outcomeAt(event.clientX)
    paint(outcome.kind === 'width' ? outcome.width : spec.min)
  }

  const release = (event: PointerEvent) => {
    if (!dragging) return end()
    const outcome = outcomeAt(event.clientX)
    const { onCollapse, commit } = seam()
    if (outcome.kind === 'collapse' && onCollapse) {
      cancel()
      return onCollapse()
    }
    const width = outcome.kind === 'width' ? outcome.width : spec.min
    paint(width)
    end()
    commit(width)
  }

  const cancelOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing) return
    event.preventDefault()
    event.stopImmediatePropagation()
    cancel()
  }

  const { signal } = listening
  handle.setPointerCapture(press.pointerId)
  handle.addEventListener('pointermove', move, { signal })
  handle.addEventListener('pointerup', release, { signal })
  handle.addEventListener('pointercancel', cancel, { signal })
  handle.addEventListener('lostpointercapture', cancel, { signal })
  window.addEventListener('keydown', cancelOnEscape, { signal, capture: true })
  return cancel
}
