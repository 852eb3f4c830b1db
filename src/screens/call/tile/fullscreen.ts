import { type RefObject, useSyncExternalStore } from 'react'
import { listen } from '../../../ground/ui/overlay/index.ts'

const warn = (error: unknown) => console.warn('[call] full screen was refused', error)

/** Ends full screen if something inside `within` fills the screen. */
export function exitFullscreen(within: Element | null): void {
  if (within?.contains(document.fullscreenElement)) document.exitFullscreen().catch(warn)
}

export function toggleFullscreen(element: Element | null): void {
  if (document.fullscreenElement) exitFullscreen(document.documentElement)
  else element?.requestFullscreen().catch(warn)
}

const onFullscreenChange = (changed: () => void) => listen(document, 'fullscreenchange', changed)

export const useIsFullscreen = (element: RefObject<Element | null>): boolean =>
  useSyncExternalStore(
    onFullscreenChange,
    () => element.current !== null && document.fullscreenElement === element.current,
  )
