// What the person did last, and where. Whatever moves the focus by itself goes by this, and in doubt does nothing.
import { takeNoPressYet, WAY_ELSEWHERE, WAY_OUT } from '../controls/index.ts'
import { listen } from './events.ts'
import { isTextField, typesText } from './keys.ts'
import { isReservedKeybindCode } from './reserved-keys.ts'

interface Input {
  /**
   * `press`: Enter, Space or a screen reader's click, except on what only opens or unfolds something. `writing`: a key in
   * a text field, or a click into one or on a conversation's plain ground, so that what is typed next belongs there.
   * `other`: all that may have closed or replaced such a place, such as a click on a button.
   */
  kind: 'press' | 'writing' | 'other'
  on: Element
  /** For whom the words are. */
  conversation: string | null
  at: number
}

export const MODAL = '[aria-modal="true"]'
const SURFACE = '[role="dialog"], [role="alertdialog"], .popover'
/** A ring and a request for control may take the focus at any time, and know which keys are meant for them. */
const URGENT = '.urgent'
const CONVERSATION_ATTR = 'data-conversation'
export const CONVERSATION = `[${CONVERSATION_ATTR}]`
const COMPOSER = '[contenteditable="true"]'
const FIELD = `input, textarea, ${COMPOSER}`
export const BUTTON = 'a, button, label, select, summary, [role="button"], [role^="menuitem"]'
export const OPENER = '[aria-haspopup], [aria-expanded]'
const LEADS_ELSEWHERE = `${WAY_ELSEWHERE}, nav, .toast`
/** What one clicks only to be rid of it: it has gone without that, too. */
const ONLY_CLOSES = '.toast > .icon-btn, .toast:not(:has(.notice:is(button), .act))'
const CURRENT = '[aria-current], :has([aria-current]), li:has([aria-current]) *'
const GAP = '[data-gap], nav li:empty' // what a row that has gone leaves while the hand is moving
const OTHER_CONVERSATION = `nav :is(li, a, button):not(${CURRENT})`
const BACKDROP = '.modal-backdrop'
const MODIFIERS = new Set(['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock'])
export const RESULT_WAIT_MS = 10_000 // what happens later has another cause
const ANSWER_MS = 100
const SERVICE_MS = 1000
export const TYPING_PAUSE_MS = 1000 // longer than between two keys of a sentence
export const LOOK_UP_MS = 1500 // from the keyboard, or from what the hand is aiming at
export const READ_MS = 3000 // until someone who has turned to the screen knows where they are

/** For what surrounds the fields in which one writes to that conversation. */
export const conversationMark = (key: string) => ({ [CONVERSATION_ATTR]: key })

const conversationAt = (place: Element) => place.closest(CONVERSATION)?.getAttribute(CONVERSATION_ATTR) ?? null

let last: Input | null = null
/** When a field first wanted the focus of the one that has gone, or the last key since that went nowhere. */
let refusedAt: number | null = null
/** When a click was refused that would have opened another conversation. */
let missedPlaceAt = Number.NEGATIVE_INFINITY
/** Whether the press under way is meant for that one. */
let isForMissedPlace = false
/** The last input as the button went down. What closes then may give the focus back to a field, though nobody writes there. */
let pressed: Input | null = null

/** When the last letter of a sentence went to a ring that had come over it. */
let lostToRingAt = Number.NEGATIVE_INFINITY

/** When a key last came for what isn't there: a letter, or the Backspace before it. */
let strayKeyAt = Number.NEGATIVE_INFINITY

/** When the last key was a letter that came outside any field, such as on a call's screen. */
let looseLetterAt = Number.NEGATIVE_INFINITY

let isTold = false
let tellingAgain: ReturnType<typeof setTimeout> | undefined
let tellWriter = (): void => {}

/** For the one place that says it: what someone is typing goes nowhere, and they may not have looked up. */
export function onLostWords(tell: () => void): () => void {
  tellWriter = tell
  return () => {
    tellWriter = () => {}
  }
}

export const tellLostWords = (): void => tellWriter()

function note(kind: Input['kind'], on: Element, at = performance.now()): void {
  refusedAt = null
  missedPlaceAt = Number.NEGATIVE_INFINITY
  strayKeyAt = Number.NEGATIVE_INFINITY
  isTold = false
  clearTimeout(tellingAgain)
  last = { kind, on, conversation: conversationAt(on), at }
}

