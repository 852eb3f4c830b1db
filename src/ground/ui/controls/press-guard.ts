// One press acts once. The rule stands at the page's root, so that no button has to remember it.

import { FADED, PRESSABLE, rowAt, watchAim } from './aim.ts'
import { followHand, isFinger, wasAimedBefore } from './hand.ts'
import { isRepeatable } from './repeatable.ts'
import { holds } from './shifts.ts'
import { WAY_OUT } from './ways.ts'

/** What has just appeared takes no press that agrees to something: it was meant for what stood there before. */
export const UNREAD_MS = 500

const CONTROL = 'a[href], button, input, label, select, summary, textarea, [tabindex], [contenteditable="true"]'
const PRESSED_BY: Record<string, string> = {
  Enter: 'a[href], button, input, summary, [role="button"]', // in a field it sends the form
  ' ': 'button, summary, [role="button"]',
}
const DOUBLE_PRESS_MS = 500
const LEADS_ELSEWHERE = 'nav'
const REPEATED_PRESS_MS = 1500 // a second press, since nothing seems to happen
const DOUBLE_PRESS_PX = { mouse: 5, finger: 24 }

let unasked = { control: null as Element | null, at: 0 }

/** For a control that got the focus by itself: an Enter or Space that follows was meant for what had it before. */
export function takeNoPressYet(control: Element): void {
  unasked = { control, at: performance.now() }
}

const REAIM_MS = 1000 // until the hand has stopped, or means what is there now
const unseen = new Map<string | Element, number>()

/**
 * For what has appeared or moved there by itself: a hand on its way was aiming at what was there before, and so is one that
 * sets out before `readMs` have passed.
 */
export function takeNoClickYet(place: string | Element, readMs = 0): void {
  for (const [old, since] of unseen) if (performance.now() - since > REAIM_MS) unseen.delete(old)
  unseen.set(place, performance.now() + readMs)
}

interface Gone {
  element: Element
  area: DOMRectReadOnly
  since: number
}

let gone: readonly Gone[] = []

/** For what is about to go or move by itself, or has just moved down: a hand on its way to it would press what lies behind. */
export function takeNoClickBehind(element: Element, movedDown = 0): void {
  const now = performance.now()
  const { x, y, width, height } = element.getBoundingClientRect()
  const area = new DOMRect(x, y - movedDown, width, height)
  gone = [...gone.filter(({ since }) => now - since < REAIM_MS), { element, area, since: now }]
}

/** What the hand was on its way to: of what lay one in the other, the innermost, which is told of last. */
function goneFrom({ clientX, clientY, target }: MouseEvent): Element | undefined {
  if (!(target instanceof Element)) return undefined
  const mayHaveWaited = !isFinger() && target.closest(`${PRESSABLE}, [role="application"]`) // a finger moves unseen
  const isMeant = (element: Element) => element.contains(target) || (mayHaveWaited && element.closest(`[${FADED}]`))
  const isMissed = ({ element, area, since }: Gone) =>
    performance.now() - since < REAIM_MS && wasAimedBefore(since) && holds(area, clientX, clientY) && !isMeant(element)
  return gone.findLast(isMissed)?.element
}

const hitsUnseen = ({ target }: Event) =>
  [...unseen].some(([place, since]) => {
    const isNew = performance.now() - since < REAIM_MS && wasAimedBefore(since)
    if (!isNew || !(target instanceof Element)) return false
    return typeof place === 'string' ? target.closest(place) !== null : place.contains(target)
  })

const isUnasked = (target: EventTarget | null) =>
  target === unasked.control && performance.now() - unasked.at < UNREAD_MS

/** The control that was hit; null for plain ground, such as a dialog's backdrop. */
function controlAt(target: EventTarget | null): Element | null {
  const hit = target instanceof Element ? target.closest(CONTROL) : null
  return hit instanceof HTMLLabelElement ? hit.control : hit
}

function refuse(event: Event) {
  event.preventDefault() // keeps the focus where the first press brought it
  event.stopPropagation()
}

/**
 * Refuses what would act a second time, or on something that nobody aimed at: a held Enter or Space, on a button or where
 * the focus has moved on; one that comes right after the focus moved by itself; the second click of a double click, if the
 * first has brought something else under the pointer; and a click on what has just come there by itself, of which
 * `onMissedClick` hears: of what was hit, and whether all of the place is new or only that has moved there.
 */
