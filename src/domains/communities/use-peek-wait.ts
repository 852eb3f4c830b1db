import { useEffect, useState } from 'react'
import { useStable } from '../../ground/state/latest.ts'
import { PEEK_TIMEOUT_MS } from './asks.ts'

/** Times the wait for an invite's preview. An answer ends the wait; `restart` is for a retry after the time-out. */
export function usePeekWait(answered: boolean, onTimeout?: () => void) {
  const [timedOut, setTimedOut] = useState(false)
  if (answered && timedOut) setTimedOut(false)
  const expire = useStable(() => {
    setTimedOut(true)
    onTimeout?.()
  })

  useEffect(() => {
    if (answered || timedOut) return
    const timer = setTimeout(expire, PEEK_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [answered, timedOut, expire])

  return { timedOut, restart: () => setTimedOut(false) }
}
