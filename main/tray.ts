import { type BrowserWindow, Menu, Tray } from 'electron'
import { CH } from '../bridge/channels.ts'
import { getWindow, isQuitting, quit, sendToRenderer } from './main-window.ts'
import { appIcon } from './shell/app-icon.ts'

let tray: Tray | undefined

/** The page keeps both, and tells them at each start. */
export const trayPrefs = { closeToTray: true, trayHintShown: false }

function hideOrShow() {
  const window = getWindow()
  if (window?.isVisible()) window.hide()
  else window?.show()
}

export function createTray(): void {
  tray = new Tray(appIcon)
  tray.setToolTip('Palvorin')
  tray.on('click', hideOrShow)
  tray.setContextMenu(
    Menu.buildFromTemplate([
      { label: 'Show', click: () => getWindow()?.show() },
      { type: 'separator' },
      { label: 'Quit', click: quit },
    ]),
  )
}

function showTrayHintOnce() {
  if (trayPrefs.trayHintShown) return
  trayPrefs.trayHintShown = true
  tray?.displayBalloon({
    title: 'Palvorin is still running',
    content: "It's still in the system tray — right-click the tray icon to quit.",
    icon: appIcon,
  })
  sendToRenderer(CH.settings.trayHintShown)
}

export function hideToTrayOnClose(window: BrowserWindow): void {
  window.on('close', (event) => {
    if (isQuitting() || !trayPrefs.closeToTray) return
    event.preventDefault()
    window.hide()
    showTrayHintOnce()
  })
}
