import { takeNoPressYet } from '../controls/index.ts'
import { restoreCaret } from './carets.ts'
import { isTextField } from './keys.ts'
import { happensByItself } from './last-input.ts'

const POPOVER_FOCUSABLE =
  ':is(button, input, select, textarea):not(:disabled), a[href], [tabindex]:not([tabindex="-1"])'

export const queryAll = (root: Element, selector: string): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>(selector),
]

export function isFocusDropped(page: Document = document): boolean {
  const focused = page.activeElement
  return !focused || focused === page.body || !focused.isConnected
}

/** Moves the focus only if the focused element was removed. A press that was meant for that one is refused. */
export function focusIfDropped(element: HTMLElement | null | undefined, options?: FocusOptions): void {
  if (!element || !isFocusDropped(element.ownerDocument)) return
  if (element.tabIndex < 0) element.tabIndex = -1 // without the attribute, a heading takes no focus
  element.focus(options)
  takeNoPressYet(element)
}

/** To where it came from. If nobody has just closed what had it, a press on its way isn't meant for this either. */
export function giveFocusBack(opener: HTMLElement | undefined, options?: FocusOptions): void {
  if (!opener) return
  const isUnasked = happensByItself() // before the focus moves, which may take longer than an answer
  opener.focus(options)
  restoreCaret(opener)
  if (isUnasked) takeNoPressYet(opener)
}

/** For what comes later than the press that asked for it: whoever writes elsewhere by then isn't interrupted. */
export function focusUnlessWriting(element: HTMLElement | null | undefined): void {
  if (!isTextField(document.activeElement)) element?.focus()
}

export const canTakeFocusBack = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement &&
  element !== element.ownerDocument.body &&
  element.isConnected &&
  !element.matches(':disabled')

const isNamedRadio = (element: Element | null | undefined): element is HTMLInputElement =>
  element instanceof HTMLInputElement && element.type === 'radio' && element.name !== ''

export const sameRadioGroup = (a: Element | null | undefined, b: Element | null | undefined): boolean =>
  isNamedRadio(a) && isNamedRadio(b) && a.name === b.name && a.form === b.form

export const tabStops = (root: Element): HTMLElement[] => onePerRadioGroup(queryAll(root, POPOVER_FOCUSABLE))

/** A radio group is one Tab stop: its selected radio, else its first. */
export function onePerRadioGroup(candidates: HTMLElement[]): HTMLElement[] {
  const radios = candidates.filter(isNamedRadio)
  const stopOfGroup = (radio: HTMLInputElement) => {
    const group = radios.filter((other) => sameRadioGroup(radio, other))
    return group.find((other) => other.checked) ?? group[0]
  }
  return candidates.filter((candidate) => !isNamedRadio(candidate) || stopOfGroup(candidate) === candidate)
}

/** Focuses the first Tab stop, or `root` until content with one arrives. Returns the function that ends the waiting. */
export function focusFirstStop(root: HTMLElement): () => void {
  const focused = () => root.ownerDocument.activeElement
  const enter = () => (tabStops(root)[0] ?? root).focus()
  const arrivals = new MutationObserver(() => {
    if (focused() === root) enter()
    if (focused() !== root) arrivals.disconnect()
  })
  if (focused() === root || !root.contains(focused())) enter()
  arrivals.observe(root, { childList: true, subtree: true })
  return () => arrivals.disconnect()
}
