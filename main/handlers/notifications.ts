import { nativeImage, powerMonitor } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { errorText } from '../../shared/errors.ts'
import { handle } from '../ipc.ts'
import { getWindow, isAppForeground } from '../main-window.ts'
import { callToast, toasts } from '../notifications/index.ts'
import { onInputHoldChange } from '../secret/index.ts'

const BADGE_PREFIX = 'data:image/png;base64,'
const MAX_BADGE_CHARS = 64 * 1024

const isBadge = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(BADGE_PREFIX) && value.length <= MAX_BADGE_CHARS

function setBadge(dataUrl: unknown) {
  try {
    if (!dataUrl) getWindow()?.setOverlayIcon(null, '')
    else if (isBadge(dataUrl)) getWindow()?.setOverlayIcon(nativeImage.createFromDataURL(dataUrl), 'Unread messages')
  } catch (error) {
    console.warn(`[notify] set-badge failed: ${errorText(error)}`)
  }
}

export function registerNotificationHandlers(): void {
  handle(CH.notify.getFocus, isAppForeground)
  handle(CH.notify.show, toasts.show)
  handle(CH.notify.dismiss, toasts.dismiss)
  handle(CH.notify.call, callToast.show)
  handle(CH.notify.clearCall, callToast.clear)
  handle(CH.notify.setBadge, setBadge)
  powerMonitor.on('unlock-screen', toasts.onUnlocked)
  onInputHoldChange(callToast.onInputHoldChange)
}
