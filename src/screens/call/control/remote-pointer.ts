import type { ControlInputFrame } from '../../../../shared/frames/control.ts'
import type { PicturePoint, Point } from './picture-point.ts'

export type SendFrame = (frame: ControlInputFrame) => boolean

/** The page counts left, middle, right; frames count left, right, middle. */
const BUTTON_MAP = [0, 2, 1]
/** For each of the frames' buttons, its bit in an event's `buttons`. */
const BUTTON_BITS = [1, 2, 4]
const WHEEL_UNITS_PER_PIXEL = 120 / 100

/** The other machine's mouse. A button counts as down until its release has been sent. */
export function createRemotePointer(send: SendFrame) {
  const downButtons = new Set<number>()
  let lastPoint: Point | undefined
  let moveFrame: number | undefined

  function press(b: number, point: Point) {
    downButtons.add(b)
    lastPoint = point
    send({ t: 'btn', b, down: true, ...point })
  }

  function release(b: number, point = lastPoint) {
    if (downButtons.has(b) && point && send({ t: 'btn', b, down: false, ...point })) downButtons.delete(b)
  }

  function sendMove() {
    moveFrame = undefined
    if (lastPoint) send({ t: 'move', ...lastPoint })
  }

  function cancelMove() {
    if (moveFrame !== undefined) cancelAnimationFrame(moveFrame)
    moveFrame = undefined
  }

  return {
    cancelMove,

    /** A second button, and a release outside the window, show only in the `buttons` of a move. */
    move(point: PicturePoint, buttons: number) {
      BUTTON_BITS.forEach((bit, b) => {
        if (!(buttons & bit)) release(b, point?.clamped)
        else if (point?.onPicture && !downButtons.has(b)) press(b, point.clamped)
      })
      if (!point?.onPicture) return
      lastPoint = point.clamped
      moveFrame ??= requestAnimationFrame(sendMove)
    },
    press: (button: number, point: Point) => press(BUTTON_MAP[button] ?? 0, point),
    release: (button: number, point?: Point) => release(BUTTON_MAP[button] ?? 0, point),
    releaseAll() {
      for (const b of [...downButtons]) release(b)
    },
    wheel({ deltaX, deltaY }: { deltaX: number; deltaY: number }) {
      const [dy, dx] = [Math.round((0 - deltaY) * WHEEL_UNITS_PER_PIXEL), Math.round(deltaX * WHEEL_UNITS_PER_PIXEL)]
      if (dy !== 0 || dx !== 0) send({ t: 'wheel', dy, dx })
    },
  }
}
