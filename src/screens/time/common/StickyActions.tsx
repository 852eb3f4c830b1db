import { type ReactNode, useEffect, useRef } from 'react'
import { StatusLine } from '../../../ground/ui/controls/index.ts'
import styles from './common.module.css'

interface StickyActionsProps {
  /** Why they can't be pressed, in one line. */
  refusal?: string | null
  /** What the last press brought. It stands right above them, and must be seen before the next press. */
  answer: unknown
  children: ReactNode
}

/** The buttons at the end of a long editor, which stay in sight. */
export function StickyActions({ refusal, answer, children }: StickyActionsProps) {
  const actions = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (answer) actions.current?.previousElementSibling?.scrollIntoView({ block: 'nearest' })
  }, [answer])
  return (
    <div ref={actions} className={`${styles.actions} ${styles.sticky}`}>
      <StatusLine tone="error" className={styles.refusal}>
        {refusal}
      </StatusLine>
      {children}
    </div>
  )
}
