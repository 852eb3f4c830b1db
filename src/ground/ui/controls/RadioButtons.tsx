import { type FocusEvent, type KeyboardEvent, type MouseEvent, useRef } from 'react'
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

function useReachedByKey() {
  const isReachedByKey = useRef(false)
  const isWindowLeft = useRef(false)
  const followFocus = {
    onFocus({ target }: FocusEvent) {
      if (!isWindowLeft.current) isReachedByKey.current = target.matches(':focus-visible') // any later key makes it so
      isWindowLeft.current = false
    },
    onBlur({ target }: FocusEvent) {
      isWindowLeft.current = document.activeElement === target
    },
    onClickCapture({ detail }: MouseEvent) {
      if (detail > 0) isReachedByKey.current = false
    },
  }
  return { isReachedByKey, followFocus }
}

/**
 * Looks like `Segmented`, but is one Tab stop, and the arrow keys choose. After a click they scroll, as they do elsewhere:
 * some choices are told to others at once.
 */
export function RadioButtons<Value extends string>(props: RadioButtonsProps<Value>) {
  const { label, describedBy, options, value, onPick } = props
  const checked = options.findIndex((option) => option.value === value)
  const { isReachedByKey, followFocus } = useReachedByKey()

  function moveFrom(index: number, event: KeyboardEvent) {
    const isChoosing = isReachedByKey.current && !hasCommandModifier(event)
    const next = isChoosing ? nextRadioIndex(event.key, index, options.length) : null
    const option = options[next ?? -1]
    if (next === null || !option) return
    event.preventDefault()
    onPick(option.value)
    event.currentTarget.parentElement?.querySelectorAll('button')[next]?.focus()
  }

  return (
    <div role="radiogroup" className="segmented" aria-label={label} aria-describedby={describedBy} {...followFocus}>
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
