// What the browser knows about the page.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useWindowState } from './foreground.ts'

const onWindow = (events: string[]) => (changed: () => void) => {
  for (const event of events) window.addEventListener(event, changed)
  return () => {
    for (const event of events) window.removeEventListener(event, changed)
  }
}

const onVisibilityChange = onWindow(['visibilitychange'])
const onNetworkChange = onWindow(['online', 'offline'])

/** The keyboard focus. Whether the window is in front is `useForeground`. */
export function usePageFocused(): boolean {
  const [focused, setFocused] = useState(() => document.hasFocus())
  useEffect(() => {
    const listening = new AbortController()
    window.addEventListener('focus', () => setFocused(true), { signal: listening.signal })
    window.addEventListener('blur', () => setFocused(false), { signal: listening.signal })
    return () => listening.abort()
  }, [])
  return focused
}

/** Whether this computer has a network at all. */
export const useNetworkOnline = (): boolean => useSyncExternalStore(onNetworkChange, () => navigator.onLine)

/** True while nobody can see the page, as in a minimised window. */
export function usePageHidden(): boolean {
  const windowHidden = useWindowState(false, window.palvorin?.isWindowHidden, window.palvorin?.onWindowHidden)
  return useSyncExternalStore(onVisibilityChange, () => document.hidden) || windowHidden
}
