// Where the hand is. What comes under it by itself once it is on its way is nothing that it was aiming at.

const PAUSE_MS = 300 // longer than a hand rests at its target, where it may still tremble
const LEG_PX = 20 // further than it trembles
const REACH_PX = 100 // further than one wiggles to find the pointer
const OVERSHOOT = 1 / 3 // of the way to the target, at most, that a quick hand goes too far
const LEAST_MOVES = 4 // what jumps to its target at once is a program
const DECISION_MS = 350 // from choosing a target until the hand moves, or has visibly turned
const UNSEEN_WAY_MS = 400 // of a hand that comes from outside the window, or from the keyboard
const FROM_KEYS_MS = 1500 // from the last key until the mouse moves
const WRITES = /^(.|Enter|Backspace|Delete)$/su
const TAP_MS = 600 // from choosing a target until the finger is there, which moves unseen

let [movingSince, movedAt, moves] = [0, Number.NEGATIVE_INFINITY, 0]
let [x, y] = [Number.NaN, Number.NaN]
let leg = { x, y, wayX: 0, wayY: 0 }
/** Where the hand set out for its target, and where it has turned back since. */
let start = { x, y }
let turn: { x: number; y: number; at: number } | null = null
let isOutside = false
let [keyedAt, wroteAt] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY]
let beginsWithJump = false
let isHand = false
let touches = false

const distance = (from: { x: number; y: number }, to: { x: number; y: number }) =>
  Math.hypot(to.x - from.x, to.y - from.y)

function followTurns(now: number) {
  const [wayX, wayY] = [x - leg.x, y - leg.y]
  if (Math.hypot(wayX, wayY) < LEG_PX) return
  if (wayX * leg.wayX + wayY * leg.wayY < 0) turn = { x: leg.x, y: leg.y, at: now }
  leg = { x, y, wayX, wayY }
}

function setOut(from: typeof start, at: number) {
  start = from
  turn = null
  movingSince = at
}

/** Whether the hand has turned to another target, having seen something. A shorter way back belongs to the last one. */
function hasNewTarget(): boolean {
  const way = turn ? distance(start, turn) : 0
  return turn !== null && way > REACH_PX && distance(turn, { x, y }) > way * OVERSHOOT
}

export function followHand(): void {
  function move({ timeStamp, clientX, clientY }: MouseEvent) {
    if (clientX === x && clientY === y) return // the browser tells of a new layout in this way
    const isPaused = timeStamp - movedAt > PAUSE_MS
    if (isPaused) moves = 0
    if (moves === 0) beginsWithJump = Math.hypot(clientX - x, clientY - y) > LEG_PX
    ;[x, y] = [clientX, clientY]
    followTurns(timeStamp)
    const wasAway = isOutside || timeStamp - keyedAt < FROM_KEYS_MS
    if (isPaused) setOut({ x, y }, wasAway ? timeStamp - UNSEEN_WAY_MS : timeStamp)
    else if (turn && hasNewTarget()) setOut(turn, turn.at)
    isOutside = false
    movedAt = timeStamp
    moves++
    if (moves >= LEAST_MOVES) isHand = true
  }
  /** A busy page gets the whole way as one event. */
  function moveAll(event: PointerEvent) {
    const parts = event.getCoalescedEvents?.() ?? []
    for (const part of parts.length > 0 ? parts : [event]) move(part)
  }
  function press({ pointerType }: PointerEvent) {
    touches = pointerType === 'touch'
  }
  function noteKey({ timeStamp, key, repeat }: KeyboardEvent) {
    if (repeat) return // held down, such as the key to talk
    keyedAt = timeStamp
    if (WRITES.test(key)) wroteAt = timeStamp
  }
  const rest = () => {
    ;[movedAt, moves] = [Number.NEGATIVE_INFINITY, 0] // the next move begins anew
  }
  addEventListener('pointermove', moveAll, true)
  addEventListener('pointerdown', press, true)
  addEventListener('pointerup', rest, true)
  addEventListener('keydown', noteKey, true)
  document.documentElement.addEventListener('pointerleave', () => {
    isOutside = true
  })
}

/** Whether someone uses the mouse or a finger, and so may be on their way to something. */
export const hasHand = (): boolean => touches || isHand

/** Whether a program has just put the pointer where it is. */
export const hasJumped = (): boolean => beginsWithJump && moves > 0 && moves < LEAST_MOVES

/** Whether the hand set out before that moment and hasn't arrived yet. */
export const isOnItsWaySince = (moment: number): boolean =>
  moves >= LEAST_MOVES && movingSince <= moment && performance.now() - movedAt < PAUSE_MS

export const isFinger = (): boolean => touches

/** For a press: whether its target was chosen before that moment. */
export function wasAimedBefore(moment: number): boolean {
  if (touches) return performance.now() - moment < TAP_MS
  // Nobody chooses one while they still type.
  return moves >= LEAST_MOVES && moment > Math.max(movingSince - DECISION_MS, wroteAt)
}
