import { useEffect } from 'react'
import type { GatewayChannel } from './channel.ts'

/** After sleep, a locked screen or a change of network, a socket often still reads as open while it is dead. */
export function useWakeLiveness(gwRef: GatewayChannel['gwRef']): void {
  useEffect(() => {
    const probe = () => gwRef.current?.verifyLiveness()
    const stopWaking = window.palvorin?.onWoke(probe)
    window.addEventListener('online', probe)
    return () => {
      stopWaking?.()
      window.removeEventListener('online', probe)
    }
  }, [gwRef])
}