/** For what is asked for otherwise than by a press in the page: by a shortcut, Back or a notification. */
export const noteRequest = (): void => note('other', document.body)

/** For what takes the keys without being a field: the rest of what is typed there is for nobody else. */
export function noteWriting(on: Element): void {
  note('writing', on)
  pressed = null // a click that follows belongs to it
}

/** For when that goes. Who doesn't write on soon has seen it. */
export const noteWritingEnds = (on: Element | null): void => {
  if (last?.on === on) forgetAfter(RESULT_WAIT_MS)
}

/** Whoever writes nothing for that long has seen what is on the screen now. */
function forgetAfter(ms: number): void {
  const left = last
  const at = left?.at
  setTimeout(() => left === last && left?.at === at && noteRequest(), ms)
}

/**
 * For a click that was refused: what is typed next is meant for what it would have opened, such as a conversation. After one
 * beside `hit`, in a conversation's own thread, it can only be meant for that one.
 */
export function noteMissedClick(hit?: Element | null, isPlaceNew = false): void {
  if (hit?.closest(ONLY_CLOSES)) return
  noteWriting(document.createElement('div'))
  if (hit?.closest(LEADS_ELSEWHERE)) missedPlaceAt = performance.now()
  else if (last && hit && !isPlaceNew) last.conversation = conversationAt(hit)
  forgetAfter(RESULT_WAIT_MS)
}

/**
 * For what was asked for and isn't there yet: no key that is meant for it goes elsewhere. Returns what to call once it is
 * there. That settles when the person has paused, at once if they haven't begun to type; false if they went on elsewhere.
 */
export function noteAwaited(waitMs = RESULT_WAIT_MS): () => Promise<boolean> {
  noteMissedClick()
  forgetAfter(waitMs)
  const left = last
  return async () => {
    for (;;) {
      const pause = strayKeyAt + TYPING_PAUSE_MS - performance.now()
      if (left !== last || pause <= 0) return left === last
      await new Promise((resolve) => setTimeout(resolve, pause))
    }
  }
}

const sinceLast = () => (last ? performance.now() - last.at : 0)

/** Whether the last input was a press, in `place` if given, whose result this may be. */
export const wasPressed = (place?: Element): boolean =>
  last?.kind === 'press' && (!place || place.contains(last.on)) && sinceLast() < RESULT_WAIT_MS

/** Whether this may be what the person has just asked for, if the service answers at once. */
export const wasAskedFor = (): boolean => last?.kind !== 'writing' && sinceLast() < SERVICE_MS

/** Whether the person has pressed what leads away from where they were, and nothing since. */
export const hasLeft = (): boolean => Boolean(last?.on.closest(WAY_OUT)) && sinceLast() < RESULT_WAIT_MS

/** Whether this happens though the person has done nothing right before. Ask at once: drawing may take longer than that. */
export const happensByItself = (): boolean => sinceLast() > ANSWER_MS

const textIn = (field: Element) => ('value' in field ? field.value : field.textContent)

/** For what waits for its Enter without a word: a picture, or a recording. */
export const UNSENT = { 'data-unsent': '' }

/** Whether someone has half a sentence before them, or something else that their next Enter is to send. */
export function isInSentence(): boolean {
  const isWriting = last?.kind === 'writing' && textIn(last.on) !== ''
  return sinceLast() < RESULT_WAIT_MS && (isWriting || document.querySelector('[data-unsent]') !== null)
}

/** Settles once nobody has typed for a moment: for what opens unasked. */
export const handsRest = (): Promise<void> =>
  new Promise((settle) => {
    function look() {
      const left = last?.kind === 'writing' ? TYPING_PAUSE_MS - sinceLast() : 0
      if (left > 0) setTimeout(look, left)
      else settle()
    }
    look()
  })

/** Whether someone is in the middle of a sentence that no field has taken so far. */
export const isTypingNowhere = (): boolean => performance.now() - looseLetterAt < TYPING_PAUSE_MS

/** What someone was writing in has gone, though they did nothing. */
export function isAdrift(): boolean {
  if (last?.kind !== 'writing' || last.on === document.activeElement) return false
  return !last.on.checkVisibility({ visibilityProperty: true })
}

const goesOnIn = (field: Element) => last?.conversation !== null && conversationAt(field) === last?.conversation

const isInFront = (conversation: string | null) =>
  !document.querySelector(MODAL) &&
  [...document.querySelectorAll(CONVERSATION)].some(
    (place) => conversationAt(place) === conversation && place.checkVisibility(),
  )

