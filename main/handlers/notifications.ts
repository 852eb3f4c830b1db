/*
 * Connects the page's notification channels to the toasts, the call toast and the badge. Two
 * events from elsewhere also feed them: a screen unlock goes to `toasts`, and a change of the
 * input hold goes to `callToast`.
 */
import { powerMonitor } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { isAppForeground } from '../main-window.ts'
import { setBadge } from '../notifications/badge.ts'
import { callToast, toasts } from '../notifications/index.ts'
import { onInputHoldChange } from '../secret/index.ts'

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
