// The lists of the company's settings panes.
import type { ComponentProps, ReactNode } from 'react'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { FocusKeeper } from '../../../ground/ui/overlay/index.ts'
import styles from './lists.module.css'

/** A list with what stands above and below it. Keeps the focus when the row that had it goes. */
export function Stack({ children }: { children: ReactNode }) {
  return <FocusKeeper className={styles.stack}>{children}</FocusKeeper>
}

export function Rows({ label, children }: { label: string; children: ReactNode }) {
  return (
    <ul className={styles.rows} aria-label={label}>
      {children}
    </ul>
  )
}

interface RowLineProps {
  lead?: ReactNode
  title: ReactNode
  meta?: ReactNode
  /** The row's buttons or fields. */
  children?: ReactNode
}

export function RowLine({ lead, title, meta, children }: RowLineProps) {
  return (
    <div className={styles.line}>
      {lead}
      <div className={styles.words}>
        <div className={styles.title}>{title}</div>
        {meta && <div className="field-note">{meta}</div>}
      </div>
      <div className={styles.buttons}>{children}</div>
    </div>
  )
}

export function RowAction({ className, ...button }: ComponentProps<typeof Button>) {
  return (
    <Button
      type="button"
      variant="ghost"
      singleClick
      className={classNames('small', styles.action, className)}
      {...button}
    />
  )
}

/** Fields side by side, which wrap in a narrow pane. */
export function FieldLine({ children }: { children: ReactNode }) {
  return <div className={styles.fields}>{children}</div>
}

export function Note({ children }: { children: ReactNode }) {
  return <p className="field-note">{children}</p>
}

interface CheckProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  onChange(checked: boolean): void
}

export function Check({ children, onChange, ...input }: CheckProps) {
  return (
    <label className="check">
      <input type="checkbox" onChange={({ target }) => onChange(target.checked)} {...input} />
      {children}
    </label>
  )
}
