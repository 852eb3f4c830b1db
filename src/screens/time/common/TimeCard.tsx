// The frame of a time card, and the lines by which it says that something is loading, failed or has to wait.
import { type ReactNode, useId } from 'react'
import { HOURS_OFFLINE } from '../../../../shared/time/hours/changes.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { classNames, StatusLine } from '../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRetry } from '../../../ground/ui/rows/index.ts'
import styles from './common.module.css'

interface TimeCardProps {
  title: ReactNode
  /** Stands at the end of the heading's line. */
  action?: ReactNode
  className?: string
  children: ReactNode
}

export function TimeCard({ title, action, className, children }: TimeCardProps) {
  const titleId = useId()
  return (
    <section className={classNames(styles.card, className)} aria-labelledby={titleId}>
      <div className={styles.head}>
        <h3 id={titleId}>{title}</h3>
        {action}
      </div>
      {children}
    </section>
  )
}

interface LoadNoteProps {
  failed: boolean
  loading: ReactNode
  failure: ReactNode
  onRetry(): void
  /** "Try again" by default. */
  retryLabel?: string
}

/** Stands in for what a read hasn't brought yet. */
export function LoadNote({ failed, loading, failure, onRetry, retryLabel }: LoadNoteProps) {
  return (
    <div role="status">
      {failed ? (
        <SettingsNote tone="error" action={<SettingsRetry label={retryLabel} onRetry={onRetry} />}>
          {failure}
        </SettingsNote>
      ) : (
        <p className="field-note">{loading}</p>
      )}
    </div>
  )
}

export const useOnline = (): boolean => useConnectionApi((api) => api.authed)

/** Says why the controls beside it are inert. Takes no room while online. */
export function OfflineNote() {
  return <StatusLine>{!useOnline() && HOURS_OFFLINE}</StatusLine>
}

/** The same at the top of a settings pane, where it stays in sight. */
export function PaneOfflineNote() {
  return (
    <div role="status" className={styles.offline}>
      {!useOnline() && <SettingsNote tone="warn">{HOURS_OFFLINE}</SettingsNote>}
    </div>
  )
}

/** Draws nothing without a text. */
export function ErrorLine({ children }: { children?: ReactNode }) {
  if (!children) return null
  return (
    <p role="alert" className="field-note error">
      {children}
    </p>
  )
}
