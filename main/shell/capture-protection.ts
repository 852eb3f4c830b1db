import type { BrowserWindow } from 'electron'

/** Keeps a window out of screenshots and shared screens. */
export function protectFromCapture(window: BrowserWindow, on = true): void {
  // This makes it a layered window. Windows 10 shows any other in captures, protected or not.
  if (on) window.setOpacity(1)
  window.setContentProtection(on)
}
