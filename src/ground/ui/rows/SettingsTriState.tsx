import Check from 'lucide-react/icons/check'
import Minus from 'lucide-react/icons/minus'
import X from 'lucide-react/icons/x'
import type { KeyboardEvent } from 'react'
import { classNames, hasCommandModifier, nextRadioIndex } from '../controls/index.ts'

const TRI_STATES = [
  { state: 'deny', label: 'Deny', Icon: X },
  { state: 'inherit', label: 'Inherit', Icon: Minus },
  { state: 'allow', label: 'Allow', Icon: Check },
] as const

export type TriState = (typeof TRI_STATES)[number]['state']

const END_KEYS: Record<string, number> = { Home: 0, End: TRI_STATES.length - 1 }

interface SettingsTriStateProps {
  value: TriState
  onChange(value: TriState): void
  disabled?: boolean
  ariaLabel?: string
  ariaLabelledBy?: string
  ariaDescribedBy?: string
}

export function SettingsTriState(props: SettingsTriStateProps) {
  const { value, onChange, disabled, ariaLabel, ariaLabelledBy, ariaDescribedBy } = props

  const pickByKey = (event: KeyboardEvent) => {
    if (disabled || hasCommandModifier(event)) return
    const buttons = [...event.currentTarget.querySelectorAll('button')]
    const focused = buttons.findIndex((button) => button.contains(document.activeElement))
    const from = focused >= 0 ? focused : TRI_STATES.findIndex(({ state }) => state === value)
    const to = END_KEYS[event.key] ?? nextRadioIndex(event.key, from, TRI_STATES.length) ?? -1
    const reached = TRI_STATES[to]
    if (!reached) return
    event.preventDefault()
    onChange(reached.state)
    buttons[to]?.focus()
  }

  return (
    <div
      className="segmented tri"
      role="radiogroup"
      aria-label={ariaLabel}
      aria-labelledby={ariaLabelledBy}
      aria-describedby={ariaDescribedBy}
      aria-disabled={disabled || undefined}
      onKeyDown={pickByKey}
    >
      {TRI_STATES.map(({ state, label, Icon }) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio holds no icon, and knows neither Home nor End
        <button
          key={state}
          type="button"
          role="radio"
          className={classNames(state, state === value && 'on')}
          aria-checked={state === value}
          tabIndex={state === value ? 0 : -1}
          disabled={disabled}
          onClick={() => onChange(state)}
        >
          <Icon className="icon xs" aria-hidden />
          {label}
        </button>
      ))}
    </div>
  )
}
