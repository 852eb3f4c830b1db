import { useId } from 'react'
import { Button } from '../controls/index.ts'
import styles from './MenuConfirm.module.css'

interface MenuConfirmProps {
  title: string
  body?: string
  confirmLabel: string
  onCancel(): void
  onConfirm(): void
}

/** A question asked inside a menu. "Cancel" has the focus, so that a stray Enter destroys nothing. */
export function MenuConfirm({ title, body, confirmLabel, onCancel, onConfirm }: MenuConfirmProps) {
  const bodyId = useId()
  return (
    <div role="alertdialog" aria-label={title} aria-describedby={body && bodyId} className={styles.confirm}>
      <p className={styles.title}>{title}</p>
      {body && (
        <p id={bodyId} className={styles.body}>
          {body}
        </p>
      )}
      <Button type="button" className={styles.cancel} autoFocus onClick={onCancel}>
        Cancel
      </Button>
      <Button type="button" className={styles.destroy} onClick={onConfirm}>
        {confirmLabel}
      </Button>
    </div>
  )
}
