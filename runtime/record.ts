import { registered } from './app.ts'
import { audioCaptures } from './native/audiocap.ts'
import { injected, keyHook } from './native/inputcap.ts'
import { getPath } from './paths.ts'
import { openDialogs } from './system/dialogs.ts'
import { loginItem } from './system/login-item.ts'
import { showing, shown } from './system/notifications.ts'
import { wakeLocks } from './system/power.ts'
import { copied, copiedIsConcealed, opened, shortcuts } from './system/shell.ts'
import { trayIcons } from './system/tray.ts'
import { type DeskWindow, openWindows } from './windows/browser-window.ts'
import { CONCEALED, concealedWindows } from './windows/concealed.ts'
import { permissionRequests } from './windows/session.ts'

const describeWindow = ({ id, state, page }: DeskWindow) => ({
  ...state,
  url: page.url,
  page: page.state,
  loads: page.loads,
  throttled: page.throttled,
  ...(concealedWindows.has(id) && { title: CONCEALED, url: CONCEALED }),
})

const describeNotification = ({ title, body, silent, timeoutType, toastXml }: Electron.Notification) => ({
  title,
  body,
  silent,
  timeoutType,
  toastXml,
})

function describeTray() {
  const [icon] = trayIcons
  if (!icon) return null
  const menu = icon.menu?.items.map(({ type, label }) => (type === 'separator' ? '-' : label)) ?? []
  return { toolTip: icon.toolTip, menu, balloons: icon.balloons }
}

/** What the program has asked of the operating system. */
export const record = () => ({
  userData: getPath('userData'),
  /** The main window comes first. */
  windows: [...openWindows].map(describeWindow),
  /** On the screen now. */
  notifications: [...showing].map(describeNotification),
  /** Also those that have gone. */
  everNotified: shown.map(describeNotification),
  tray: describeTray(),
  /** Waiting for an answer. */
  dialogs: [...openDialogs.keys()],
  opened,
  clipboard: copiedIsConcealed() ? { ...copied, text: CONCEALED } : copied,
  shortcuts: [...shortcuts.keys()],
  watchedKeys: keyHook.watched,
  /** What remote control has injected, in order. */
  injected,
  /** For each running capture, the executables whose sound it carries. */
  audioCaptures: [...audioCaptures.values()].map(({ programs }) => programs),
  wakeLocks: [...wakeLocks.values()],
  loginItem: loginItem(),
  permissionRequests,
  ...registered,
})

export type DeskRecord = ReturnType<typeof record>
