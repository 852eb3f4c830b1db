import { type MouseEvent, type PointerEvent, useRef, useState } from 'react'

const DRAG_THRESHOLD = 5
const PRIMARY_HELD = 1

/** Lets the card follow the pointer. `onDrop` gets the height in the window at which its centre was released. */
export function useDrag(onDrop: (centreY: number) => void) {
  const press = useRef<{ x: number; y: number; centreY: number; dragging: boolean }>(null)
  const swallowClick = useRef(false)
  const [offset, setOffset] = useState<string>()

  function drop() {
    press.current = null
    setOffset(undefined)
  }

  const handlers = {
    onPointerDown({ button, clientX, clientY, currentTarget }: PointerEvent) {
      drop()
      if (button !== 0) return
      const { top, height } = currentTarget.getBoundingClientRect()
      press.current = { x: clientX, y: clientY, centreY: top + height / 2, dragging: false }
    },
    onPointerMove({ buttons, clientX, clientY, currentTarget, pointerId }: PointerEvent) {
      const from = press.current
      if (!from) return
      if (!(buttons & PRIMARY_HELD)) return drop()
      const [dx, dy] = [clientX - from.x, clientY - from.y]
      if (!from.dragging && Math.hypot(dx, dy) < DRAG_THRESHOLD) return
      if (!from.dragging) currentTarget.setPointerCapture(pointerId)
      from.dragging = true
      setOffset(`${dx}px ${dy}px`)
    },
    onPointerUp({ clientY }: PointerEvent) {
      const from = press.current
      drop()
      if (!from?.dragging) return
      swallowClick.current = true
      setTimeout(() => {
        swallowClick.current = false
      })
      onDrop(from.centreY + clientY - from.y)
    },
    onPointerCancel: drop,
    onClickCapture(event: MouseEvent) {
      if (swallowClick.current) event.stopPropagation()
    },
  }
  return { offset, handlers }
}
