import { useEffect } from 'react'
import { useStable } from '../../../ground/state/latest.ts'

/** Tells the panel whether its card holds an unsaved change, and that none is left when the card closes. */
export function useTellDirty(dirty: boolean, onDirtyChange: ((dirty: boolean) => void) | undefined): void {
  const tell = useStable((now: boolean) => onDirtyChange?.(now))
  useEffect(() => {
    tell(dirty)
    return () => void (dirty && tell(false))
  }, [dirty, tell])
}
