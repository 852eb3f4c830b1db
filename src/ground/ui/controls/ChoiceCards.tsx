import { type ReactNode, useId } from 'react'
import styles from './ChoiceCards.module.css'
import { classNames } from './class-names.ts'

interface ChoiceCardsProps<Value> {
  label: string
  options: readonly { value: Value; label: string; hint: string }[]
  value: Value
  /** One card under the other. */
  stacked?: boolean
  picture?(value: Value): ReactNode
  onPick(value: Value): void
}

/** Radio buttons drawn as cards. A card with a picture shows no button of its own. */
export function ChoiceCards<Value extends string>(props: ChoiceCardsProps<Value>) {
  const { label, options, value, stacked, picture, onPick } = props
  const name = useId()
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={classNames(picture ? styles.pictured : styles.plain, stacked && styles.stacked)}
    >
      {options.map((option) => (
        <label key={option.value} className={styles.choice}>
          <span className={picture ? styles.unseen : 'check'}>
            <input
              type="radio"
              name={name}
              checked={option.value === value}
              aria-labelledby={`${name}-${option.value}`}
              aria-describedby={`${name}-${option.value}-hint`}
              onChange={() => onPick(option.value)}
            />
          </span>
          {picture?.(option.value)}
          <span className={styles.words}>
            <b id={`${name}-${option.value}`}>{option.label}</b>
            <span id={`${name}-${option.value}-hint`}>{option.hint}</span>
          </span>
        </label>
      ))}
    </div>
  )
}
