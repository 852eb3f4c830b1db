import type { KeyboardEvent } from 'react'

export const hasCommandModifier = (event: { altKey: boolean; ctrlKey: boolean; metaKey: boolean }): boolean =>
  event.altKey || event.ctrlKey || event.metaKey

/** Where an arrow key leads from `index` in a group of `count` radios, wrapping around; null for any other key. */
export function nextRadioIndex(key: string, index: number, count: number): number | null {
  if (count < 2) return null
  if (key === 'ArrowRight' || key === 'ArrowDown') return (index + 1) % count
  if (key === 'ArrowLeft' || key === 'ArrowUp') return (index - 1 + count) % count
  return null
}

/** The keys of the radio at `index`. The choice and the focus move together. */
export function rovingRadioKeyDown(
  event: KeyboardEvent,
  index: number,
  count: number,
  select: (index: number) => void,
) {
  const next = hasCommandModifier(event) ? null : nextRadioIndex(event.key, index, count)
  if (next === null) return
  event.preventDefault()
  select(next)
  event.currentTarget.closest('[role="radiogroup"]')?.querySelectorAll<HTMLElement>('[role="radio"]')[next]?.focus()
}
