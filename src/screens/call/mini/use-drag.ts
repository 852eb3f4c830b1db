import { type MouseEvent, type PointerEvent, useRef, useState } from 'react'

const DRAG_THRESHOLD = 5
const CLICK = { ms: 250, px: 20 } // a hand may move a little while it clicks, and a slow one sees the card follow
const PRIMARY_HELD = 1

/** Lets the card follow the pointer. `onDrop` gets the height in the window at which its centre was released. */
export function useDrag(onDrop: (centreY: number) => void) {
  const press = useRef<{ x: number; y: number; at: number; centreY: number; way: number; dragging: boolean }>(null)
  const swallowClick = useRef(false)
  const [offset, setOffset] = useState<string>()

  function drop() {
    press.current = null
    setOffset(undefined)
  }

  const handlers = {
    onPointerDown({ button, clientX, clientY, currentTarget, pointerId, timeStamp }: PointerEvent) {
      drop()
      if (button !== 0) return
      currentTarget.setPointerCapture(pointerId) // a quick hand leaves the card before it drags
      const { top, height } = currentTarget.getBoundingClientRect()
      press.current = { x: clientX, y: clientY, at: timeStamp, centreY: top + height / 2, way: 0, dragging: false }
    },
    onPointerMove({ buttons, clientX, clientY, timeStamp }: PointerEvent) {
      const from = press.current
      if (!from) return
      if (!(buttons & PRIMARY_HELD)) return drop()
      const [dx, dy] = [clientX - from.x, clientY - from.y]
      from.way = Math.max(from.way, Math.hypot(dx, dy))
      const mayBeClick = timeStamp - from.at < CLICK.ms && from.way < CLICK.px
      if (!from.dragging && (mayBeClick || from.way < DRAG_THRESHOLD)) return
      from.dragging = true
      setOffset(`${dx}px ${dy}px`)
    },
    onPointerUp({ clientY }: PointerEvent) {
      const from = press.current
      drop()
      if (!from?.dragging || from.way < CLICK.px) return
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
