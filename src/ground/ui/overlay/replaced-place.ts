// A conversation may be shown in place of another though nobody chose it: the open channel is deleted, perhaps behind the
// settings or while they use another program, or a call's chat follows whoever is in the call. What is typed, clicked or
// dropped next was meant for the other.
import { takeNoClickYet, UNREAD_MS } from '../controls/index.ts'
import { listen } from './events.ts'
import { isComposing, isTextField, typesText } from './keys.ts'
import {
  BUTTON,
  CONVERSATION,
  LOOK_UP_MS,
  MODAL,
  noteMissedClick,
  noteRequest,
  READ_MS,
  RESULT_WAIT_MS,
} from './last-input.ts'

const SETS_OUT_MS = 300 // until the hand that has asked for a place sets out for something else
const SOON_MS = 1000 // what opens by then surprises nobody who writes

let isOutOfSight = false
let shownAt = Number.NEGATIVE_INFINITY
let isSeen = true
let awaitedAt = Number.NEGATIVE_INFINITY
let hasHeldWords = false
let cameLateAt = Number.NEGATIVE_INFINITY

function show() {
  shownAt = performance.now()
  isSeen = false
  takeNoClickYet(CONVERSATION)
}

function see() {
  isSeen = true
  awaitedAt = Number.NEGATIVE_INFINITY
}

/** For a place that was asked for: what is typed before it is there was meant for it. Returns what to call then. */
export function notePlaceToCome(): () => void {
  awaitedAt = performance.now()
  hasHeldWords = false
  return () => {
    see()
    if (!hasHeldWords) noteRequest() // its dialog may have given the focus back to a field, where nobody writes
  }
}

let expected = { id: '', until: Number.NEGATIVE_INFINITY }

/** For what the person deletes or leaves: if it is the open place, they know that another one follows. */
export function expectReplacedPlace(id: string): void {
  expected = { id, until: performance.now() + RESULT_WAIT_MS }
}

export function noteReplacedPlace(id?: string): void {
  if (id === expected.id && performance.now() < expected.until) return
  isOutOfSight = !document.hasFocus() || document.querySelector(MODAL) !== null
  if (!isOutOfSight) show()
}

/** For a place that was asked for and comes late. A click on its way was meant for the one before, and later a word, too. */
export function noteLatePlace(waitedMs: number): void {
  if (waitedMs > SETS_OUT_MS) takeNoClickYet(`${CONVERSATION}, ${MODAL}`)
  if (waitedMs > SOON_MS) cameLateAt = performance.now()
}

/** Once no dialog covers the page any more. */
export function noteUncovered(): void {
  if (!isOutOfSight || !document.hasFocus()) return
  isOutOfSight = false
  show()
}

/** For a notification or a search hit, which also closes what covers the page. */
export function noteChosenPlace(): void {
  isOutOfSight = false
  see()
  noteRequest()
}

const isShownSince = (ms: number) => performance.now() - shownAt < ms

/** Whether a drop comes too soon to be meant for the conversation that is there. */
export const isPlaceUnseen = (): boolean => isShownSince(LOOK_UP_MS)

const isForConversation = (target: EventTarget | null) => !isTextField(target) || target.closest(CONVERSATION) !== null

/** The first word goes nowhere, and its rest neither. Buttons that were there before can still be pressed. */
export function guardReplacedPlaces(): void {
  function holdWords({ target }: Event) {
    const isUnseen = (!isSeen && isShownSince(READ_MS)) || performance.now() - awaitedAt < READ_MS
    const isUnread = performance.now() - cameLateAt < UNREAD_MS
    if ((isUnseen || isUnread) && isForConversation(target)) {
      hasHeldWords = true
      noteMissedClick()
    }
  }
  function onKeyDown(event: KeyboardEvent) {
    const pressesButton = event.key === ' ' && event.target instanceof Element && event.target.matches(BUTTON)
    if (event.key === 'Tab') see()
    else if ((typesText(event) || isComposing(event)) && !pressesButton) holdWords(event)
  }
  function onFocus(event: FocusEvent) {
    if (isTextField(event.target) && isShownSince(LOOK_UP_MS)) holdWords(event)
  }
  listen(window, 'keydown', onKeyDown, true)
  listen(window, 'focusin', onFocus, true)
  listen(window, 'pointerdown', see, true)
  window.addEventListener('focus', () => document.querySelector(MODAL) ?? noteUncovered())
}
