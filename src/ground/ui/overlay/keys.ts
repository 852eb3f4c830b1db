const INPUT_METHOD_KEY_CODE = 229 // the key that starts a composition is not yet marked as composing

/** Whether the key belongs to an input method, where Enter picks a candidate and Escape drops it. */
export function isComposing(event: KeyboardEvent | { nativeEvent: KeyboardEvent }): boolean {
  const key = 'nativeEvent' in event ? event.nativeEvent : event
  return key.isComposing || key.keyCode === INPUT_METHOD_KEY_CODE
}

/** An Escape that is neither an input method's nor claimed by an earlier handler. */
export const isFreeEscape = (event: KeyboardEvent): boolean =>
  event.key === 'Escape' && !event.defaultPrevented && !isComposing(event)

/**
 * The Latin letter that a shortcut goes by, or an empty text. On a layout without such letters it is the one at the key's
 * place, but not with Alt: that is AltGr, which types characters.
 */
export function letterOf({ key, code, altKey }: Pick<KeyboardEvent, 'key' | 'code' | 'altKey'>): string {
  if (/^[a-z]$/i.test(key)) return key.toLowerCase()
  const place = altKey ? null : /^Key([A-Z])$/.exec(code)
  return place?.[1]?.toLowerCase() ?? ''
}

export const isPasteChord = (event: Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'metaKey'>): boolean =>
  event.ctrlKey && !event.altKey && !event.metaKey && letterOf(event) === 'v'

/** A character, or a paste. Ctrl with Alt is AltGr, which types characters. */
export const typesText = (event: KeyboardEvent): boolean =>
  isPasteChord(event) || (event.key.length === 1 && event.ctrlKey === event.altKey && !event.metaKey)

const TEXT_ENTRY = 'input, textarea, select'

export const isTextEntry = (target: EventTarget | null | undefined): target is HTMLElement =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches(TEXT_ENTRY))

const TAKES_NO_TEXT =
  'select, input:is([type="checkbox"], [type="radio"], [type="range"], [type="file"], [type="button"], [type="submit"])'

export const isTextField = (target: EventTarget | null | undefined): target is HTMLElement =>
  isTextEntry(target) && !target.matches(TAKES_NO_TEXT)
