import type { KeyboardEvent, MouseEvent, ReactNode } from 'react'
import { classNames } from '../controls/index.ts'

/** Enter or Space on the row itself, not on a control inside it. */
const isRowActivation = ({ key, target, currentTarget }: KeyboardEvent): boolean =>
  target === currentTarget && (key === 'Enter' || key === ' ')

const isOnInnerButton = ({ target }: MouseEvent): boolean => target instanceof Element && !!target.closest('button')

interface RowButtonProps {
  /** It leads to the page that is showing. */
  selected?: boolean
  className?: string
  onSelect(): void
  onContextMenu?(event: MouseEvent): void
  children: ReactNode
}

/** A list row that is pressed as a whole, and may hold buttons that do something else. */
export function RowButton({ selected, className, onSelect, onContextMenu, children }: RowButtonProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isRowActivation(event)) return
    event.preventDefault()
    onSelect()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a <button> can't hold other buttons
    <div
      role="button"
      tabIndex={0}
      className={classNames('row', className)}
      aria-current={selected ? 'page' : undefined}
      onClick={(event) => isOnInnerButton(event) || onSelect()}
      onKeyDown={onKeyDown}
      onContextMenu={onContextMenu}
    >
      {children}
    </div>
  )
}
