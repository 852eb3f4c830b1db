// What the browser knows about the page.
import { useSyncExternalStore } from 'react'

const onWindow = (events: string[]) => (changed: () => void) => {
  for (const event of events) window.addEventListener(event, changed)
  return () => {
    for (const event of events) window.removeEventListener(event, changed)
  }
}

const onFocusChange = onWindow(['focus', 'blur'])
const onVisibilityChange = onWindow(['visibilitychange'])
const onNetworkChange = onWindow(['online', 'offline'])

/** The keyboard focus. Whether the window is in front is `useForeground`. */
export const usePageFocused = (): boolean => useSyncExternalStore(onFocusChange, () => document.hasFocus())

/** Whether this computer has a network at all. */
export const useNetworkOnline = (): boolean => useSyncExternalStore(onNetworkChange, () => navigator.onLine)

/** True while nobody can see the page, as in a minimised window. */
export const usePageHidden = (): boolean => useSyncExternalStore(onVisibilityChange, () => document.hidden)
