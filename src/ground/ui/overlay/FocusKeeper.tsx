import type { ReactNode } from 'react'
import { FOCUS_KEEPER } from './focus-heirs.ts'

const SHRINKS = { minWidth: 0 }

interface FocusKeeperProps {
  live?: boolean
  className?: string
  children: ReactNode
}

/** When a button inside it vanishes under the focus, the heading above goes on with it. */
export const FocusKeeper = ({ live, className, children }: FocusKeeperProps) => (
  <div {...FOCUS_KEEPER} className={className} style={SHRINKS} aria-live={live ? 'polite' : undefined}>
    {children}
  </div>
)
