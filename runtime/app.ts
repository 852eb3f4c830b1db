import { setImmediate as nextTurn } from 'node:timers/promises'
import { browserEvents, stopBrowser } from './chromium/browser.ts'
import { allowed, platformEvent, serveEmitter } from './events.ts'
import { takeInstanceLock } from './instance-lock.ts'
import { options } from './options.ts'
import { appPath, getPath, manifest, setPath, switchValue } from './paths.ts'
import { serve } from './serve.ts'
import { getLoginItemSettings, setLoginItemSettings } from './system/login-item.ts'
import { openWindows, windowEvents } from './windows/browser-window.ts'

export const registered = { linkSchemes: [] as string[], appUserModelId: null as string | null }

let name = manifest.productName ?? manifest.name
let phase: 'running' | 'quitting' | 'exiting' = 'running'
let ready = false
let locked = false
const duties: (() => Promise<unknown>)[] = []

/** Registers work that must finish before the process exits. */
export const beforeExit = (duty: () => Promise<unknown>) => void duties.push(duty)

async function exit(code = 0) {
  if (phase === 'exiting') return
  phase = 'exiting'
  app.emit('quit', platformEvent(), code)
  await Promise.allSettled([stopBrowser(), ...duties.map((duty) => duty())])
  process.exit(code)
}

async function everyoneAgreesToQuit(): Promise<boolean> {
  if (!allowed(app, 'before-quit')) return false
  const closed = await Promise.all([...openWindows].map((window) => window.close()))
  return closed.every(Boolean)
}

async function quit() {
  if (phase !== 'running') return
  phase = 'quitting'
  if ((await everyoneAgreesToQuit()) && allowed(app, 'will-quit')) return exit()
  if (phase === 'quitting') phase = 'running'
}

function requestSingleInstanceLock(data?: unknown) {
  locked ||= takeInstanceLock(data, async (start) => {
    await whenReady
    app.emit('second-instance', platformEvent(), start.argv, start.cwd, start.data)
  })
  return locked
}

// A program that quits while it loads never becomes ready.
const whenReady = new Promise<void>((resolve) =>
  setImmediate(() => {
    if (phase !== 'running') return
    ready = true
    resolve()
    app.emit('ready', platformEvent(), {})
  }),
)

export const app: Electron.App = serveEmitter<Electron.App>('app', {
  isPackaged: options.exe !== undefined,
  commandLine: serve<Electron.CommandLine>('app.commandLine', {
    hasSwitch: (name) => process.argv.includes(`--${name}`) || switchValue(name) !== undefined,
    getSwitchValue: (name) => switchValue(name) ?? '',
  }),
  get name() {
    return name
  },
  getName: () => name,
  setName: (next) => {
    name = next
  },
  getVersion: () => options.version ?? manifest.version,
  getLocale: () => Intl.DateTimeFormat().resolvedOptions().locale,
  getAppPath: () => appPath,
  getPath,
  setPath,
  whenReady: () => whenReady,
  isReady: () => ready,
  quit: () => void quit(),
  exit: (code) => void exit(code),
  requestSingleInstanceLock,
  hasSingleInstanceLock: () => locked,
  setAppUserModelId: (id) => {
    registered.appUserModelId = id
  },
  setAsDefaultProtocolClient: (scheme) => registered.linkSchemes.push(scheme) > 0,
  isDefaultProtocolClient: (scheme) => registered.linkSchemes.includes(scheme),
  getLoginItemSettings,
  setLoginItemSettings,
})

windowEvents.on('created', (window: Electron.BrowserWindow) => {
  app.emit('web-contents-created', platformEvent(), window.webContents)
  app.emit('browser-window-created', platformEvent(), window)
})

windowEvents.on('closed', async () => {
  if (phase !== 'running') return
  await nextTurn()
  if (phase === 'running' && openWindows.size === 0 && !app.emit('window-all-closed')) app.quit()
})

browserEvents.on('failed', (why: string) => {
  console.error(`[runtime] ${why}`)
  app.exit(1)
})
browserEvents.on('closed', app.quit)
