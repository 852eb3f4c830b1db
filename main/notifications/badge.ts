import { nativeImage } from 'electron'
import { errorText } from '../../shared/errors.ts'
import { getWindow } from '../main-window.ts'

const BADGE_PREFIX = 'data:image/png;base64,'
const MAX_BADGE_CHARS = 64 * 1024

let badge: string | null = null

const isBadge = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(BADGE_PREFIX) && value.length <= MAX_BADGE_CHARS

/** Also needed when the window is shown again: Windows gives it a new taskbar button, without the badge. */
export function drawBadge(): void {
  try {
    if (badge) getWindow()?.setOverlayIcon(nativeImage.createFromDataURL(badge), 'Unread messages')
    else getWindow()?.setOverlayIcon(null, '')
  } catch (error) {
    console.warn(`[notify] set-badge failed: ${errorText(error)}`)
  }
}

/** An empty value clears the badge; a value that is no small PNG is ignored. */
export function setBadge(dataUrl: unknown): void {
  if (dataUrl && !isBadge(dataUrl)) return
  badge = isBadge(dataUrl) ? dataUrl : null
  drawBadge()
}
