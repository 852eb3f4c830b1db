// Toasts and links, connected to the operating system and the main window.
import { app, Notification } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { systemClock } from '../../shared/clock.ts'
import { errorText } from '../../shared/errors.ts'
import { unreachable } from '../../shared/unreachable.ts'
import { getWindow, isAppForeground, isScreenLocked, sendToRenderer, showAndFocus } from '../main-window.ts'
import { inputHeld } from '../secret/index.ts'
import { createCallToast } from './call-toast.ts'
import { createDeepLinks } from './deep-links.ts'
import type { Desktop, Look, ToastEvents } from './desktop.ts'
import type { DeepLink } from './link-forms.ts'
import { createToasts } from './toasts.ts'

/** A nicety that the system refuses must not stop what comes after it. */
function attempt(what: string, act: () => void) {
  try {
    act()
  } catch (error) {
    console.warn(`[notify] ${what} failed: ${errorText(error)}`)
  }
}

const flash = (on: boolean) => attempt('flash', () => getWindow()?.flashFrame(on))

/** Not on the screen yet. One that nobody refers to is collected, and its events with it. */
const starting = new Set<Notification>()

function untilShown(notification: Notification): Promise<void> {
  starting.add(notification)
  return new Promise<void>((settle) => {
    notification.once('show', () => settle())
    notification.once('failed', () => settle())
  }).finally(() => starting.delete(notification))
}

function showToast(look: Look, { onClick, onClose, onFailed }: ToastEvents) {
  const notification = new Notification({ ...look, silent: true })
  notification.on('click', () => onClick())
  notification.on('close', ({ reason }) => onClose(reason === 'timedOut'))
  // It can fail during `show`, before the caller has it on record.
  notification.on('failed', (_event, error) => queueMicrotask(() => onFailed(error)))
  const shown = untilShown(notification)
  notification.show()
  // Closed any earlier, it would appear all the same, and stay.
  return { close: () => void shown.then(() => attempt('close', () => notification.close())) }
}

const desktop: Desktop = {
  showToast,
  isSupported: () => Notification.isSupported(),
  isForeground: isAppForeground,
  isScreenLocked,
  inputHeld,
  askForAttention() {
    if (!isAppForeground()) flash(true)
  },
  showAndFocus,
}

function pushLink(link: DeepLink) {
  switch (link.kind) {
    case 'call':
      return sendToRenderer(CH.notify.callAction, link.call)
    case 'invite':
      return sendToRenderer(CH.notify.inviteLink, link.code)
    case 'bot':
      return sendToRenderer(CH.notify.botLink, link.bot)
    default:
      return unreachable(link)
  }
}

export const toasts = createToasts(desktop, systemClock, (tag) => sendToRenderer(CH.notify.activated, tag))
export const callToast = createCallToast(desktop, systemClock, app.isPackaged && process.platform === 'win32')
const links = createDeepLinks({ showAndFocus, callToast, push: pushLink })

export const { handleProtocolArgs, onSecondInstance, onRendererLoaded } = links

/** The page crashed, was closed, or is being replaced by a new one. */
export function onRendererGone(): void {
  links.onRendererGone()
  callToast.clear()
}

/** A click on what this run has left behind would do nothing in the next one. */
export function closeNotifications(): void {
  callToast.clear()
  toasts.closeAll()
}

/** Nothing of what the last person was told stays for the next one to read. */
export function clearNotificationsFor<Answer>(signOut: Promise<Answer>): Promise<Answer> {
  callToast.clear()
  flash(false)
  return toasts.clearFor(signOut)
}

export function pushFocus(): void {
  const foreground = isAppForeground()
  if (foreground) {
    flash(false)
    toasts.onForeground()
  }
  sendToRenderer(CH.notify.focusChanged, foreground)
}
