import { useEffect, useMemo } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useStable } from '../../../ground/state/latest.ts'

/** How long a sent change waits to show up in the community's state before it counts as lost. */
export const ECHO_WAIT_MS = 5000

export const useOnline = (): boolean => useConnectionApi((connection) => connection.authed)

/**
 * Calls `onLapse` when the change that was sent at the monotonic time `at` is still awaited after `ECHO_WAIT_MS`.
 * No answer can come while offline, so the wait starts again with the next connection.
 */
export function useEchoWait(awaited: { at: number } | null | undefined, onLapse: () => void): void {
  const online = useOnline()
  const onlineSince = useMemo(() => (online ? systemClock.monotonic() : null), [online])
  const lapse = useStable(onLapse)
  useEffect(() => {
    if (!awaited || onlineSince === null) return
    return systemClock.after(Math.max(awaited.at, onlineSince) + ECHO_WAIT_MS - systemClock.monotonic(), lapse)
  }, [awaited, onlineSince, lapse])
}
