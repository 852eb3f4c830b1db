/*
 * Puts an icon in the system tray and turns closing the window into hiding it. A click on the icon
 * toggles the window, and the menu shows it or quits. The close handler reads the shared
 * preferences at each close, so a change by the page counts at once.
 */
import { type BrowserWindow, Menu, screen, Tray } from 'electron'
import { CH } from '../bridge/channels.ts'
import { getWindow, isQuitting, quit, sendToRenderer } from './main-window.ts'
import { appIcon } from './shell/app-icon.ts'

/**
 * Held at module level, because a tray icon vanishes once its object is garbage collected.
 */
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

/** Windows shows no balloon at all if its icon has another size than the display's scale asks for. */
function balloonIcon() {
  // At a scale of 1.5, a 16 by 16 icon would become 24 by 24.
  const { scaleFactor } = screen.getPrimaryDisplay()
  const { width, height } = appIcon.getSize()
  return appIcon.resize({ width: Math.round(width * scaleFactor), height: Math.round(height * scaleFactor) })
}

function showTrayHintOnce() {
  if (trayPrefs.trayHintShown) return
  // Set here as well as told to the page, so that the next close in this run shows no second
  // balloon.
  trayPrefs.trayHintShown = true
  tray?.displayBalloon({
    title: 'Palvorin is still running',
    content: "It's still in the system tray — right-click the tray icon to quit.",
    icon: balloonIcon(),
  })
  sendToRenderer(CH.settings.trayHintShown)
}

export function hideToTrayOnClose(window: BrowserWindow): void {
  window.on('close', (event) => {
    // Quitting closes the window too, and preventing that close would cancel the quit.
    if (isQuitting() || !trayPrefs.closeToTray) return
    event.preventDefault()
    window.hide()
    showTrayHintOnce()
  })
}
