import { type ComponentProps, type KeyboardEvent, type SyntheticEvent, useState } from 'react'
import { SPOILER_CLASS } from '../../../../shared/markup/tree.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'

/** Hidden words are inert: nothing selects, finds, reads out or presses them. */
export function Spoiler({ children, 'aria-label': label, ...attributes }: ComponentProps<'span'>) {
  const [revealed, setRevealed] = useState(false)

  // Without the default action, the click that reveals doesn't also follow a link around the spoiler.
  const reveal = (event: SyntheticEvent) => {
    if (!revealed) event.preventDefault()
    setRevealed(true)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    reveal(event)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: the words of a button don't flow with the line
    <span
      {...attributes}
      role="button"
      tabIndex={0}
      className={classNames(SPOILER_CLASS, revealed && 'revealed')}
      aria-label={revealed ? undefined : label}
      aria-expanded={revealed}
      onClick={reveal}
      onKeyDown={onKeyDown}
    >
      <span inert={!revealed}>{children}</span>
    </span>
  )
}
