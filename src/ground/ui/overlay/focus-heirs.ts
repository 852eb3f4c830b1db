// What vanishes with the focus hands it on. The rule stands at the page's root, so that no list has to remember it.
import { canTakeFocusBack, focusIfDropped, isFocusDropped, tabStops } from './focus.ts'
import { tellResults } from './results.ts'

const KEEPER_ATTR = 'data-focus-keeper'

/** For what surrounds controls outside lists that may vanish under the focus. */
export const FOCUS_KEEPER = { [KEEPER_ATTR]: '' }

const ROW = 'li, tr, [data-index]' // a list that draws only what is in view numbers its rows
const HEADING = 'h1, h2, h3, h4, legend, .setting .label'
const FRAME = '[role="dialog"], .popover'

interface Gap {
  removed: Element
  home: Element
  next: Node | null
  previous: Node | null
}

/** Where `lost` has left the page. */
function gapOf(lost: Element, records: readonly MutationRecord[]): Gap | undefined {
  for (const { removedNodes, target: home, nextSibling: next, previousSibling: previous } of records) {
    const removed = [...removedNodes].find((node) => node.contains(lost))
    if (!(removed instanceof Element && home instanceof Element)) continue
    return home.isConnected ? { removed, home, next, previous } : gapOf(home, records)
  }
  return undefined
}

function* siblings(start: Node | null, step: 'nextSibling' | 'previousSibling') {
  for (let node = start; node; node = node[step]) if (node instanceof Element) yield node
}

function stopIn(rows: readonly Element[], column = 0): HTMLElement | undefined {
  const stops = rows
    .filter(({ isConnected }) => isConnected)
    .map(tabStops)
    .find(({ length }) => length > 0)
  return stops?.[column] ?? stops?.[0]
}

function headingAbove(place: Element): HTMLElement | null {
  for (let near: Element | null = place; near; near = near.parentElement) {
    const labelId = near.getAttribute('aria-labelledby')
    const heading = labelId ? document.getElementById(labelId) : near.querySelector<HTMLElement>(HEADING)
    if (heading) return heading
    if (near instanceof HTMLElement && near.matches(FRAME)) return near
  }
  return null
}

/** The same control of the next row, else of the one before, else the list's heading. In a row that stays, its first. */
function heirOf(lost: Element, { removed, home, next, previous }: Gap): HTMLElement | null {
  if (removed.matches(ROW)) {
    const rows = [...siblings(next, 'nextSibling'), ...siblings(previous, 'previousSibling')]
    const column = tabStops(removed).findIndex((stop) => stop.contains(lost))
    return stopIn(rows, column) ?? headingAbove(home)
  }
  const row = lost.closest(ROW)
  const rowAround = row ? null : home.closest(ROW)
  if (rowAround) return stopIn([rowAround, ...siblings(rowAround, 'nextSibling')]) ?? headingAbove(home)
  // A pane that closes takes more than the last row along, and its owner knows where to go on.
  const wasLastRow = row && !row.previousElementSibling && !row.nextElementSibling
  return wasLastRow || home.closest(`[${KEEPER_ATTR}]`) ? headingAbove(home) : null
}

export function handOnFocus(): void {
  const tellResult = tellResults()
  let focused: Element | null = null

  addEventListener('focusin', ({ target }) => {
    focused = target instanceof Element ? target : null
  })
  // It may have been left on purpose, by a click on plain ground. What was removed is gone by the time of the check.
  addEventListener('focusout', () =>
    queueMicrotask(() => {
      if (canTakeFocusBack(focused) && isFocusDropped()) focused = null
    }),
  )
  new MutationObserver((records) => {
    const lost = focused
    if (!lost || lost.isConnected) return
    focused = null
    const gap = gapOf(lost, records)
    const heir = gap && isFocusDropped() && heirOf(lost, gap)
    if (!heir) return
    focusIfDropped(heir)
    if (lost.closest(ROW)) tellResult()
  }).observe(document.documentElement, { childList: true, subtree: true })
}
