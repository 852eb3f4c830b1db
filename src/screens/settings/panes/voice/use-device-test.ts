import { useEffect, useState } from 'react'
import { type DeviceOpenResult, stopTracks } from '../../../../domains/calls/index.ts'

export type OpenDevice = (isCancelled: () => boolean) => Promise<DeviceOpenResult>

/** Holds a capture for as long as `open` stays the same function. Null while there is none, or it is still opening. */
export function useDeviceTest(open: OpenDevice | null): DeviceOpenResult | null {
  const [test, setTest] = useState<{ by: OpenDevice; opened: DeviceOpenResult } | null>(null)

  useEffect(() => {
    if (!open) return
    let cancelled = false
    const opening = open(() => cancelled)
    void opening.then((opened) => cancelled || setTest({ by: open, opened }))
    return () => {
      cancelled = true
      void opening.then(({ stream }) => stopTracks(stream))
    }
  }, [open])

  return test?.by === open ? test.opened : null
}
