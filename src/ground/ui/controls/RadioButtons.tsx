import type { KeyboardEvent } from 'react'
import { classNames } from './class-names.ts'
import { hasCommandModifier, nextRadioIndex } from './radio-keys.ts'
import type { SegmentedOption } from './Segmented.tsx'
import { isTabStop } from './tab-keys.ts'

interface RadioButtonsProps<Value> {
  label: string
  describedBy?: string
  options: readonly SegmentedOption<Value>[]
  /** Any other value checks none of them. */
  value: string
  /** Also called for the one that is checked. */
  onPick(value: Value): void
}

/** Looks like `Segmented`, but is one Tab stop, and the arrow keys choose. */
export function RadioButtons<Value extends string>(props: RadioButtonsProps<Value>) {
  const { label, describedBy, options, value, onPick } = props
  const checked = options.findIndex((option) => option.value === value)

  function moveFrom(index: number, event: KeyboardEvent) {
    const next = hasCommandModifier(event) ? null : nextRadioIndex(event.key, index, options.length)
    const option = options[next ?? -1]
    if (next === null || !option) return
    event.preventDefault()
    onPick(option.value)
    event.currentTarget.parentElement?.querySelectorAll('button')[next]?.focus()
  }

  return (
    <div role="radiogroup" className="segmented" aria-label={label} aria-describedby={describedBy}>
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio reports no press while it is checked
        <button
          key={option.value}
          type="button"
          role="radio"
          className={classNames(index === checked && 'on')}
          aria-checked={index === checked}
          tabIndex={isTabStop(index, checked) ? 0 : -1}
          onClick={() => onPick(option.value)}
          onKeyDown={(event) => moveFrom(index, event)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
