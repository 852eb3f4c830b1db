import type { ComponentProps } from 'react'
import { classNames } from '../../../ground/ui/controls/index.ts'
import styles from './leave.module.css'

/** Fields and their button on one line. Enter in a field does what the submit button does. */
export function InlineForm({ onSave, className, ...form }: ComponentProps<'form'> & { onSave(): void }) {
  return (
    <form
      noValidate
      className={classNames(styles.line, className)}
      onSubmit={(event) => {
        event.preventDefault()
        onSave()
      }}
      {...form}
    />
  )
}
