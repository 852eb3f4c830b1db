import type { RefObject } from 'react'
import { useFullscreen } from '../../../ground/state/fullscreen.ts'

const warn = (error: unknown) => console.warn('[call] full screen was refused', error)

/** Ends full screen if something inside `within` fills the screen. */
export function exitFullscreen(within: Element | null): void {
  if (within?.contains(document.fullscreenElement)) document.exitFullscreen().catch(warn)
}

export function toggleFullscreen(element: Element | null): void {
  if (document.fullscreenElement) exitFullscreen(document.documentElement)
  else element?.requestFullscreen().catch(warn)
}

export const useIsFullscreen = (element: RefObject<Element | null>): boolean =>
  useFullscreen((shown) => shown !== null && shown === element.current)
