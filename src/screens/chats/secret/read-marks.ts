import { useEffect, useRef } from 'react'
import { sdmTag } from '../../../domains/notifications/index.ts'
import type { SecretDmController } from '../../../domains/secret/index.ts'
import { useWindowState } from '../../../ground/state/foreground.ts'

/** Unlike `useForeground`, it assumes no focus while it waits for the main process: a receipt can't be taken back. */
function useWindowFocused(): boolean {
  const notifications = window.palvorin?.notifications
  return useWindowState(() => document.hasFocus(), notifications?.isFocused, notifications?.onFocusChanged)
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
