import { useEffect, useState, useSyncExternalStore } from 'react'
import { startOfDay } from '../../../shared/days.ts'
import { deviceTimeZone } from '../../../shared/time/zones.ts'

// One timer set for midnight would be late after a sleep, and wrong after a change of time zone.
const LOOK_AGAIN_MS = 30_000

function watchDate(look: () => void) {
  const timer = setInterval(look, LOOK_AGAIN_MS)
  return () => clearInterval(timer)
}

/** The start of the local day. The component redraws when the date changes. */
export const useMidnightRefresh = (): number => useSyncExternalStore(watchDate, () => startOfDay(Date.now()))

/** Key by it what keeps clock times that it has drawn: the device can travel. */
export function useDeviceZone(): string {
  const [zone, setZone] = useState(deviceTimeZone) // too slow to ask for at every draw
  useEffect(() => watchDate(() => setZone(deviceTimeZone())), [])
  return zone
}
