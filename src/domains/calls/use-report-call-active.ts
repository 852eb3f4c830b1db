import { useEffect } from 'react'

/** The main process installs no update by itself until it has heard that no call is open or ringing. */
export function useReportCallActive(active: boolean): void {
  useEffect(() => window.palvorin?.setCallActive(active), [active])
}
