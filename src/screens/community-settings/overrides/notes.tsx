// Notes that the role editor and the channel permissions dialog share.
import type { ReactNode } from 'react'
import { SettingsNote } from '../../../ground/ui/rows/index.ts'
import styles from './notes.module.css'

/** A note that is spoken when it appears. Keep it mounted: without content it takes no room. */
export function LiveWarning({ hidden, children }: { hidden?: boolean; children: ReactNode }) {
  return (
    <div role="status" className={`live-region ${styles.live}`} hidden={hidden}>
      {children && <SettingsNote tone="warn">{children}</SettingsNote>}
    </div>
  )
}

/** Why rows are locked. A reason that doesn't apply is `false`. */
export function LockNote({ children }: { children: readonly ReactNode[] }) {
  if (!children.some(Boolean)) return null
  return (
    <div className={styles.locks}>
      <SettingsNote tone="info">{children}</SettingsNote>
    </div>
  )
}

export function LockReason({ lead, children }: { lead: string; children: ReactNode }) {
  return (
    <span className={styles.reason}>
      <b>{lead}</b> {children}{' '}
    </span>
  )
}

/** A permission's name, followed by its chips. */
export function TaggedLabel({ label, children }: { label: string; children: ReactNode }) {
  return (
    <span className={styles.tagged}>
      {label} {children}
    </span>
  )
}