/** With its caret, where an input method or dictation would write on, and so bring the focus back. */
function giveUp(field: HTMLElement) {
  field.blur()
  getSelection()?.removeAllRanges()
}

/** The rest of the sentence goes on in the composer of its conversation, which a typed character focuses, or nowhere. */
function keepFromOthers(event: KeyboardEvent) {
  const { key, target } = event
  const focused = document.activeElement
  if (isTextField(focused)) {
    if (goesOnIn(focused)) return note('writing', focused)
    giveUp(focused)
  }
  if ((key !== 'Enter' && !typesText(event)) || (target instanceof Element && target.closest(URGENT))) return
  if (key !== 'Enter' && isInFront(last?.conversation ?? null)) return
  const now = performance.now()
  if (refusedAt !== null && now - refusedAt > LOOK_UP_MS) isTold = false // another sentence
  refusedAt = now
  if (last) last.at = now // still writing
  if (!isTold) tellWriter()
  isTold = true
  clearTimeout(tellingAgain)
  tellingAgain = setTimeout(() => tellWriter(), TYPING_PAUSE_MS) // who looks at the keys looks up now
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** For a key that what has the focus must not take. What is typed next is held back, too, until a click or Tab. */
export function holdKey(event: KeyboardEvent): void {
  if (event.key !== 'Enter' && !typesText(event)) return
  noteWriting(document.createElement('div'))
  keepFromOthers(event)
}

const kindOfPress = (on: Element) => (on.matches(OPENER) ? 'other' : 'press')

function kindOfKey(key: string, target: Element): Input['kind'] {
  if (!isTextField(target)) return key === 'Enter' || key === ' ' ? kindOfPress(target) : 'other'
  if (key === 'Enter' && target instanceof HTMLInputElement) return 'press' // sends its form
  return key === 'Tab' || key === 'Escape' ? 'other' : 'writing'
}

/** A ring has taken the focus in the middle of a sentence, whose rest is no answer to it. */
function goesOnBlindly(key: string, target: Element): boolean {
  if (last?.kind !== 'writing' || !target.closest(URGENT) || key === 'Tab' || key === 'Escape') return false
  return kindOfKey(key, target) !== 'press' || sinceLast() < TYPING_PAUSE_MS
}

/** A Tab right after words that went nowhere still belongs to them, and so does the Enter that follows it. */
function tabBlindly() {
  setTimeout(() => document.activeElement && takeNoPressYet(document.activeElement)) // once the focus has moved
}

/** Told at the first letter, since the ring may be answered before the next. */
function loseToRing(now: number) {
  if (now - lostToRingAt > TYPING_PAUSE_MS) tellWriter()
  lostToRingAt = now
}

function onKeyDown(event: KeyboardEvent): void {
  const { key, target } = event
  if (event.defaultPrevented || MODIFIERS.has(key) || !(target instanceof Element)) return
  if (isReservedKeybindCode(event.code) && !isTextField(target)) return // such as the key to talk, held for minutes
  const isInRing = target.closest(URGENT) !== null
  if (!isInRing && key !== 'Tab' && performance.now() - lostToRingAt < TYPING_PAUSE_MS)
    holdKey(event) // a letter of the sentence is missing
  else if (key !== 'Tab' && !(isInRing && key === 'Escape') && isAdrift()) {
    strayKeyAt = performance.now()
    keepFromOthers(event)
  } else if (last && goesOnBlindly(key, target)) {
    last.at = performance.now()
    if (typesText(event)) loseToRing(last.at)
  } else if (isInRing && kindOfKey(key, target) === 'press') {
    noteMissedClick(last?.on) // a press that the ring takes is noted as its click
  } else {
    lostToRingAt = Number.NEGATIVE_INFINITY
    const isBlind = refusedAt !== null && performance.now() - refusedAt < LOOK_UP_MS
    if (key === 'Tab' && isBlind) tabBlindly()
    note(kindOfKey(key, target), target)
    looseLetterAt = typesText(event) && !isTextField(target) ? performance.now() : Number.NEGATIVE_INFINITY
  }
}

/** Whoever believes that their click has opened a conversation clicks into its field next, or records a voice note. */
const isMeantForMissedPlace = (place: Element) =>
  performance.now() - missedPlaceAt < READ_MS && conversationAt(place) !== null && !place.closest(LEADS_ELSEWHERE)

/** Whoever has closes a dialog to go on with it. */
const hasBegunMessage = () =>
  [...document.querySelectorAll(`${CONVERSATION} ${COMPOSER}`)].some(
    (field) => field.checkVisibility() && field.textContent !== '',
  )

/** A dialog leaves the ways to other conversations in sight, but a click there only closes it. */
const closesBeforeWayElsewhere = (target: Element, { clientX, clientY }: MouseEvent) =>
  target.matches(BACKDROP) &&
  document.elementsFromPoint(clientX, clientY).some((behind) => behind.closest(OTHER_CONVERSATION))

/** A toast may move on between press and release, as another one comes. The click then hits neither. */
function hasSlippedAway(target: Element): boolean {
  const button = pressed?.on.closest(BUTTON)
  return !!button?.closest(LEADS_ELSEWHERE) && !button.contains(target)
}

function onPointerDown(event: MouseEvent): void {
  const { target } = event
  pressed = null
  isForMissedPlace = false
  lostToRingAt = Number.NEGATIVE_INFINITY
  if (!(target instanceof Element)) return
  if (target.closest(`${URGENT}, ${GAP}`) && !target.closest(BUTTON)) {
    noteMissedClick() // it was meant for what the ring has covered, or for the row that stood there
    return
  }
  if (closesBeforeWayElsewhere(target, event) && !hasBegunMessage()) {
    noteMissedClick()
    forgetAfter(READ_MS)
    return
  }
  const field = target.closest(FIELD)
  const place = isTextField(field) ? field : !target.closest(BUTTON) && target.closest(CONVERSATION)
  isForMissedPlace = isMeantForMissedPlace(target)
  if (isForMissedPlace) {
    missedPlaceAt = Number.NEGATIVE_INFINITY // the next press counts
    if (target.closest(BUTTON)) event.stopPropagation() // a voice note begins as the button goes down
    return
  }
  note(place ? 'writing' : 'other', place || target)
  pressed = last
  if (place && place !== field) forgetAfter(RESULT_WAIT_MS) // by then they only read there
}

function onClick(event: MouseEvent): void {
  const { detail, target } = event
  if (!(target instanceof Element)) return
  if (detail === 0) note(kindOfPress(target), target)
  else if (isForMissedPlace && target.closest(BUTTON)) {
    event.preventDefault()
    event.stopImmediatePropagation()
    tellWriter()
  } else if (hasSlippedAway(target)) {
    noteMissedClick(pressed?.on)
  } else if (pressed?.kind === 'other' && pressed.at === last?.at) {
    last = { ...pressed, at: performance.now() } // acts only now that the button is let go
  }
}

/** What takes the focus by itself does so at once. Later it is a screen reader, whose keys the page doesn't see. */
function comesAtOnce(): boolean {
  refusedAt ??= performance.now()
  return performance.now() - refusedAt < TYPING_PAUSE_MS
}

function onFocus({ target }: Event): void {
  if (!(target instanceof HTMLElement) || !last) return
  const wasInSurface = last.on.closest(SURFACE)
  if (isTextField(target)) {
    const isLate = isAdrift() && !comesAtOnce()
    if (last.kind !== 'writing' || goesOnIn(target) || isLate)
      note('writing', target, last.at) // nothing was done now
    else if (isAdrift()) giveUp(target)
  } else if (last.kind === 'press' && wasInSurface && !wasInSurface.contains(target)) {
    // A menu or question that is answered gives the focus back to what it was opened from: there the press counts.
    last = { ...last, on: target }
  }
}

/** Only who is cut off in mid-sentence is held back until a click or Tab. Others may begin one before they see it. */
function onBlur({ target }: Event): void {
  if (last?.kind !== 'writing' || last.on !== target) return
  const isCutOff = document.hasFocus() && sinceLast() < TYPING_PAUSE_MS
  const wasIdle = sinceLast() > RESULT_WAIT_MS && last.on.matches(COMPOSER) && last.on.textContent === ''
  if (!isCutOff) forgetAfter(wasIdle ? LOOK_UP_MS : RESULT_WAIT_MS)
}

export function followInput(): void {
  noteRequest()
  listen(window, 'keydown', onKeyDown, true)
  listen(window, 'pointerdown', onPointerDown, true)
  listen(window, 'click', onClick, true)
  listen(window, 'focusin', onFocus, true)
  listen(window, 'focusout', onBlur, true)
}
