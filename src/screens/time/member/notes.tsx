import TriangleAlert from 'lucide-react/icons/triangle-alert'
import type { ReactNode } from 'react'
import type { MyTime } from '../../../domains/time/index.ts'
import { classNames, StatusLine } from '../../../ground/ui/controls/index.ts'
import { LoadNote } from '../common/index.ts'
import styles from './member.module.css'

export function LoadState({ t, what }: { t: MyTime; what: string }) {
  const failure = `${what} didn’t load.`
  return <LoadNote failed={t.loadTimedOut} loading="Loading…" failure={failure} retryLabel="Retry" onRetry={t.retry} />
}

export function Warning({ children }: { children: ReactNode }) {
  return (
    <span className={styles.warning}>
      <TriangleAlert className="icon s" aria-hidden />
      <span>{children}</span>
    </span>
  )
}

/** Spoken when it changes. Takes no room without a text. */
export function WarningLine({ text, ...line }: { id?: string; className?: string; text: string | null }) {
  return <StatusLine {...line}>{text && <Warning>{text}</Warning>}</StatusLine>
}

/** Something that somebody has to set up before the member can go on. */
export function BlockingNote({ children }: { children: ReactNode }) {
  return (
    <p className={classNames(styles.text, styles.blocking)}>
      <Warning>{children}</Warning>
    </p>
  )
}

/** The member's own words. */
export function Quote({ children }: { children: string | undefined }) {
  if (!children) return null
  return (
    <p className={styles.text}>
      “<bdi>{children}</bdi>”
    </p>
  )
}
