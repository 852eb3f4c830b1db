const INPUT_METHOD_KEY_CODE = 229 // the key that starts a composition is not yet marked as composing

/** Whether the key belongs to an input method, where Enter picks a candidate and Escape drops it. */
export function isComposing(event: KeyboardEvent | { nativeEvent: KeyboardEvent }): boolean {
  const key = 'nativeEvent' in event ? event.nativeEvent : event
  return key.isComposing || key.keyCode === INPUT_METHOD_KEY_CODE
}

/** An Escape that is neither an input method's nor claimed by an earlier handler. */
export const isFreeEscape = (event: KeyboardEvent): boolean =>
  event.key === 'Escape' && !event.defaultPrevented && !isComposing(event)

/** Ctrl+V: by the letter on Latin layouts, by the key's place on the others. */
export function isPasteChord(event: Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'metaKey'>): boolean {
  if (!event.ctrlKey || event.altKey || event.metaKey) return false
  return /^[a-z]$/i.test(event.key) ? event.key.toLowerCase() === 'v' : event.code === 'KeyV'
}

const TEXT_ENTRY = 'input, textarea, select'

export const isTextEntry = (target: EventTarget | null | undefined): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches(TEXT_ENTRY))
