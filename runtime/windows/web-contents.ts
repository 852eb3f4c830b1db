/*
 * Joins a Chromium tab and the sockets of its documents into one `webContents`. Calls by the
 * program become DevTools commands or messages to the current document. News comes back on two
 * paths, from the document through `#receive` and from the tab through `#tabListener`; both can
 * change `state` and raise Electron's events. The tab is a promise from the start, so commands
 * given while it opens wait for it.
 */
import { once } from 'node:events'
import { resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { deliverSend, transferPort } from '../bridge/ipc-main.ts'
import type { FromPage } from '../bridge/messages.ts'
import { listenToDocuments, type PageDocument } from '../bridge/sockets.ts'
import { type DevTools, unlessGone } from '../chromium/pipe.ts'
import { platformEvent, serveEmitter } from '../events.ts'
import { options } from '../options.ts'
import { appPath } from '../paths.ts'
import { serve } from '../serve.ts'
import { toBrowserAddress, toProgramAddress } from '../system/protocol.ts'
import { contextMenuParams, editingCommands } from './editing.ts'
import { pageScript } from './page-script.ts'
import { answer } from './questions.ts'
import { session } from './session.ts'
import { openTab, type Size, type Tab, type TabListener } from './tab.ts'

const UNLOAD_WITHIN_MS = 1000
const ERR_FAILED = -2

type OpenHandler = Parameters<Electron.WebContents['setWindowOpenHandler']>[0]

/** What a page needs of the window around it. */
interface Host {
  id: number
  size: Size
  preferences: Electron.WebPreferences
  isFocused(): boolean
  onFocus(focused: boolean): void
  onCloseButton(): void
  onGone(): void
}

/**
 * An absolute `file` ignores the program's folder, and `query` takes precedence over `search`. The
 * setters of `URL` add the punctuation: `{ hash: 'a', query: { id: '7' } }` ends the address in
 * `?id=7#a`.
 */
function fileUrl(file: string, { hash = '', search = '', query }: Electron.LoadFileOptions = {}) {
  const url = pathToFileURL(resolve(appPath, file))
  return Object.assign(url, { hash, search: query ? String(new URLSearchParams(query)) : search }).href
}

/** A window's page: Electron's `webContents` over a tab of Chromium and the socket of its document. */
export class Page {
  readonly contents: Electron.WebContents
  readonly tab: Promise<Tab>
  /**
   * Decides how news from the tab is read: a crash is ignored once unloading has begun, and a lost
   * tab is then expected. A load by the program leads from `loaded` or `crashed` back to
   * `loading`.
   */
  state: 'loading' | 'loaded' | 'crashed' | 'unloading' | 'destroyed' = 'loading'
  /** How often it has finished loading. */
  loads = 0
  /**
   * In the program's form of address, not the browser's. It stays empty until the first document
   * begins.
   */
  url = ''
  throttled: boolean

  readonly #host: Host
  readonly #documents = listenToDocuments((message, from) => this.#receive(message, from))
  /**
   * The document that last reported its beginning. While there is none, messages to the page are
   * dropped.
   */
  #document?: PageDocument
  #openHandler?: OpenHandler
  /** The program's own loads raise no `will-navigate`. */
  #ownLoad = false

  constructor(host: Host) {
    this.#host = host
    this.throttled = host.preferences.backgroundThrottling ?? true
    // Must come before the two steps below: the script counts the listeners on `contents`, and the
    // tab's listener emits on it.
    this.contents = this.#serve()
    // The listeners are counted once, when the address of the sockets is known. A program that
    // wants keys must have added its listener by then.
    const script = this.#documents.address.then((address) =>
      pageScript(address, host.preferences, this.contents.listenerCount('before-input-event') > 0),
    )
    this.tab = openTab(host.size, script, this.#tabListener())
  }

  withDevTools(act: (devTools: DevTools) => Promise<unknown>) {
    unlessGone(this.tab.then(({ devTools }) => act(devTools)))
  }

  showFocus() {
    this.#document?.tell({ kind: 'focus', focused: this.#host.isFocused() })
  }

  /** Lets the page run its unload handlers. */
  async unload() {
    // Set before the tab is asked to close, so that `mayUnload` agrees without asking the program
    // and `closed` doesn't report the window as lost.
    this.state = 'unloading'
    if (!this.#document) return
    this.withDevTools((devTools) => devTools.send('Page.close'))
    // A handler that never finishes holds up the closing for one second at most.
    await Promise.race([this.#document.gone, sleep(UNLOAD_WITHIN_MS)])
  }

  destroy() {
    // Set before the event, so that its listeners already find `isDestroyed()` true. A tab that is
    // still opening is closed as soon as it is there.
    this.state = 'destroyed'
    this.#documents.stop()
    unlessGone(this.tab.then((tab) => tab.close()))
    this.contents.emit('destroyed')
  }

  #serve() {
    // An arrow function, because `this` in the getter below is the frame and not the page.
    const url = () => this.url
    const mainFrame: Electron.WebFrameMain = serve<Electron.WebFrameMain>('WebFrameMain', {
      get url() {
        return url()
      },
      // A getter, since `mainFrame` has no value yet while its own object is being built.
      get top() {
        return mainFrame
      },
      parent: null,
      detached: false,
      isDestroyed: () => this.state === 'destroyed',
    })
    return serveEmitter<Electron.WebContents>('webContents', {
      ...editingCommands((act) => this.withDevTools(act)),
      id: this.#host.id,
      session: session.defaultSession,
      mainFrame,
      getURL: url,
      isLoading: () => this.state === 'loading',
      isCrashed: () => this.state === 'crashed',
      isDestroyed: () => this.state === 'destroyed',
      loadURL: (url) => this.#load(url),
      loadFile: (file, where) => this.#load(fileUrl(file, where)),
      reload: () => this.#reload(),
      executeJavaScript: (code) => this.#evaluate(code),
      send: (channel, ...args) => this.#push(channel, args, []),
      postMessage: (channel, message, ports = []) => this.#push(channel, [message], ports),
      getBackgroundThrottling: () => this.throttled,
      setBackgroundThrottling: (throttled) => {
        this.throttled = throttled
      },
      setWindowOpenHandler: (handler) => {
        this.#openHandler = handler
      },
    })
  }

  #assertAlive() {
    if (this.state === 'destroyed') throw new TypeError('Object has been destroyed')
  }

  #push(channel: string, args: unknown[], ports: Electron.MessagePortMain[]) {
    this.#assertAlive()
    // Without a document the arguments aren't evaluated either, so the ports are not transferred.
    this.#document?.tell({ kind: 'push', channel, args, ports: ports.map(transferPort) })
  }

  /**
   * Must run before the command is sent, because `mayNavigate` reads `#ownLoad` while the request
   * is held. The flag falls when the document begins or the load fails.
   */
  #beginOwnLoad() {
    this.#assertAlive()
    this.state = 'loading'
    this.#ownLoad = true
  }

  async #load(url: string) {
    this.#beginOwnLoad()
    const { devTools } = await this.tab
    // Listens before navigating, as the event could otherwise pass while the reply is awaited.
    const loaded = once(this.contents, 'did-finish-load')
    const { errorText } = await devTools.send('Page.navigate', { url: toBrowserAddress(url) })
    if (!errorText) return void (await loaded)
    // No document of this load will begin to clear the flag. Left set, it would let the page's
    // next navigation through without asking the program.
    this.#ownLoad = false
    this.contents.emit('did-fail-load', platformEvent(), ERR_FAILED, errorText, url, true)
    throw new Error(`${errorText} loading '${url}'`)
  }

  async #evaluate(expression: string) {
    this.#assertAlive()
    const { devTools } = await this.tab
    // A promise is awaited and its result comes back as a plain copy, so the value must be
    // serialisable.
    const outcome = await devTools.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
    // As on Electron, the error quotes nothing of the script.
    if (outcome.exceptionDetails) throw new Error('Script failed to execute')
    return outcome.result.value
  }

  #reload() {
    this.#beginOwnLoad()
    this.withDevTools((devTools) => devTools.send('Page.reload'))
  }

  #began(url: string, document: PageDocument) {
    this.state = 'loading'
    this.url = url
    // From here on, navigations come from the page and are put to the program.
    this.#ownLoad = false
    this.#document = document
    this.showFocus()
    this.contents.emit('did-navigate', platformEvent(), url, 200, 'OK')
  }

  #loaded() {
    // Counts a load once, and ignores a late report from a page that has crashed or is being
    // closed.
    if (this.state !== 'loading') return
    this.state = 'loaded'
    this.loads++
    if (!options.headless) {
      // Chromium asks before closing only after a gesture, and would go back to the blank page on Alt+Left.
      this.withDevTools((devTools) => devTools.send('Runtime.evaluate', { expression: '0', userGesture: true }))
      this.withDevTools((devTools) => devTools.send('Page.resetNavigationHistory'))
    }
    this.contents.emit('dom-ready')
    // Also settles the promise of a `#load` that is waiting for this event.
    this.contents.emit('did-finish-load')
  }

  #receive(message: FromPage, from: PageDocument): unknown {
    switch (message.kind) {
      case 'began':
        return this.#began(toProgramAddress(message.url), from)
      case 'moved':
        this.url = toProgramAddress(message.url)
        return this.contents.emit('did-navigate-in-page', platformEvent(), this.url, true)
      case 'loaded':
        return this.#loaded()
      case 'send':
        return deliverSend(this.contents, message.channel, message.args)
      case 'ask':
        // Answers `from` rather than `#document`, which may be another one by the time the answer
        // is ready.
        return answer(from, message.id, message.question, this.contents)
      case 'theme-color':
        return this.contents.emit('did-change-theme-color', platformEvent(), message.color)
      case 'open':
        return this.#askToOpen(toProgramAddress(message.url))
      case 'right-click':
        return this.contents.emit('context-menu', platformEvent(), contextMenuParams(message.click))
      case 'key':
        return this.contents.emit('before-input-event', platformEvent(), { type: 'keyDown', key: message.key })
      case 'focus':
        return this.#host.onFocus(message.focused)
    }
  }

  /** Electron would open the window, so a program that doesn't refuse must not pass for one that does. */
  #askToOpen(url: string) {
    const details = serve<Electron.HandlerDetails>('HandlerDetails', { url, frameName: '', disposition: 'new-window' })
    // Without a handler the action is undefined, which counts as allowed.
    if (this.#openHandler?.(details).action === 'deny') return
    throw new Error(`The stand-in runtime opens no window for a page, but the program allowed one for ${url}`)
  }

  #tabListener(): TabListener {
    const { contents } = this
    return {
      console: (level, message) =>
        contents.emit('console-message', platformEvent({ level, message, frame: contents.mainFrame })),
      crashed: (reason, exitCode) => {
        if (this.state === 'unloading' || this.state === 'destroyed') return
        this.state = 'crashed'
        // Nothing more is sent to the crashed document; messages are dropped until a new one
        // begins.
        this.#document = undefined
        contents.emit('render-process-gone', platformEvent(), { reason, exitCode })
      },
      responsive: (responsive) => {
        if (this.state !== 'crashed') contents.emit(responsive ? 'responsive' : 'unresponsive')
      },
      mayNavigate: (address) => {
        if (this.#ownLoad) return true
        const url = toProgramAddress(address)
        const event = platformEvent({ url, isMainFrame: true, isSameDocument: false, frame: contents.mainFrame })
        // Both events share one object, so a listener that prevents the first also keeps the
        // second from being raised. The verdict is read right after, so it must be given
        // synchronously.
        contents.emit('will-frame-navigate', event)
        if (!event.defaultPrevented) contents.emit('will-navigate', event, url)
        return !event.defaultPrevented
      },
      mayUnload: () => {
        if (this.#ownLoad || this.state === 'unloading' || options.headless) return true
        // The program decides, and closes the window itself when it agrees.
        setImmediate(this.#host.onCloseButton)
        return false
      },
      closed: () => {
        if (this.state !== 'unloading') this.#host.onGone()
      },
    }
  }
}
