// Moving among the picker's cells. Rows beyond the visible ones are drawn too, so a neighbour is always there.
import type { KeyboardEvent, MouseEvent } from 'react'
import { hasCommandModifier } from '../../../ground/ui/controls/index.ts'

/** For `onMouseDown`: the press leaves the focus, and a caret, where they are. */
export const keepFocus = (event: MouseEvent) => event.preventDefault()

const cellsIn = (element: Element) => [...element.querySelectorAll('button')]

/** Returns whether there is one. */
export function focusFirstVisibleCell(list: Element | null): boolean {
  if (!list) return false
  const { top } = list.getBoundingClientRect()
  const first = cellsIn(list).find((cell) => cell.getBoundingClientRect().top >= top)
  first?.focus()
  return first !== undefined
}

/** In the same column, or the last of a shorter row. */
function cellInRow(list: Element, cell: HTMLButtonElement, rowStep: number) {
  const rows = [...list.querySelectorAll('[data-cells]')].map(cellsIn)
  const rowIndex = rows.findIndex((row) => row.includes(cell))
  const column = rows[rowIndex]?.indexOf(cell) ?? 0
  const row = rows[rowIndex + rowStep]
  return row?.[column] ?? row?.at(-1)
}

function cellBeside(list: Element, cell: HTMLButtonElement, step: number) {
  const cells = cellsIn(list)
  return cells[cells.indexOf(cell) + step]
}

const NEIGHBOUR: Record<string, (list: Element, cell: HTMLButtonElement) => HTMLElement | undefined> = {
  ArrowLeft: (list, cell) => cellBeside(list, cell, -1),
  ArrowRight: (list, cell) => cellBeside(list, cell, 1),
  ArrowUp: (list, cell) => cellInRow(list, cell, -1),
  ArrowDown: (list, cell) => cellInRow(list, cell, 1),
}

/** For the list's `onKeyDown`. Up from the first row leads to `above`. */
export function moveByArrow(event: KeyboardEvent, above: HTMLElement | null): void {
  const find = NEIGHBOUR[event.key]
  if (!find || hasCommandModifier(event) || !(event.target instanceof HTMLButtonElement)) return
  event.preventDefault()
  const next = find(event.currentTarget, event.target) ?? (event.key === 'ArrowUp' ? above : null)
  next?.focus({ preventScroll: true })
  next?.scrollIntoView({ block: 'nearest' })
}
