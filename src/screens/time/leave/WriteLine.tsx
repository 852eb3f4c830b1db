import type { ReactNode } from 'react'
import { FAILED, type WriteStatus } from '../../../domains/time/index.ts'
import { StatusLine } from '../../../ground/ui/controls/index.ts'

interface WriteLineProps {
  /** What is wrong with the text in the field. It comes before everything else. */
  problem?: string | false | null
  status: WriteStatus
  /** False while the field differs from what was saved. */
  saved: string | false
  /** Shown when there is nothing else to say. */
  children?: ReactNode
}

/** The line under a field that says how its write went. */
export function WriteLine({ problem, status, saved, children }: WriteLineProps) {
  const error = problem || (status === 'failed' && FAILED)
  if (error) return <StatusLine tone="error">{error}</StatusLine>
  return status === 'saved' && saved ? <StatusLine tone="ok">{saved}</StatusLine> : <StatusLine>{children}</StatusLine>
}