export function guardPresses(onMissedClick?: (hit: Element | null, isPlaceNew: boolean) => void): void {
  let keyed: Element | null = null
  let clicked: Element | null = null
  let [pressedAt, pressedX, pressedY] = [Number.NEGATIVE_INFINITY, 0, 0]
  followHand()
  const aim = watchAim()
  let isStray = false
  /** A finger's mouse events follow only as it lifts, when what was there before may be forgotten. */
  let isStrayTouch = false
  let isSecond = false
  /** Where a double click began, unless that row had just come there. */
  let row: Element | null = null
  /** Likewise for a finger, whose menu opens only after a while. */
  let touchedRow: Element | null = null

  const missesItsAim = (press: MouseEvent) => hitsUnseen(press) || !!goneFrom(press) || aim.misses(press)

  /** Two quick taps on neighbours count as a double click too, but the first one's control is still in its place. */
  function hitsAnother({ target }: Event): boolean {
    const control = controlAt(target)
    if (control === clicked || isRepeatable(control, clicked)) return false
    return controlAt(document.elementFromPoint(pressedX, pressedY)) !== clicked
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key, repeat, target } = event
    const pressed = PRESSED_BY[key]
    if (!pressed || !(target instanceof Element)) return
    if (isUnasked(target) && (key === 'Enter' || target.matches(pressed))) return refuse(event)
    if (!repeat) keyed = target
    else if ((target !== keyed || target.matches(pressed)) && !isRepeatable(target, keyed)) refuse(event)
  }

  /** Where there is no click count, and for fingers, which need more room than it leaves. */
  function followsClosely({ timeStamp, clientX, clientY }: MouseEvent, ms = DOUBLE_PRESS_MS): boolean {
    const reach = isFinger() ? DOUBLE_PRESS_PX.finger : DOUBLE_PRESS_PX.mouse
    return timeStamp - pressedAt < ms && Math.hypot(clientX - pressedX, clientY - pressedY) < reach
  }

  /** The first has led to another place, and brought what is there, or the way to yet another, under the hand. */
  function repeatsElsewhere(event: MouseEvent): boolean {
    const isWay = event.target instanceof Element && event.target.closest(LEADS_ELSEWHERE) !== null
    const leads = clicked !== null && (isWay || clicked.matches(WAY_OUT))
    return leads && followsClosely(event, REPEATED_PRESS_MS) && hitsAnother(event)
  }

  // The mouse events that follow have their own turn.
  function onPointerDown(event: PointerEvent) {
    const isMissed = missesItsAim(event)
    isStrayTouch = isMissed && isFinger()
    touchedRow = aim.missesRow(event) ? null : rowAt(event)
    if (isMissed || (followsClosely(event) && hitsAnother(event))) event.stopPropagation()
  }

  function onMenu(event: PointerEvent) {
    const isOnAnotherRow = isFinger() ? rowAt(event) !== touchedRow : aim.missesRow(event) || hitsUnseen(event)
    if (isOnAnotherRow && event.button !== -1) refuse(event) // the menu key has none, and aims at what has the focus
  }

  function onMouse(event: MouseEvent) {
    if (event.button !== 0) return
    if (event.detail === 0 && isUnasked(event.target)) return refuse(event) // a screen reader's press has no key
    const isPress = event.type === 'mousedown'
    const isRepeated = isPress && repeatsElsewhere(event)
    if (isPress) isSecond = (isFinger() && followsClosely(event)) || isRepeated
    const isDouble = event.detail > 1 || isSecond
    // A double click is as stray as its first half.
    if (isPress) isStray = (isDouble && isStray) || isStrayTouch || missesItsAim(event)
    const isOnAnotherRow = event.type === 'dblclick' && rowAt(event) !== row
    if (event.detail > 0 && (isStray || isOnAnotherRow || (isDouble && hitsAnother(event)))) refuse(event)
    if (!isPress) return
    const aimedAt = goneFrom(event)
    // A slow one may also be meant for what is there now.
    if (isStray || (isRepeated && event.detail === 1))
      onMissedClick?.(aimedAt ?? controlAt(event.target), hitsUnseen(event) || !!aimedAt)
    pressedAt = event.timeStamp
    if (isDouble) return
    ;[pressedX, pressedY] = [event.clientX, event.clientY]
    clicked = isStray ? null : controlAt(event.target)
    row = aim.missesRow(event) ? null : rowAt(event)
  }

  addEventListener('keydown', onKeyDown, true)
  addEventListener('pointerdown', onPointerDown, true)
  addEventListener('contextmenu', onMenu, true)
  for (const type of ['mousedown', 'click', 'dblclick'] as const) addEventListener(type, onMouse, true)
}
