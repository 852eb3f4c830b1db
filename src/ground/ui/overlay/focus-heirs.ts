// What vanishes with the focus hands it on. The rule stands at the page's root, so that no list has to remember it.
import { followCarets } from './carets.ts'
import { holdCutOffSentences } from './cut-off-sentence.ts'
import { canTakeFocusBack, focusIfDropped, isFocusDropped, tabStops } from './focus.ts'
import { isTextField } from './keys.ts'
import { followInput, wasPressedByKey } from './last-input.ts'
import { tellResults } from './results.ts'

const KEEPER_ATTR = 'data-focus-keeper'

/** For what surrounds controls outside lists that may vanish under the focus. */
export const FOCUS_KEEPER = { [KEEPER_ATTR]: '' }

const ROW = 'li, tr, [data-index]' // a list that draws only what is in view numbers its rows
const HEADING = 'h1, h2, h3, h4, legend, .setting .label'
const FRAME = '[role="dialog"], .popover, nav'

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

/** Never a field: what is typed next is meant for the row that went. */
function stopIn(rows: readonly Element[], column = 0): HTMLElement | undefined {
  const stops = rows
    .filter(({ isConnected }) => isConnected)
    .map(tabStops)
    .find(({ length }) => length > 0)
  const heir = stops?.[column] ?? stops?.[0]
  return isTextField(heir) ? undefined : heir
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

/**
 * The list's heading; in a row that stays, its first control. Only a press in what went leads on to someone else's row: to
 * the same control of the next one, else of the one before.
 */
function heirOf(lost: Element, { removed, home, next, previous }: Gap, leadsOn: boolean): HTMLElement | null {
  if (removed.matches(ROW)) {
    const rows = leadsOn ? [...siblings(next, 'nextSibling'), ...siblings(previous, 'previousSibling')] : []
    const column = tabStops(removed).findIndex((stop) => stop.contains(lost))
    return stopIn(rows, column) ?? headingAbove(home)
  }
  const row = lost.closest(ROW)
  const rowAround = row ? null : home.closest(ROW)
  if (rowAround) {
    const rows = leadsOn ? siblings(rowAround, 'nextSibling') : []
    return stopIn([rowAround, ...rows]) ?? headingAbove(home)
  }
  // A pane that closes takes more than the last row along, and its owner knows where to go on.
  const wasLastRow = row && !row.previousElementSibling && !row.nextElementSibling
  return wasLastRow || home.closest(`[${KEEPER_ATTR}]`) ? headingAbove(home) : null
}

/** Tells whether an element was in view when the page was last painted. */
function watchView() {
  let isInView = true
  const watch = new IntersectionObserver((changes) => {
    isInView = changes.at(-1)?.isIntersecting ?? true
  })
  return {
    follow(element: Element) {
      isInView = true
      watch.disconnect()
      watch.observe(element)
    },
    isInView: () => isInView,
  }
}

/** Starts also what goes with it at the page's root: cut-off sentences, carets, and the last input that all go by. */
export function handOnFocus(): void {
  followInput()
  holdCutOffSentences()
  followCarets()
  const tellResult = tellResults()
  const view = watchView()
  let focused: Element | null = null

  addEventListener('focusin', ({ target }) => {
    focused = target instanceof Element ? target : null
    if (focused) view.follow(focused)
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
    if (!gap || !isFocusDropped() || !view.isInView()) return
    const isResult = wasPressedByKey(gap.removed)
    const heir = heirOf(lost, gap, isResult)
    focusIfDropped(heir, { preventScroll: !isResult })
    if (heir && isResult && lost.closest(ROW)) tellResult()
  }).observe(document.documentElement, { childList: true, subtree: true })
}
