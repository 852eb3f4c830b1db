import { useEffect, useRef, useState } from 'react'
import { sdmTag } from '../../../domains/notifications/index.ts'
import type { SecretDmController } from '../../../domains/secret/index.ts'

/** Unlike `useForeground`, it assumes no focus while it waits for the main process: a receipt can't be taken back. */
function useWindowFocused(): boolean {
  const [focused, setFocused] = useState(() => document.hasFocus())
  useEffect(() => {
    const notifications = window.palvorin?.notifications
    let awaitsAnswer = true
    notifications?.isFocused().then(
      (answer) => awaitsAnswer && setFocused(answer),
      (error) => console.warn('[window] focus unknown', error),
    )
    const stop = notifications?.onFocusChanged((pushed) => {
      awaitsAnswer = false
      setFocused(pushed)
    })
    return () => {
      awaitsAnswer = false
      stop?.()
    }
  }, [])
  return focused
}

/** Marks the thread read up to its newest record, but only while the person can see it. */
export function useReadMarks(
  controller: SecretDmController | null,
  peerId: string,
  newestTs: number | undefined,
  unread: number,
): void {
  const focused = useWindowFocused()
  const markedTs = useRef(0)
  useEffect(() => {
    if (!controller || !focused || newestTs === undefined || (newestTs <= markedTs.current && unread === 0)) return
    markedTs.current = newestTs
    controller.markRead(peerId, newestTs)
    window.palvorin?.notifications?.dismiss(sdmTag(peerId), newestTs)
  }, [controller, peerId, focused, newestTs, unread])
}
