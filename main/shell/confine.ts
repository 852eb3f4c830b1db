import { type BrowserWindow, shell } from 'electron'
import { log } from '../log.ts'
import { displayCaptureAllowed } from '../secret/index.ts'
import { isPagePermission, isWebAddress } from './page-rules.ts'
import { isOwnDocument, loadPage } from './pages.ts'

function openInBrowser(address: string) {
  if (!isWebAddress(address)) return
  // The error could quote the address, which came out of someone's message.
  shell.openExternal(address).catch(() => log('warn', 'the browser could not be opened for a link'))
}

/** Keeps the main page to its own document and window, and to the few permissions that calls need. */
export function confineMainPage(window: BrowserWindow): void {
  const page = window.webContents

  page.setWindowOpenHandler(({ url }) => {
    openInBrowser(url)
    return { action: 'deny' }
  })

  page.on('will-navigate', (event) => {
    if (isOwnDocument(event.url)) return
    event.preventDefault()
    openInBrowser(event.url)
  })

  // A navigation that needs no request, such as to about:blank, raises no 'will-navigate'.
  page.on('did-navigate', (_event, address) => {
    if (!isOwnDocument(address)) loadPage(window, 'main')
  })

  page.session.setPermissionRequestHandler((asker, permission, answer, details) => {
    if (asker !== page || !isOwnDocument(details.requestingUrl) || !isPagePermission(permission)) return answer(false)
    if (permission !== 'display-capture') return answer(true)
    const wantsAudio = 'mediaTypes' in details && details.mediaTypes?.includes('audio')
    answer(!wantsAudio && displayCaptureAllowed())
  })

  // Some web interfaces only check and never ask, and without a handler every check passes.
  page.session.setPermissionCheckHandler((asker, permission) => asker === page && isPagePermission(permission))
}
