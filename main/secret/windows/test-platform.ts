// For tests: as much of the platform as the code windows and the questions use.
import { EventEmitter } from 'node:events'
import { vi } from 'vitest'

/**
 * Counts on across windows and never goes back, so each source id differs, such as `window:1:0`
 * and `window:2:0`.
 */
let lastId = 0

class FakePage extends EventEmitter {
  /** The entry points that were called, with their payloads. */
  calls: { name: string; payload: Record<string, unknown> }[] = []
  /**
   * A height the join window accepts without clamping, so by default its question gets shown.
   */
  result: unknown = { height: 300 }
  send = vi.fn()
  setWindowOpenHandler = vi.fn()
  isDestroyed = () => false

  async executeJavaScript(code: string) {
    // Takes apart the call that `callView` builds and keeps just its first argument:
    // `window.f(...[{"a":1}])` is recorded as `f` with `{ a: 1 }`. Other scripts, such as the
    // theme read, record nothing but still get `result`.
    const [, name, payload = '[]'] = /^window\.(\w+)\(\.\.\.(.*)\)$/.exec(code) ?? []
    if (name) this.calls.push({ name, payload: JSON.parse(payload)[0] })
    return this.result
  }
}

export class FakeWindow extends EventEmitter {
  /**
   * Open windows, oldest first; `close` takes them out.
   */
  static all: FakeWindow[] = []
  /**
   * `toReversed` makes a copy, so the order of `all` stays as it is.
   */
  static getAllWindows = () => FakeWindow.all.toReversed()
  static fromWebContents = (page: unknown) => FakeWindow.all.find(({ webContents }) => webContents === page) ?? null

  id = ++lastId
  webContents = new FakePage()
  state = { size: [0, 0], enabled: true, visible: false, destroyed: false, layered: false, protected: false }

  constructor() {
    super()
    FakeWindow.all.push(this)
  }

  /**
   * Resolves without any load event. A test has to emit `did-finish-load` itself, as
   * `loadedWindow` does.
   */
  loadURL = async () => {}
  removeMenu() {}
  center() {}
  setPosition() {}
  focus() {}
  getBounds = () => ({ x: 0, y: 0, width: 800, height: 600 })
  getMediaSourceId = () => `window:${this.id}:0`
  getContentSize = () => this.state.size
  isMinimized = () => false
  isVisible = () => this.state.visible
  isEnabled = () => this.state.enabled
  isDestroyed = () => this.state.destroyed
  show = () => Object.assign(this.state, { visible: true })
  setEnabled = (enabled: boolean) => Object.assign(this.state, { enabled })
  setOpacity = () => Object.assign(this.state, { layered: true })
  /**
   * Protection takes hold only when `setOpacity` was called earlier; in the other order
   * `protected` stays false.
   */
  setContentProtection = (on: boolean) => Object.assign(this.state, { protected: on && this.state.layered })
  /** One pixel too high, as on a scaled display. */
  setContentSize = (width: number, height: number) => Object.assign(this.state, { size: [width, height + 1] })

  close() {
    // Set before the event, so that a `closed` listener finds the window destroyed and doesn't
    // close it a second time.
    this.state.destroyed = true
    FakeWindow.all = FakeWindow.all.filter((window) => window !== this)
    this.emit('closed')
  }

  /** Returns whether the navigation was stopped. */
  navigate(url: string): boolean {
    const preventDefault = vi.fn()
    this.webContents.emit('will-navigate', { url, preventDefault })
    return preventDefault.mock.calls.length > 0
  }

  /** Navigates as the page does for that answer. */
  answer(word: string, rest = '') {
    // The address and nonce come from the first payload the page was given, so the page must have
    // been drawn before this. Otherwise the address matches no answer.
    const { answerBase, nonce } = this.webContents.calls[0]?.payload ?? {}
    return this.navigate(`${answerBase}/${word}/${nonce}${rest}`)
  }

  press(key: string) {
    this.webContents.emit('before-input-event', { preventDefault() {} }, { type: 'keyDown', key })
  }
}

/**
 * Immediates run after the promise callbacks that are waiting, so chains of awaits that need no
 * timer or real I/O have finished by then.
 */
export const settled = () => new Promise((next) => setImmediate(next))

/** The newest window, once its page has loaded and answered the first call. */
export async function loadedWindow(result: unknown = { height: 300 }): Promise<FakeWindow> {
  // The first wait lets a question get past its theme read and make the window; the one after the
  // event lets the page draw. `result` is set in between, because the draw call returns it.
  await settled()
  const window = FakeWindow.all.at(-1)
  if (!window) throw new Error('no window is open')
  window.webContents.result = result
  window.webContents.emit('did-finish-load')
  await settled()
  return window
}

const clipboard = {
  text: '',
  // Reads the current text each time, so a test can change `text` to play the person copying
  // something else.
  readText: async () => clipboard.text,
  writeText: vi.fn(async (text: string) => void Object.assign(clipboard, { text })),
  clear: () => Object.assign(clipboard, { text: '' }),
}

/** What `vi.mock('electron')` serves. */
export const platform = {
  BrowserWindow: FakeWindow,
  clipboard,
  dialog: { showMessageBox: vi.fn() },
  app: { isPackaged: false },
  nativeImage: { createFromDataURL: () => ({}) },
}
