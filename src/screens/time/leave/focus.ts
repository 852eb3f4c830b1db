import { useRef } from 'react'
import { focusUnlessWriting } from '../../../ground/ui/overlay/index.ts'

export function keepFocus(panel: HTMLElement | null): void {
  if (!panel?.contains(document.activeElement)) focusUnlessWriting(panel)
}

/** For a field whose button goes away once nothing differs: `leaveButton` hands the button's focus to the input. */
export function useFieldFocus() {
  const [input, button] = [useRef<HTMLInputElement>(null), useRef<HTMLButtonElement>(null)]
  const leaveButton = () => void (button.current === document.activeElement && input.current?.focus())
  return { input, button, leaveButton }
}
