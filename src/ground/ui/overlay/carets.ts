// Focused other than by a click, a composer would begin at its start. This is where one was in it.
import { listen } from './events.ts'
import { isTextField } from './keys.ts'

const carets = new WeakMap<Element, Range>()

export function followCarets(): void {
  const onBlur = ({ target }: Event) => {
    const selection = getSelection()
    if (!isTextField(target) || !selection?.rangeCount || !target.contains(selection.anchorNode)) return
    carets.set(target, selection.getRangeAt(0).cloneRange())
  }
  listen(window, 'focusout', onBlur, true)
}

export function restoreCaret(field: Element): void {
  const caret = carets.get(field)
  if (!caret || field !== document.activeElement) return
  const { startContainer, startOffset, endContainer, endOffset } = caret
  getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
}
