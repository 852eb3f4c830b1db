import { useSyncExternalStore } from 'react'

function onFullscreenChange(changed: () => void) {
  document.addEventListener('fullscreenchange', changed)
  return () => document.removeEventListener('fullscreenchange', changed)
}

/** Asks about the element that fills the screen, if any: nothing outside that one shows. */
export const useFullscreen = (ask: (element: Element | null) => boolean): boolean =>
  useSyncExternalStore(onFullscreenChange, () => ask(document.fullscreenElement))
