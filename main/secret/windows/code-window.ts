// What the three code windows share. Addresses, payloads and errors of these windows can hold a code: never log them.
import { randomBytes } from 'node:crypto'
import { BrowserWindow, type BrowserWindowConstructorOptions, type WebPreferences } from 'electron'
import type { AnswerAddress, CodeView, CodeViewEntries } from '../../../shared/code-windows.ts'
import { appIcon } from '../../shell/app-icon.ts'
import { protectFromCapture } from '../../shell/capture-protection.ts'
import { loadCodeView } from '../../shell/pages.ts'
import { holdInput } from '../input-hold.ts'

const NONCE_BYTES = 16

/** No bridge script: the page can reach nothing. */
const LOCKED_PAGE: WebPreferences = {
  sandbox: true,
  contextIsolation: true,
  nodeIntegration: false,
  webviewTag: false,
  spellcheck: false,
  devTools: false,
}

/** Names under `.invalid` never resolve, so an answer could load nothing even if it were let through. */
export const newAnswerAddress = (view: CodeView): AnswerAddress => ({
  answerBase: `https://${view}.palvorin.invalid`,
  nonce: randomBytes(NONCE_BYTES).toString('hex'),
})

export const whileOpen = (window: BrowserWindow | null | undefined): BrowserWindow | undefined =>
  window && !window.isDestroyed() ? window : undefined

export function createCodeWindow(options: BrowserWindowConstructorOptions): BrowserWindow {
  const window = new BrowserWindow({
    useContentSize: true,
    resizable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    autoHideMenuBar: true,
    backgroundColor: '#ffffff',
    icon: appIcon,
    ...options,
    webPreferences: LOCKED_PAGE,
  })
  protectFromCapture(window)
  window.removeMenu()
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
  return window
}

/** For a question, where a window that can't be made is a no. */
export function tryCodeWindow(options: BrowserWindowConstructorOptions): BrowserWindow | undefined {
  try {
    return createCodeWindow(options)
  } catch {
    return undefined
  }
}

/** Stops every navigation of the page and hands over its address. */
export function onAnswer(window: BrowserWindow, read: (address: string) => void): void {
  window.webContents.on('will-navigate', (event) => {
    event.preventDefault()
    read(event.url)
  })
}

export async function callView<Name extends keyof CodeViewEntries>(
  window: BrowserWindow,
  name: Name,
  ...payload: Parameters<CodeViewEntries[Name]>
): Promise<unknown> {
  return window.webContents.executeJavaScript(`window.${name}(...${JSON.stringify(payload)})`)
}

/** How the window's screen-source id begins, or null when it isn't open. */
export function sourcePrefixOf(window: BrowserWindow | undefined): string | null {
  const id = whileOpen(window)?.getMediaSourceId()
  return id ? id.slice(0, id.lastIndexOf(':') + 1) : null
}

/** A window that holds the input until its first answer, and then closes. */
export interface Question<Answer> {
  window: BrowserWindow
  answer: Promise<Answer>
  isAnswered(): boolean
  settle(answer: Answer): void
  refuse(): void
  /** Runs once, before the window closes. */
  atEnd(undo: () => void): void
  /** Each of these events of the owner is a no. */
  endWith(owner: NodeJS.EventEmitter, events: readonly string[]): void
  load(view: CodeView): void
}

/** `no` is the answer when the window is closed, or its page is lost or doesn't load. */
export function askInWindow<Answer>(window: BrowserWindow, no: Answer): Question<Answer> {
  const undos = [holdInput()]
  let answered = false
  let resolve: (answer: Answer) => void
  const answer = new Promise<Answer>((given) => {
    resolve = given
  })

  function settle(given: Answer) {
    if (answered) return
    answered = true
    resolve(given)
    for (const undo of undos) undo()
    whileOpen(window)?.close()
  }
  const refuse = () => settle(no)

  window.on('closed', refuse)
  window.webContents.on('render-process-gone', refuse)
  return {
    window,
    answer,
    isAnswered: () => answered,
    settle,
    refuse,
    atEnd: (undo) => void undos.push(undo),
    endWith(owner, events) {
      for (const event of events) {
        owner.on(event, refuse)
        undos.push(() => owner.off(event, refuse))
      }
    },
    load: (view) => void loadCodeView(window, view).catch(refuse),
  }
}
