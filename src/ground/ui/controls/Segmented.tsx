import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'

export interface SegmentedOption<Value> {
  value: Value
  label: ReactNode
}

interface SegmentedProps<Value> {
  label?: string
  labelledBy?: string
  describedBy?: string
  options: readonly SegmentedOption<Value>[]
  value: NoInfer<Value> | null | undefined
  onPick(value: NoInfer<Value>): void
}

export function Segmented<Value extends string | number | null>(props: SegmentedProps<Value>) {
  const { label, labelledBy, describedBy, options, value, onPick } = props
  return (
    <fieldset
      className="segmented"
      aria-label={labelledBy ? undefined : label}
      aria-labelledby={labelledBy}
      aria-describedby={describedBy}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className={classNames(option.value === value && 'on')}
          aria-pressed={option.value === value}
          onClick={() => onPick(option.value)}
        >
          {option.label}
        </button>
      ))}
    </fieldset>
  )
}
