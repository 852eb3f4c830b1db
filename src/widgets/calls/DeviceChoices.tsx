import { type ReactNode, useId } from 'react'
import { type DeviceOption, NS_TIERS, type NsMode } from '../../domains/calls/index.ts'
import { ChoiceCards } from '../../ground/ui/controls/index.ts'

interface DeviceSelectProps {
  label: string
  ariaLabel?: string
  value: string
  options: readonly DeviceOption[]
  /** Without a visible caption, for a row that has its own. */
  bare?: boolean
  onChange(id: string): void
  children?: ReactNode
}

export function DeviceSelect({ label, ariaLabel, value, options, bare, onChange, children }: DeviceSelectProps) {
  const id = useId()
  // A device that the platform doesn't reveal has the empty id, like "Default".
  const distinct = options.filter((option, at) => options.findIndex((first) => first.value === option.value) === at)
  return (
    <div className="field">
      {!bare && <label htmlFor={id}>{label}</label>}
      <select
        id={id}
        className="select"
        aria-label={ariaLabel ?? label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      >
        {distinct.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
      {children}
    </div>
  )
}

interface NoiseSuppressionChoicesProps {
  value: NsMode
  bare?: boolean
  onChange(mode: NsMode): void
}

export function NoiseSuppressionChoices({ value, bare, onChange }: NoiseSuppressionChoicesProps) {
  const label = 'Noise suppression'
  return (
    <div className="field">
      {!bare && <span className="name">{label}</span>}
      <ChoiceCards stacked label={label} options={NS_TIERS} value={value} onPick={onChange} />
    </div>
  )
}
