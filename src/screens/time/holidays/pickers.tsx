// The fields that say when a holiday falls.
import type { TemplateRecurrence } from '../../../../shared/frames/index.ts'
import type { CompanyDraft } from '../../../../shared/time/holidays/company-draft.ts'
import { MONTHS, NTH } from '../../../../shared/time/holidays/texts.ts'
import { DAY_NAMES } from '../../../../shared/time/hours/weeks.ts'
import { HOLIDAY_EVERY_N_MAX } from '../../../../shared/time/limits.ts'
import { DayField } from '../common/index.ts'
import styles from './holidays.module.css'

/**
 * Values keep their own type here, although a select element hands back text.
 */
type Options<Value> = readonly (readonly [value: Value, label: string])[]

const TEMPLATE_KINDS: Options<TemplateRecurrence['kind']> = [
  ['every', 'Every year'],
  ['everyN', 'Every N years from…'],
  ['never', 'Never'],
]
const COMPANY_KINDS: Options<CompanyDraft['kind']> = [
  ['fixed', 'Every year on'],
  ['nth', 'The nth weekday of a month'],
  ['once', 'Once, on'],
]
/**
 * Months count from 1, so the first name gets 1. Weekdays below count from 0, by their place in
 * DAY_NAMES.
 */
const MONTH_OPTIONS: Options<number> = MONTHS.map((name, at) => [at + 1, name])
const WEEKDAY_OPTIONS: Options<number> = DAY_NAMES.map((name, at) => [at, name])
const NTH_OPTIONS: Options<number> = [...NTH].map(([n, word]) => [n, `The ${word}`])

interface Controlled<Value> {
  value: Value
  onChange(value: Value): void
}

/**
 * The chosen text is matched against each option's value as a string, and the option's own value
 * is passed on: "3" comes back as the number 3. Without a match the current value is kept.
 */
function Picker<Value extends string | number>(props: Controlled<Value> & { label: string; options: Options<Value> }) {
  const { label, options, value, onChange } = props
  return (
    <select
      className="select"
      aria-label={label}
      value={value}
      onChange={({ target }) => onChange(options.find(([option]) => String(option) === target.value)?.[0] ?? value)}
    >
      {options.map(([option, text]) => (
        <option key={option} value={option}>
          {text}
        </option>
      ))}
    </select>
  )
}

/** An emptied field is NaN, which every check refuses. A zero would show under the cursor. */
function NumberInput({
  label,
  value,
  onChange,
  ...bounds
}: Controlled<number> & { label: string; min?: number; max?: number }) {
  // Number('') would be 0, so empty text is tested first; a typed "0" is not empty and stays 0.
  // The bounds guide the browser's control but do not stop a typed value outside them from
  // reaching onChange.
  return (
    <input
      type="number"
      className="input"
      aria-label={label}
      value={Number.isFinite(value) ? value : ''}
      onChange={({ target }) => onChange(target.value ? Number(target.value) : Number.NaN)}
      {...bounds}
    />
  )
}

/**
 * Picking everyN starts at every 5 years from the current year. The other kinds carry nothing but
 * kind, so switching away and back loses the numbers entered before. Editing one number spreads
 * the current value and so keeps the other.
 */
export function TemplateRecurrencePicker(props: Controlled<TemplateRecurrence> & { name: string; disabled: boolean }) {
  const { name, value, disabled, onChange } = props
  return (
    <fieldset className={styles.picker} disabled={disabled}>
      <Picker
        label={`How often ${name} is a holiday`}
        options={TEMPLATE_KINDS}
        value={value.kind}
        onChange={(kind) => onChange(kind === 'everyN' ? { kind, n: 5, fromYear: new Date().getFullYear() } : { kind })}
      />
      {value.kind === 'everyN' && (
        <>
          <NumberInput
            label="Every how many years"
            min={2}
            max={HOLIDAY_EVERY_N_MAX}
            value={value.n}
            onChange={(n) => onChange({ ...value, n })}
          />
          years from
          <NumberInput
            label="Starting year"
            value={value.fromYear}
            onChange={(fromYear) => onChange({ ...value, fromYear })}
          />
        </>
      )}
    </fieldset>
  )
}

export function CompanyRecurrenceFields({
  value,
  disabled,
  onChange,
}: Controlled<CompanyDraft> & { disabled: boolean }) {
  // Builds the value and onChange pair for one draft field, ready to spread into a control, with
  // the type tied to that field's name.
  const field = <Name extends keyof CompanyDraft>(name: Name): Controlled<CompanyDraft[Name]> => ({
    value: value[name],
    // The copy keeps fields that are out of sight, so a switch from fixed to once and back finds
    // the day and month again. It starts from the value of this render, so changing two fields at
    // once takes a single onChange call.
    onChange: (next) => onChange({ ...value, [name]: next }),
  })
  // Fixed and nth days share the month menu at the end, while a one-time day takes its whole date
  // from the date field.
  return (
    <fieldset className={styles.picker} disabled={disabled}>
      <Picker label="When it falls" options={COMPANY_KINDS} {...field('kind')} />
      {value.kind === 'fixed' && <NumberInput label="Day of the month" min={1} max={31} {...field('day')} />}
      {value.kind === 'nth' && (
        <>
          <Picker label="Which one" options={NTH_OPTIONS} {...field('n')} />
          <Picker label="Weekday" options={WEEKDAY_OPTIONS} {...field('weekday')} />
          of
        </>
      )}
      {value.kind === 'once' ? (
        <DayField labelHidden label="Date" value={value.dayKey} onChange={(dayKey) => onChange({ ...value, dayKey })} />
      ) : (
        <Picker label="Month" options={MONTH_OPTIONS} {...field('month')} />
      )}
    </fieldset>
  )
}
