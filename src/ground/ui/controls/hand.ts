// Where the hand is. What comes under it by itself while it is on its way is nothing that it was aiming at.

const STROKE_MS = 100 // between two moves of a mouse on its way

let [movingSince, movedAt] = [0, Number.NEGATIVE_INFINITY]
let touches = false

export function followHand(): void {
  function move() {
    const now = performance.now()
    if (now - movedAt > STROKE_MS) movingSince = now
    movedAt = now
  }
  function press({ pointerType }: PointerEvent) {
    touches = pointerType === 'touch'
  }
  const rest = () => {
    movedAt = Number.NEGATIVE_INFINITY
  }
  addEventListener('pointermove', move, true)
  addEventListener('pointerdown', press, true)
  addEventListener('pointerup', rest, true)
}

/** Whether the last press was a finger's, which is on its way without a sign of it. */
export const isFinger = (): boolean => touches

/** Whether the mouse was on its way at that moment, which has just been. */
export const wasMouseMoving = (at: number): boolean => movingSince <= at && at - movedAt < STROKE_MS
