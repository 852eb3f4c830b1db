import type { LucideIcon } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { styleVariables } from '../../../ground/ui/controls/index.ts'
import styles from './Controls.module.css'

export const GAIN_STEP = 0.05

export const percent = (value: number) => `${Math.round(value * 100)}%`

interface VolumeSliderProps {
  label: string
  value: number
  max: number
  step: number
  title?: string
  disabled?: boolean
  onChange(value: number): void
}

export const VolumeSlider = ({ label, onChange, ...input }: VolumeSliderProps) => (
  <input
    {...input}
    type="range"
    className="slider"
    style={styleVariables({ '--fill': percent(input.value / input.max) })}
    aria-label={label}
    aria-valuetext={percent(input.value)}
    min={0}
    onChange={(event) => onChange(event.target.valueAsNumber)}
  />
)

const ARROW_STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 }

/** A slider as an item of a menu: Up and Down pass over it, Left and Right move it. */
export function VolumeRow({ icon: Icon, ...slider }: VolumeSliderProps & { icon: LucideIcon }) {
  const { label, value, max, step, disabled, onChange } = slider
  function nudge({ key, target, currentTarget }: KeyboardEvent) {
    const steps = ARROW_STEPS[key]
    if (!steps || disabled || target !== currentTarget) return
    onChange(Math.min(max, Math.max(0, Math.round((value + steps * step) * 100) / 100)))
  }
  return (
    <div role="menuitem" tabIndex={-1} aria-disabled={disabled} className={styles.volumeRow} onKeyDown={nudge}>
      <Icon className="icon s" aria-hidden />
      <span>{label}</span>
      <small aria-live="polite">{percent(value)}</small>
      <VolumeSlider {...slider} />
    </div>
  )
}
