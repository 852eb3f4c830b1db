// Where the hand is. What comes under it by itself once it is on its way is nothing that it was aiming at.

const PAUSE_MS = 300 // longer than a hand rests at its target, where it may still tremble
const LEAST_MOVES = 4 // what jumps to its target at once is a program
const DECISION_MS = 250 // from choosing a target until the hand moves
const TAP_MS = 600 // from choosing a target until the finger is there, which moves unseen

let [movingSince, movedAt, moves] = [0, Number.NEGATIVE_INFINITY, 0]
let [x, y] = [Number.NaN, Number.NaN]
let touches = false

export function followHand(): void {
  function move({ timeStamp, clientX, clientY }: MouseEvent) {
    if (clientX === x && clientY === y) return // the browser tells of a new layout in this way
    ;[x, y] = [clientX, clientY]
    if (timeStamp - movedAt > PAUSE_MS) [movingSince, moves] = [timeStamp, 0]
    movedAt = timeStamp
    moves++
  }
  function press({ pointerType }: PointerEvent) {
    touches = pointerType === 'touch'
  }
  const rest = () => {
    ;[movedAt, moves] = [Number.NEGATIVE_INFINITY, 0] // the next move begins anew
  }
  addEventListener('pointermove', move, true)
  addEventListener('pointerdown', press, true)
  addEventListener('pointerup', rest, true)
}

export const isFinger = (): boolean => touches

/** For a press: whether its target was chosen before that moment. */
export function wasAimedBefore(moment: number): boolean {
  if (touches) return performance.now() - moment < TAP_MS
  return moves >= LEAST_MOVES && moment > movingSince - DECISION_MS
}
