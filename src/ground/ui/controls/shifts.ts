// A list that loses a row while the hand is on its way to another brings a neighbour's control to where it aims.
import { wasAimedBefore } from './hand.ts'
import { followDeeds, isOwnDeed } from './own-deeds.ts'
import { WAY_ELSEWHERE } from './ways.ts'

interface Piece {
  node: Node | null
  previousRect: DOMRectReadOnly
  currentRect: DOMRectReadOnly
}

/** What the browser tells of content that has moved otherwise than by scrolling. */
interface LayoutShift extends PerformanceEntry {
  sources: readonly Piece[]
}

interface Shift {
  at: number
  pieces: readonly Piece[]
}

export const ROW = 'li, tr, article, [data-index], [role^="menuitem"]'
const MOST_NAMED = 5 // pieces, the largest first
const AIM_MS = 1200 // from choosing a target until the press of a slow hand

export const holds = ({ left, right, top, bottom }: DOMRectReadOnly, x: number, y: number) =>
  x >= left && x <= right && y >= top && y <= bottom

const middle = ({ top, bottom }: DOMRectReadOnly) => (top + bottom) / 2

const wayOf = ({ previousRect: from, currentRect: to }: Piece) => ({ x: to.x - from.x, y: to.y - from.y })

/** The browser names neither the rows over which another one jumps nor all that follow one that vanishes. */
function wayInList(pressed: Element, shift: Shift, piece: Piece) {
  const { node, previousRect: from, currentRect: to } = piece
  if (to.y === from.y || middle(to) === middle(from)) return undefined // a neighbour on the same line made room, or grew
  const element = node instanceof Element ? node : node?.parentElement
  const row = element?.closest(ROW) ?? element
  if (!row?.parentElement?.contains(pressed) || row.contains(pressed)) return undefined
  const centre = middle(pressed.getBoundingClientRect())
  if (centre > Math.min(from.top, to.top) && centre < Math.max(from.bottom, to.bottom))
    return { x: 0, y: to.y < from.y ? to.height : -to.height }
  return shift.pieces.length >= MOST_NAMED && centre > to.bottom ? wayOf(piece) : undefined
}

function wayIn(shift: Shift, pressed: Element) {
  // A dialog that loses a row moves as a whole, too. What has moved inside it tells more.
  const around = shift.pieces.filter(({ node }) => node?.contains(pressed))
  const nearest = around.find(({ node }) => around.every((other) => other.node?.contains(node)))
  if (nearest && pressed.closest(ROW)?.contains(nearest.node)) return wayOf(nearest)
  for (const piece of shift.pieces) {
    const way = wayInList(pressed, shift, piece)
    if (way) return way
  }
  return nearest && wayOf(nearest)
}

interface Shifts {
  /** Whether something has moved to where it was pressed only once the hand was on its way. */
  haveBrought(pressed: Element, press: MouseEvent): boolean
  /** Whether what led to another conversation has moved away from the plain ground that was pressed. */
  haveTakenAWay(press: MouseEvent): boolean
}

export function watchShifts(): Shifts {
  let shifts: readonly Shift[] = []
  const keep = (...arrived: Shift[]) => {
    const unasked = arrived.filter(({ at }) => !isOwnDeed(at))
    shifts = [...shifts, ...unasked].filter(({ at }) => performance.now() - at < AIM_MS)
  }
  const keepAll = (entries: PerformanceEntryList) =>
    keep(...(entries as LayoutShift[]).map(({ startTime: at, sources: pieces }) => ({ at, pieces })))
  const observer = new PerformanceObserver((list) => keepAll(list.getEntries()))
  observer.observe({ type: 'layout-shift' })

  // A thread follows its newest message.
  const tops = new WeakMap<Element, number>()
  const ownScrolls = new Set<EventTarget>() // one that the person has begun may run on by itself
  function onScroll({ target }: Event) {
    if (!(target instanceof Element)) return
    const before = tops.get(target)
    tops.set(target, target.scrollTop)
    const at = performance.now()
    if (isOwnDeed(at)) ownScrolls.add(target)
    if (before === undefined || ownScrolls.has(target)) return
    const [previousRect, currentRect] = [before, target.scrollTop].map((top) => new DOMRect(0, -top))
    if (previousRect && currentRect) keep({ at, pieces: [{ node: target, previousRect, currentRect }] })
  }
  addEventListener('scroll', onScroll, true)
  addEventListener('scrollend', ({ target }) => target && ownScrolls.delete(target), true)
  followDeeds()

  return {
    haveBrought(pressed, { clientX, clientY }) {
      keepAll(observer.takeRecords())
      const rect = pressed.getBoundingClientRect()
      return shifts.some((shift) => {
        const way = wasAimedBefore(shift.at) && wayIn(shift, pressed)
        return way && !holds(rect, clientX + way.x, clientY + way.y) // it is the part that lay here before
      })
    },
    haveTakenAWay({ clientX: x, clientY: y }) {
      keepAll(observer.takeRecords())
      const pieces = shifts.flatMap((shift) => (wasAimedBefore(shift.at) ? shift.pieces : []))
      return pieces.some((piece) => {
        const way = wayOf(piece)
        const moved = holds(piece.previousRect, x, y) && document.elementFromPoint(x + way.x, y + way.y)
        return moved && moved.closest(WAY_ELSEWHERE) !== null
      })
    },
  }
}
