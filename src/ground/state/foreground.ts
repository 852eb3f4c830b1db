import { useEffect, useState } from 'react'

/** Whether the window is visible, focused and the screen unlocked, as the main process sees it. True until it reports. */
export function useForeground(): boolean {
  const [foreground, setForeground] = useState(true)
  useEffect(() => {
    const notifications = window.palvorin?.notifications
    notifications?.isFocused().then(setForeground, (error) => console.warn('[window] focus unknown', error))
    return notifications?.onFocusChanged(setForeground)
  }, [])
  return foreground
}
