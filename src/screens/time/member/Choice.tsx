/*
 * Two labelled form fields that tie a visible label to its control through a generated id, one for
 * a segmented choice and one for a native select.
 */
import { type ComponentProps, useId } from 'react'
import { Segmented, type SegmentedOption } from '../../../ground/ui/controls/index.ts'
import styles from './ask.module.css'

interface ChoiceProps<Value> {
  label: string
  options: readonly SegmentedOption<Value>[]
  /**
   * NoInfer leaves Value to be inferred from the options alone, so a value that isn't among them
   * fails to compile instead of widening the type.
   */
  value: NoInfer<Value>
  onPick(value: NoInfer<Value>): void
}

/** A few options side by side, under their label. */
export function Choice<Value extends string>({ label, ...choice }: ChoiceProps<Value>) {
  const id = useId()
  return (
    <div className={`field ${styles.choice}`}>
      <span id={id} className="name">
        {label}
      </span>
      <Segmented labelledBy={id} {...choice} />
    </div>
  )
}

export function SelectField({ label, ...select }: ComponentProps<'select'> & { label: string }) {
  const id = useId()
  return (
    <div className="field">
      <label htmlFor={id}>{label}</label>
      <select id={id} className="select" {...select} />
    </div>
  )
}
