// What slides under the pointer by itself, as when the row above it vanishes, is nothing that anybody aimed at.
import { hasJumped, isFinger } from './hand.ts'
import { isRepeatable } from './repeatable.ts'
import { ROW, watchShifts } from './shifts.ts'

/** Not the rows of a conversation, whose words one selects while new ones push them up. */
export const PRESSABLE =
  'a[href], button, input, label, select, summary, textarea, [role="button"], [contenteditable="true"]'
/** For what goes only after it has faded: a hand that isn't on its way to it may have waited for a control that it covers. */
export const FADED = 'data-faded'
/** Nobody sees and hits something sooner. */
export const REACTION_MS = 400
const HOVER_MS = 100 // what a row shows on hover is there by then
/** So soon, it may be what was pressed, filtered or scrolled. */
const OWN_MS = { pointerup: 300, keydown: 1000, input: 1000, wheel: 400 }
type Deed = keyof typeof OWN_MS

const controlAt = ({ target }: Event) => (target instanceof Element ? target.closest(PRESSABLE) : null)

export const rowAt = ({ target }: Event) => (target instanceof Element ? target.closest(ROW) : null)

/** The neighbour of a row that went since it was pressed is nothing that the press has asked for. */
function isNextRow(control: Element | null, before: Element | null): boolean {
  const row = control?.closest(ROW)
  return !!row && !!before && row !== before && !isRepeatable(control)
}

interface Aim {
  /** Whether a press hits a control that has just come under the pointer, though the person did nothing. */
  misses(press: MouseEvent): boolean
  /** The same for what acts on a whole row, wherever one presses it. */
  missesRow(press: MouseEvent): boolean
}

export function watchAim(): Aim {
  const shifts = watchShifts()
  let aimed: Element | null = null
  let aimedRow: Element | null = null
  let pointer = Number.NaN
  let [x, y] = [Number.NaN, Number.NaN]
  let deeds: Partial<Record<Deed, number>> = {}
  let movedAt = Number.NEGATIVE_INFINITY
  let slidAt = Number.NEGATIVE_INFINITY
  /** Where the press began. A finger's click follows as it lifts, wherever it is by then. */
  let touched: Element | null = null

  const isWithin = (deed: Deed) => performance.now() - (deeds[deed] ?? Number.NEGATIVE_INFINITY) < OWN_MS[deed]

  function follow(event: PointerEvent) {
    const control = controlAt(event)
    const now = performance.now()
    // The browser tells of what has slid here too, right after the layout: then the pointer is where it was.
    const isAtRest = event.clientX === x && event.clientY === y && event.pointerId === pointer
    if (!isAtRest) movedAt = now
    if (control !== aimed) {
      const isShownOnHover = now - movedAt < HOVER_MS && control?.closest(ROW) === aimed?.closest(ROW)
      const hasSlid = isAtRest && !isShownOnHover
      const isOwn =
        isWithin('keydown') ||
        isWithin('input') ||
        isWithin('wheel') ||
        (isWithin('pointerup') && !isNextRow(control, aimedRow))
      const isUncovered = aimed?.closest(`[${FADED}]`)
      slidAt = hasSlid && aimed && control && !isOwn && !isUncovered ? now : Number.NEGATIVE_INFINITY
      if (!isAtRest) deeds = {} // a new aim
    }
    if (!isAtRest && hasJumped()) slidAt = Number.NEGATIVE_INFINITY
    // A row that goes may leave a gap for a while before the next one slides into it.
    if (control || !isAtRest) {
      aimed = control
      aimedRow = control?.closest(ROW) ?? null
    }
    ;[x, y, pointer] = [event.clientX, event.clientY, event.pointerId] // each touch is a pointer of its own
  }
  addEventListener('pointerover', follow, true)
  addEventListener('pointermove', follow, true)
  for (const deed of Object.keys(OWN_MS) as Deed[]) {
    const note = () => {
      deeds[deed] = performance.now()
    }
    addEventListener(deed, note, { capture: true, passive: true })
  }
  const touch = (event: Event) => {
    touched = controlAt(event)
  }
  addEventListener('pointerdown', touch, true)

  return {
    misses(press) {
      const control = controlAt(press)
      if (!control) return shifts.haveTakenAWay(press)
      const isAimedElsewhere =
        !isRepeatable(control) && ((isFinger() && touched !== control) || shifts.haveBrought(control, press))
      return performance.now() - slidAt < REACTION_MS || isAimedElsewhere
    },
    missesRow(press) {
      const row = rowAt(press)
      return row !== null && shifts.haveBrought(row, press)
    },
  }
}
