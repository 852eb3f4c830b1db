import type { ReactNode } from 'react'
import { classNames, Mark, StatusLine } from '../../ground/ui/controls/index.ts'
import styles from './SignInFrame.module.css'

interface SignInFrameProps {
  title?: string
  subtitle?: ReactNode
  /** Goes to the card. */
  className?: string
  children?: ReactNode
}

/** The centred card of every screen that comes before the home. Its children form a spaced column. */
export function SignInFrame({ title = 'Palvorin', subtitle, className, children }: SignInFrameProps) {
  return (
    <main className={styles.page}>
      <div className={classNames(styles.card, className)}>
        <Mark className={styles.mark} />
        <h1>{title}</h1>
        {subtitle && <div className={styles.subtitle}>{subtitle}</div>}
        {children && <div className={styles.body}>{children}</div>}
      </div>
    </main>
  )
}

export function ConnectingCard() {
  return (
    <SignInFrame
      className={styles.connecting}
      subtitle={<StatusLine className={styles.status}>Connecting…</StatusLine>}
    />
  )
}
