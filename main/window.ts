import { app, BrowserWindow, screen, type WebContents } from 'electron'
import { CH } from '../bridge/channels.ts'
import type { LogLevel } from '../bridge/records.ts'
import { attachContextMenu } from './handlers/context-menu.ts'
import { log } from './log.ts'
import { isWindowHidden, sendToRenderer, setWindow } from './main-window.ts'
import { drawBadge } from './notifications/badge.ts'
import { onRendererLoaded, pushFocus } from './notifications/index.ts'
import { closePopout } from './popout.ts'
import { secretWindowOpen, setSecretWindowProbe } from './secret/index.ts'
import { appIcon } from './shell/app-icon.ts'
import { confineMainPage } from './shell/confine.ts'
import { launchedHidden } from './shell/login-item-rules.ts'
import { watchForPageLoss } from './shell/page-loss.ts'
import { ISOLATED_PAGE, loadPage } from './shell/pages.ts'
import { HARNESS_VARIABLE, harnessPlacement } from './shell/placement.ts'
import { followPageColour, openingColour } from './shell/window-colour.ts'
import { hideToTrayOnClose } from './tray.ts'
import { consumeRelaunchHidden } from './update/index.ts'

const WINDOW_SIZE = { width: 1180, height: 800 }
const MIN_WINDOW_WIDTH = 820
const MIN_WINDOW_HEIGHT = 540

const CONSOLE_LEVELS: Record<string, LogLevel> = { error: 'error', warning: 'warn' }

// The marker first, so that it is used up in any case.
const startsHidden = () => consumeRelaunchHidden() || launchedHidden(process.argv)

function harnessPosition() {
  const wanted = process.env[HARNESS_VARIABLE]
  if (!wanted || app.isPackaged) return undefined
  const desk = { displays: screen.getAllDisplays(), primary: screen.getPrimaryDisplay() }
  return harnessPlacement(wanted, desk, WINDOW_SIZE)
}

function echoConsole(page: WebContents) {
  page.on('console-message', ({ level, message }) => {
    console.log(`[renderer] ${message}`)
    log(CONSOLE_LEVELS[level] ?? 'info', message, 'renderer')
  })
}

function pushFocusChanges(window: BrowserWindow) {
  window.on('focus', pushFocus)
  window.on('blur', pushFocus)
  window.on('show', pushFocus)
  window.on('hide', pushFocus)
  window.on('minimize', pushFocus)
  window.on('restore', pushFocus)
}

/** To a page without background throttling, its own window always seems visible. */
function pushVisibility(window: BrowserWindow) {
  const push = () => sendToRenderer(CH.win.hidden, isWindowHidden())
  window.on('show', push)
  window.on('hide', push)
  window.on('minimize', push)
  window.on('restore', push)
}

export function createWindow(): void {
  const window = new BrowserWindow({
    ...WINDOW_SIZE,
    ...harnessPosition(),
    minWidth: MIN_WINDOW_WIDTH,
    minHeight: MIN_WINDOW_HEIGHT,
    backgroundColor: openingColour(),
    title: 'Palvorin',
    icon: appIcon,
    show: !startsHidden(),
    frame: false,
    webPreferences: {
      ...ISOLATED_PAGE,
      // A call must ring and be heard at once, also while the window is hidden.
      autoplayPolicy: 'no-user-gesture-required',
      backgroundThrottling: false,
    },
  })
  setWindow(window)
  setSecretWindowProbe(secretWindowOpen)

  attachContextMenu(window.webContents)
  echoConsole(window.webContents)
  confineMainPage(window)
  watchForPageLoss(window)
  window.webContents.on('did-finish-load', onRendererLoaded)
  followPageColour(window)
  pushFocusChanges(window)
  pushVisibility(window)
  hideToTrayOnClose(window)
  window.on('show', drawBadge)
  window.on('closed', () => {
    setWindow(null)
    // Left open, it would keep the program alive with no way back to the main window.
    closePopout()
  })

  loadPage(window, 'main')
}
