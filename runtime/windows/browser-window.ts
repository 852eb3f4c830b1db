import { EventEmitter } from 'node:events'
import { unlessGone } from '../chromium/pipe.ts'
import { allowed, platformEvent, serveEmitter } from '../events.ts'
import { type ColorScheme, options } from '../options.ts'
import { serveClass } from '../serve.ts'
import { announce } from '../system/announce.ts'
import { concealedWindows } from './concealed.ts'
import { keepPlaced } from './display.ts'
import type { Placement, Size } from './tab.ts'
import { Page } from './web-contents.ts'

type Flag = 'visible' | 'minimized' | 'maximized' | 'focused'

const EVENTS: Record<Flag, [on: string, off: string]> = {
  visible: ['show', 'hide'],
  minimized: ['minimize', 'restore'],
  maximized: ['maximize', 'unmaximize'],
  focused: ['focus', 'blur'],
}

/** In the order they were opened. */
export const openWindows = new Set<DeskWindow>()
/** `created` with Electron's object, `focused` and `closed`. */
export const windowEvents = new EventEmitter()
export const appearance = { colorScheme: options.colorScheme }

let lastId = 0

const centred = ({ width, height }: Size) => ({ x: Math.round((1920 - width) / 2), y: Math.round((1080 - height) / 2) })

/** A window as the operating system knows it; `served` is what the program holds. */
export class DeskWindow {
  readonly id = ++lastId
  readonly page: Page
  readonly served: Electron.BrowserWindow
  readonly state

  readonly #parent?: DeskWindow
  #closing?: Promise<true>

  constructor(wanted: Electron.BrowserWindowConstructorOptions) {
    const { width = 800, height = 600, title = '', show = true, webPreferences = {} } = wanted
    const size = (this.id === 1 && options.windowSize) || { width, height }
    this.#parent = [...openWindows].find(({ served }) => served === wanted.parent)
    this.state = {
      title,
      size,
      position: { x: wanted.x ?? 0, y: wanted.y ?? 0 },
      parentId: this.#parent?.id ?? null,
      enabled: true,
      visible: show,
      minimized: false,
      maximized: false,
      focused: false,
      backgroundColor: wanted.backgroundColor ?? '#ffffff',
      flashing: false,
      layered: false,
      contentProtected: false,
      alwaysOnTop: wanted.alwaysOnTop ?? false,
      badge: null as { image: string; description: string } | null,
    }
    this.page = new Page({
      id: this.id,
      size,
      preferences: webPreferences,
      isFocused: () => this.state.focused,
      onFocus: (focused) => (focused ? this.#focus() : this.#set('focused', false)),
      onCloseButton: () => void this.close(),
      onGone: () => this.#destroy(),
    })
    this.served = this.#serve()
    this.page.contents.on('unresponsive', () => this.served.emit('unresponsive'))
    this.page.contents.on('responsive', () => this.served.emit('responsive'))
    this.page.contents.once('did-finish-load', () => this.served.emit('ready-to-show'))

    openWindows.add(this)
    if (appearance.colorScheme) this.paintIn(appearance.colorScheme)
    if (show) setImmediate(() => this.#focus())
    if (options.headless) return
    keepPlaced(this.page.tab, { wanted: () => this.#placement(), onMoved: (placement) => this.#moved(placement) })
  }

  /** As when the person picks the window from the taskbar. */
  raise() {
    if (this.state.minimized) this.#set('minimized', false)
    this.#set('visible', true)
    this.#focus()
  }

  async resize(size: Size) {
    this.state.size = size
    await (await this.page.tab).resize(size)
    this.served.emit('resize')
  }

  paintIn(value: ColorScheme) {
    const features = [{ name: 'prefers-color-scheme', value }]
    this.page.withDevTools((devTools) => devTools.send('Emulation.setEmulatedMedia', { features }))
  }

  /** Tells whether the program let it close. */
  async close(): Promise<boolean> {
    if (!openWindows.has(this)) return true
    if (!this.#closing && !allowed(this.served, 'close')) return false
    this.#closing ??= this.page.unload().then(() => {
      this.#destroy()
      return true
    })
    return this.#closing
  }

  #destroy() {
    if (!openWindows.delete(this)) return
    concealedWindows.delete(this.id)
    for (const child of openWindows) if (child.#parent === this) child.#destroy()
    this.page.destroy()
    if (this.state.focused && this.#parent) this.#parent.#focus()
    this.served.emit('closed')
    windowEvents.emit('closed')
  }

  #set(flag: Flag, on: boolean) {
    if (this.state[flag] === on || !openWindows.has(this)) return
    this.state[flag] = on
    // On Windows, a window that is shown again gets a new taskbar button.
    if (flag === 'visible' && on) this.state.badge = null
    if (flag === 'focused') this.page.showFocus()
    this.served.emit(EVENTS[flag][on ? 0 : 1], platformEvent())
    if (!this.state.visible || this.state.minimized) this.#set('focused', false)
  }

  /** Chromium can't hide a window, so on a display a hidden one is a minimised one. */
  #placement(): Placement {
    const { visible, minimized, maximized } = this.state
    if (!visible || minimized) return 'minimized'
    return maximized ? 'maximized' : 'normal'
  }

  #moved(placement: Placement) {
    if (placement === 'minimized') return this.#set('minimized', true)
    this.#set('maximized', placement === 'maximized')
    this.raise()
  }

  #focus() {
    if (!this.state.visible || this.state.minimized || this.state.focused) return
    for (const other of openWindows) other.#set('focused', false)
    if (!options.headless) this.page.withDevTools((page) => page.send('Page.bringToFront'))
    this.#set('focused', true)
    windowEvents.emit('focused')
  }

