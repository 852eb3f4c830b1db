// A list that loses a row while the hand is on its way to another brings a neighbour's control to where it aims.
import { wasAimedBefore } from './hand.ts'

/** What the browser tells of content that has moved otherwise than by scrolling; the five largest pieces at most. */
interface LayoutShift extends PerformanceEntry {
  sources: readonly { node: Node | null; previousRect: DOMRectReadOnly; currentRect: DOMRectReadOnly }[]
}

interface Shift {
  at: number
  moved: readonly { node: Node | null; x: number; y: number }[]
}

const REACTION_MS = 600 // until the hand aims anew
const OWN_MS = { pointerup: 100, keydown: 100, wheel: 400 } // what they have pressed, typed or scrolled

const shiftOf = ({ startTime, sources }: LayoutShift): Shift => ({
  at: startTime,
  moved: sources.map(({ node, previousRect: from, currentRect: to }) => ({ node, x: to.x - from.x, y: to.y - from.y })),
})

/** Further rows of a list move along with those that are named. */
function movedWith(control: Element, { node, x }: Shift['moved'][number]): boolean {
  if (!node || node.contains(control)) return node !== null
  const isBelow = node.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING
  return x === 0 && isBelow > 0 && node.parentNode?.contains(control) === true
}

/** Tells whether something has moved to where it was pressed only once the hand was on its way. */
export function watchShifts(): (pressed: Element, press: MouseEvent) => boolean {
  let shifts: readonly Shift[] = []
  let ownUntil = Number.NEGATIVE_INFINITY
  const keep = (...arrived: Shift[]) => {
    const unasked = arrived.filter(({ at }) => at > ownUntil)
    shifts = [...shifts, ...unasked].filter(({ at }) => performance.now() - at < REACTION_MS)
  }
  const keepAll = (entries: PerformanceEntryList) => keep(...(entries as LayoutShift[]).map(shiftOf))
  const observer = new PerformanceObserver((list) => keepAll(list.getEntries()))
  observer.observe({ type: 'layout-shift' })

  // A thread follows its newest message.
  const tops = new WeakMap<Element, number>()
  function onScroll({ target }: Event) {
    if (!(target instanceof Element)) return
    const before = tops.get(target)
    tops.set(target, target.scrollTop)
    if (before === undefined) return
    keep({ at: performance.now(), moved: [{ node: target, x: 0, y: before - target.scrollTop }] })
  }
  addEventListener('scroll', onScroll, true)
  for (const [type, ms] of Object.entries(OWN_MS)) {
    const noteDeed = () => {
      ownUntil = Math.max(ownUntil, performance.now() + ms)
    }
    addEventListener(type, noteDeed, { capture: true, passive: true })
  }

  return (pressed, { clientX, clientY }) => {
    keepAll(observer.takeRecords())
    const { left, right, top, bottom } = pressed.getBoundingClientRect()
    return shifts.some(({ at, moved }) => {
      const by = wasAimedBefore(at) && moved.find((each) => movedWith(pressed, each))
      if (!by) return false
      const [x, y] = [clientX + by.x, clientY + by.y] // of what was pressed, it is the part that lay here before
      return x < left || x > right || y < top || y > bottom
    })
  }
}
