import { type ReactNode, useId } from 'react'
import { classNames } from './class-names.ts'

interface OnOff {
  checked: boolean
  onChange(checked: boolean): void
  disabled?: boolean
}

interface SwitchProps extends OnOff {
  id?: string
  ariaLabel?: string
  ariaLabelledBy?: string
  ariaDescribedBy?: string
}

export function Switch({ id, checked, onChange, disabled, ariaLabel, ariaLabelledBy, ariaDescribedBy }: SwitchProps) {
  return (
    <span className="switch">
      <input
        id={id}
        type="checkbox"
        checked={checked}
        disabled={disabled}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabelledBy}
        aria-describedby={ariaDescribedBy}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span className="track" aria-hidden />
    </span>
  )
}

/** A switch and its text on one line, as one target. */
export function Toggle({ strong, children, ...state }: OnOff & { strong?: boolean; children: ReactNode }) {
  const id = useId()
  return (
    <label htmlFor={id} className={classNames('toggle-line', strong && 'strong', state.disabled && 'disabled')}>
      <span className="text">{children}</span>
      <Switch id={id} {...state} />
    </label>
  )
}