  #hide() {
    this.#set('visible', false)
    if (!options.headless)
      announce('The window is hidden. The taskbar or another start brings it back; Ctrl-C ends it.')
  }

  #serve() {
    const { state } = this
    const { contents } = this.page
    const note = (change: Partial<typeof state>) => void Object.assign(state, change)
    return serveEmitter<Electron.BrowserWindow>('BrowserWindow', {
      id: this.id,
      webContents: contents,
      loadURL: contents.loadURL,
      loadFile: contents.loadFile,
      reload: contents.reload,
      show: () => this.raise(),
      showInactive: () => this.#set('visible', true),
      hide: () => this.#hide(),
      minimize: () => this.#set('minimized', true),
      restore: () => (state.minimized ? this.raise() : this.#set('maximized', false)),
      maximize: () => this.#set('maximized', true),
      unmaximize: () => this.#set('maximized', false),
      focus: () => this.#focus(),
      blur: () => this.#set('focused', false),
      close: () => void this.close(),
      destroy: () => this.#destroy(),
      isVisible: () => state.visible,
      isMinimized: () => state.minimized,
      isMaximized: () => state.maximized,
      isFocused: () => state.focused,
      isDestroyed: () => !openWindows.has(this),
      getSize: () => [state.size.width, state.size.height],
      setSize: (width, height) => unlessGone(this.resize({ width, height })),
      // These windows have no frame of their own.
      getContentSize: () => [state.size.width, state.size.height],
      setContentSize: (width, height) => unlessGone(this.resize({ width, height })),
      getBounds: () => ({ ...state.position, ...state.size }),
      setPosition: (x, y) => note({ position: { x, y } }),
      center: () => note({ position: centred(state.size) }),
      isEnabled: () => state.enabled,
      setEnabled: (enabled) => note({ enabled }),
      getTitle: () => state.title,
      setTitle: (title) => note({ title }),
      setBackgroundColor: (backgroundColor) => note({ backgroundColor }),
      flashFrame: (flashing) => note({ flashing }),
      setOpacity: () => note({ layered: true }),
      setAlwaysOnTop: (alwaysOnTop) => note({ alwaysOnTop }),
      setContentProtection: (wanted) => {
        // Windows 10 lets others capture a protected window that isn't layered.
        const contentProtected = wanted && state.layered
        note({ contentProtected })
        if (contentProtected && this.id > 1) concealedWindows.add(this.id)
      },
      setOverlayIcon: (image, description) => note({ badge: image && { image: image.toDataURL(), description } }),
      getNativeWindowHandle: () => Buffer.from(BigInt64Array.of(BigInt(this.id)).buffer),
      getMediaSourceId: () => `window:${this.id}:0`,
      // These windows never have a menu.
      removeMenu: () => {},
    })
  }
}

const find = (test: (window: DeskWindow) => boolean) => [...openWindows].find(test)?.served ?? null

function createWindow(wanted: Electron.BrowserWindowConstructorOptions = {}) {
  const { served } = new DeskWindow(wanted)
  windowEvents.emit('created', served)
  return served
}

export const BrowserWindow = serveClass<typeof Electron.BrowserWindow>('BrowserWindow', createWindow, {
  getAllWindows: () => [...openWindows].map((window) => window.served),
  getFocusedWindow: () => find((window) => window.state.focused),
  fromWebContents: (contents) => find((window) => window.page.contents === contents),
  fromId: (id) => find((window) => window.id === id),
})
