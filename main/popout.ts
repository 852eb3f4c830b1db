import { BrowserWindow, MessageChannelMain } from 'electron'
import { CH } from '../bridge/channels.ts'
import { getPage, sendToRenderer } from './main-window.ts'
import { appIcon } from './shell/app-icon.ts'
import { ISOLATED_PAGE, loadPage } from './shell/pages.ts'

const POPOUT_DEFAULT_TITLE = 'Palvorin — Pop-out'

let popout: BrowserWindow | undefined

function createPopout(title: string): BrowserWindow {
  const window = new BrowserWindow({
    width: 960,
    height: 560,
    minWidth: 320,
    minHeight: 200,
    backgroundColor: '#000000',
    title: title || POPOUT_DEFAULT_TITLE,
    icon: appIcon,
    webPreferences: ISOLATED_PAGE,
  })
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
  window.webContents.on('will-navigate', (event) => event.preventDefault())
  // The title names whose video this is; the document's own must not replace it.
  window.on('page-title-updated', (event) => event.preventDefault())
  // Left open without its page, it would be what the next opening brings up.
  window.webContents.on('render-process-gone', () => window.isDestroyed() || window.close())
  window.on('closed', () => {
    if (popout !== window) return
    popout = undefined
    sendToRenderer(CH.popout.closed)
  })
  return window
}

/** The video's frames go from page to page over a message channel; the main process never sees them. */
export function openPopout(title: string): boolean {
  const mainPage = getPage()
  if (!mainPage) return false
  if (popout) {
    popout.show()
    popout.focus()
    return true
  }

  const window = createPopout(title)
  popout = window
  const { port1, port2 } = new MessageChannelMain()
  mainPage.postMessage(CH.popout.port, null, [port1])
  window.webContents.once('did-finish-load', () => {
    if (!window.isDestroyed()) window.webContents.postMessage(CH.popout.port, null, [port2])
  })
  loadPage(window, 'popout')
  return true
}

export const setPopoutTitle = (title: string): void => popout?.setTitle(title || POPOUT_DEFAULT_TITLE)

/** Like the window's own close button: the main page is told. */
export const askPopoutToClose = (): void => popout?.close()

/** For when the page that opened it is gone: nobody is told. */
export function closePopout(): void {
  const window = popout
  popout = undefined
  window?.close()
}
