import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { canControlLoginItem, opensAtLogin, setOpenAtLogin } from '../login-item.ts'
import { getPage, getWindow, isWindowHidden } from '../main-window.ts'
import { trayPrefs } from '../tray.ts'

function toggleMaximize() {
  const window = getWindow()
  if (window?.isMaximized()) window.unmaximize()
  else window?.maximize()
}

export function registerWindowHandlers(): void {
  handle(CH.win.minimize, () => getWindow()?.minimize())
  handle(CH.win.toggleMaximize, toggleMaximize)
  handle(CH.win.close, () => getWindow()?.close())
  handle(CH.win.getHidden, isWindowHidden)

  handle(CH.settings.getOpenAtLogin, opensAtLogin)
  handle(CH.settings.canControlLoginItem, canControlLoginItem)
  handle(CH.settings.setOpenAtLogin, (enabled) => setOpenAtLogin(Boolean(enabled)))
  handle(CH.settings.setCloseToTray, (enabled) => {
    trayPrefs.closeToTray = Boolean(enabled)
  })
  handle(CH.settings.setTrayHintShown, (shown) => {
    trayPrefs.trayHintShown = Boolean(shown)
  })
  handle(CH.settings.setBackgroundResponsive, (responsive) => getPage()?.setBackgroundThrottling(!responsive))
}
