import { type ReactNode, Suspense } from 'react'
import { useToast } from '../feedback/index.ts'
import { Boundary } from './Boundary.tsx'

interface LazyIslandProps {
  /** Called after a failure, so that the owner doesn't keep the missing content marked as open. */
  onFail?(): void
  children: ReactNode
}

/** Around a screen or dialog whose code loads on first use. Draws nothing while it loads, or once it has failed. */
export function LazyIsland({ onFail, children }: LazyIslandProps) {
  const toast = useToast()

  const report = (error: unknown) => {
    console.error('lazy chunk failed to load', error)
    toast('Couldn’t open that. If it keeps happening, restart Palvorin.', 'error', { key: 'lazy-island' })
    onFail?.()
  }
  return (
    <Boundary fallback={() => null} onError={report}>
      <Suspense>{children}</Suspense>
    </Boundary>
  )
}
