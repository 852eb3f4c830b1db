// A list that loses a row while the hand is on its way to another brings a neighbour's control to where it aims.
import { isFinger, wasMouseMoving } from './hand.ts'

/** Something moved, though nobody scrolled. The browser names the five largest pieces at most. */
interface LayoutShift extends PerformanceEntry {
  sources: readonly { node: Node | null; previousRect: DOMRectReadOnly; currentRect: DOMRectReadOnly }[]
}

const REACTION_MS = 600 // until the hand aims anew

/** Further rows of a list move along with those that are named. */
function movedWith(control: Element, { node, previousRect: from, currentRect: to }: LayoutShift['sources'][number]) {
  if (!node || node.contains(control)) return node !== null
  const isBelow = node.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING
  return from.x === to.x && isBelow > 0 && node.parentNode?.contains(control) === true
}

/** Tells whether a control has moved to where it was pressed only while the hand was on its way. */
export function watchShifts() {
  let shifts: { shift: LayoutShift; metTheMouse: boolean }[] = []

  function keep(entries: PerformanceEntryList) {
    const arrived = (entries as LayoutShift[]).map((shift) => ({ shift, metTheMouse: wasMouseMoving(shift.startTime) }))
    shifts = [...shifts, ...arrived].filter(({ shift }) => performance.now() - shift.startTime < REACTION_MS)
  }
  const observer = new PerformanceObserver((list) => keep(list.getEntries()))
  observer.observe({ type: 'layout-shift' })

  return (control: Element, { clientX, clientY }: MouseEvent): boolean => {
    keep(observer.takeRecords())
    const { left, right, top, bottom } = control.getBoundingClientRect()
    return shifts.some(({ shift, metTheMouse }) => {
      const source = (metTheMouse || isFinger()) && shift.sources.find((each) => movedWith(control, each))
      if (!source) return false
      const { previousRect: from, currentRect: to } = source
      const [x, y] = [clientX + to.x - from.x, clientY + to.y - from.y] // of the control, it is what lay here before
      return x < left || x > right || y < top || y > bottom
    })
  }
}
