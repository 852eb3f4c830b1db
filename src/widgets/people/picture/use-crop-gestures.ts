/*
 * Translates pointer, keyboard and wheel input into changes of the crop view. Movement arrives in
 * screen pixels and is scaled to picture pixels with the current square, while the limits are left
 * to `panCropView` and `zoomCropView`. The returned props, `ref` included, all belong on one
 * element: its width sets the scale, and the wheel listener is attached to it directly.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react'
import { useStable } from '../../../ground/state/latest.ts'
import { type CropView, cropRectFor, type Extent, panCropView, zoomCropView } from './crop.ts'

/**
 * Used for the scale only when the element has no width to measure.
 */
const STAGE_PX = 288
const NUDGE_PX = 8
const NUDGE_FAST = 5
const WHEEL_STEP = 1.07

const ARROWS: Partial<Record<string, [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}
const ZOOM_KEY_STEPS: Partial<Record<string, number>> = { '+': 3, '=': 3, '-': -3 }

/** Returns the props of the stage on which the picture is dragged and zoomed. */
export function useCropGestures(
  source: Extent,
  busy: boolean,
  setView: (change: (view: CropView) => CropView) => void,
) {
  const ref = useRef<HTMLDivElement>(null)
  const grip = useRef<{ x: number; y: number }>(null)

  /** In screen pixels. */
  function moveCrop(dx: number, dy: number) {
    const stagePx = ref.current?.clientWidth || STAGE_PX
    // The updater form matters: several moves may arrive before the next render, and each must
    // build on the one before.
    setView((view) => {
      // The stage shows exactly one square. If that is 600 picture pixels on 288 screen pixels, a
      // nudge of 40 moves it by about 83.
      const scale = cropRectFor(source, view).size / stagePx
      return panCropView(source, view, dx * scale, dy * scale)
    })
  }

  // Steps multiply, so three in and three out lead back to the same zoom unless a limit was hit.
  const zoomBy = (steps: number) => setView((view) => zoomCropView(source, view, view.zoom * WHEEL_STEP ** steps))

  // React's own wheel listener is passive, and couldn't keep the page from scrolling.
  const onWheel = useStable((event: WheelEvent) => {
    // Comes before the `busy` check, so the page doesn't scroll under the pointer during an upload
    // either.
    event.preventDefault()
    if (!busy) zoomBy(-event.deltaY / 100)
  })
  useEffect(() => {
    const stage = ref.current
    stage?.addEventListener('wheel', onWheel, { passive: false })
    return () => stage?.removeEventListener('wheel', onWheel)
  }, [onWheel])

  return {
    ref,
    onPointerDown({ button, currentTarget, pointerId, clientX: x, clientY: y }: PointerEvent) {
      if (busy || button !== 0) return
      // With the pointer captured, a drag goes on when it leaves the stage, and its end is
      // reported by `onLostPointerCapture`.
      currentTarget.setPointerCapture(pointerId)
      grip.current = { x, y }
    },
    onPointerMove({ clientX: x, clientY: y }: PointerEvent) {
      if (!grip.current) return
      // Old minus new: dragging to the right moves the square left, so the picture follows the
      // hand. Arrow keys move the square itself.
      moveCrop(grip.current.x - x, grip.current.y - y)
      grip.current = { x, y }
    },
    onLostPointerCapture() {
      grip.current = null
    },
    onKeyDown(event: KeyboardEvent) {
      const arrow = ARROWS[event.key]
      const steps = ZOOM_KEY_STEPS[event.key]
      // Combinations with Ctrl, Meta or Alt are left to the browser, such as its own page zoom.
      // Shift is let through, as it speeds up the arrows.
      if (busy || event.ctrlKey || event.metaKey || event.altKey || !(arrow || steps)) return
      event.preventDefault()
      const px = NUDGE_PX * (event.shiftKey ? NUDGE_FAST : 1)
      if (arrow) moveCrop(arrow[0] * px, arrow[1] * px)
      if (steps) zoomBy(steps)
    },
  }
}
