import { type ReactNode, useEffect, useState } from 'react'
import { classNames } from './class-names.ts'

// Screen readers speak only what changes in a region they already know, and learn of a new one a moment late.
const SETTLE_MS = 100

/** False for a moment after the first draw: until then a live region says nothing. */
function useSettled(): boolean {
  const [settled, setSettled] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(true), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [])
  return settled
}

interface StatusLineProps {
  id?: string
  tone?: 'ok' | 'error'
  /** Spoken, but not shown. */
  unseen?: boolean
  className?: string
  children?: ReactNode
}

/** A line that is spoken politely whenever it changes. Keep it mounted: without text it takes no room. */
export function StatusLine({ id, tone, unseen, className, children }: StatusLineProps) {
  const settled = useSettled()
  return (
    <div id={id} role="status" className={classNames(unseen ? 'sr' : 'field-note live-region', tone, className)}>
      {children ? (
        // The text shows at once, and is inserted again for screen readers.
        <span key={String(settled)} aria-hidden={!settled || undefined}>
          {children}
        </span>
      ) : null}
    </div>
  )
}
