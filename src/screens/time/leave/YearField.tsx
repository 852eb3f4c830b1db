import { isLeaveYear } from '../../../../shared/time/leave/window.ts'
import { Field } from '../../../ground/ui/controls/index.ts'
import styles from './leave.module.css'

export const NOT_A_YEAR = 'That is not a leave year.'

export interface YearProps {
  /** As it is typed. */
  year: string
  setYear(year: string): void
}

export function YearField({ year, setYear, disabled }: YearProps & { disabled?: boolean }) {
  return (
    <Field
      label="Leave year"
      inputMode="numeric"
      className={styles.year}
      aria-invalid={!isLeaveYear(year) || undefined}
      disabled={disabled}
      value={year}
      onChange={({ target }) => setYear(target.value)}
    />
  )
}
