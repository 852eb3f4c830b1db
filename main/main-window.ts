import { app, type BrowserWindow, powerMonitor, type WebContents } from 'electron'
import type { ArgsOf, Channel } from '../bridge/channel.ts'

let mainWindow: BrowserWindow | null = null
let quitting = false

export const getWindow = (): BrowserWindow | null => (mainWindow?.isDestroyed() ? null : mainWindow)

export function setWindow(window: BrowserWindow | null): void {
  mainWindow = window
}

/** The main window's page, while it lives. */
export function getPage(): WebContents | null {
  const page = getWindow()?.webContents
  return page && !page.isDestroyed() ? page : null
}

export const isQuitting = (): boolean => quitting

/** From now on the window really closes, and a crashed page stays down. */
export function markQuitting(): void {
  quitting = true
}

export function quit(): void {
  markQuitting()
  app.quit()
}

export function isScreenLocked(): boolean {
  try {
    return powerMonitor.getSystemIdleState(1) === 'locked'
  } catch {
    return false
  }
}

const isSeen = (window: BrowserWindow) => window.isVisible() && !window.isMinimized()
const isInFront = (window: BrowserWindow) => isSeen(window) && window.isFocused()

export function isWindowHidden(): boolean {
  const window = getWindow()
  return window === null || !isSeen(window)
}

export function isAppForeground(): boolean {
  const window = getWindow()
  return window !== null && isInFront(window) && !isScreenLocked()
}

export function showAndFocus(): void {
  const window = getWindow()
  if (!window) return
  if (window.isMinimized()) window.restore()
  if (!window.isVisible()) window.show()
  window.focus()
}

export function toggleWindow(): void {
  const window = getWindow()
  if (window && isInFront(window)) window.hide()
  else showAndFocus()
}

/** Dropped when there is no page: a sender that must not lose its push keeps it until a page has loaded. */
export function sendToRenderer<C extends Channel<'push'>>(channel: C, ...values: ArgsOf<C>): void {
  getPage()?.send(channel, ...values)
}
