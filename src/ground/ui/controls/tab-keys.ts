import type { KeyboardEvent } from 'react'
import { hasCommandModifier, nextRadioIndex } from './radio-keys.ts'

function nextTabIndex(key: string, index: number, count: number): number | null {
  if (key === 'Home') return 0
  if (key === 'End') return count - 1
  return key === 'ArrowLeft' || key === 'ArrowRight' ? nextRadioIndex(key, index, count) : null
}

/** One tab of a list is in the Tab order: the selected one, or the first while none is (-1). */
export const isTabStop = (index: number, selectedIndex: number): boolean => index === Math.max(selectedIndex, 0)

/** The keys of the tab at `index`. The selection follows the focus. */
export function rovingTabKeyDown(event: KeyboardEvent, index: number, count: number, select: (index: number) => void) {
  const next = hasCommandModifier(event) ? null : nextTabIndex(event.key, index, count)
  if (next === null) return
  event.preventDefault()
  select(next)
  event.currentTarget.closest('[role="tablist"]')?.querySelectorAll<HTMLElement>('[role="tab"]')[next]?.focus()
}
