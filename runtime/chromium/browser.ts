import { type ChildProcess, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { options } from '../options.ts'
import { getPath, ownPath } from '../paths.ts'
import { schemeSwitches } from '../system/protocol.ts'
import { openPipe, type Pipe, unlessGone } from './pipe.ts'

const STOP_WITHIN_MS = 5000
const DEBUG_PORT = process.env.PALVORIN_DEBUG_PORT

const ALWAYS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-breakpad',
  '--disable-sync',
  '--password-store=basic',
  // Only the last such switch counts, so there is one.
  '--disable-features=Translate,MediaRouter,BackForwardCache,WebRtcHideLocalIpsWithMdns,WebUIOmniboxPopup,WebUIOmniboxAimPopup',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // The program's permission handler has been asked by then.
  '--use-fake-ui-for-media-stream',
  '--allow-loopback-in-peer-connection',
  // No warning bar about these switches.
  '--test-type',
]
const HEADLESS = ['--headless', '--mute-audio', '--use-fake-device-for-media-stream', '--screen-info={1920x1080}']

const switches = () => [
  ...ALWAYS,
  ...(options.headless ? HEADLESS : []),
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  `--user-data-dir=${ownPath('chromium')}`,
]

/** `closed` when Chromium was told to end by somebody else, `failed` with the reason when it can't go on. */
export const browserEvents = new EventEmitter()

let running: { child: ChildProcess; pipe: Pipe } | undefined
let stopping = false

function publishDebugAddress(log: EventEmitter) {
  const file = join(getPath('userData'), 'debug-address')
  const withdraw = () => rmSync(file, { force: true })
  withdraw()
  process.on('exit', withdraw)
  log.on('line', (line: string) => {
    const host = /^DevTools listening on ws:\/\/([^/]+)/.exec(line)?.[1]
    if (!host) return
    writeFileSync(`${file}.new`, `http://${host}\n`)
    renameSync(`${file}.new`, file)
  })
}

function watch(child: ChildProcess, pipe: Pipe, log: EventEmitter) {
  let answered = false
  let lastLine = ''
  log.on('line', (line: string) => {
    lastLine = line
  })
  // Crashes and closed windows are only reported to whoever discovers targets.
  const discovering = pipe.browser.send('Target.setDiscoverTargets', { discover: true })
  unlessGone(discovering.then(() => (answered = true)))

  child.on('error', (error) => browserEvents.emit('failed', `Chromium didn't start: ${error.message}`))
  child.on('exit', (code, signal) => {
    if (stopping) return
    if (answered && (code === 0 || signal === 'SIGINT')) return void browserEvents.emit('closed')
    const hint = answered ? '' : ' Is a client with this profile open already?'
    browserEvents.emit('failed', `Chromium ended (${signal ?? code}).${hint} ${lastLine}`)
  })
}

/** On a display, Chromium would offer to save the password over the program's window. No switch turns that off. */
function declinePasswords() {
  const folder = join(ownPath('chromium'), 'Default')
  const file = join(folder, 'Preferences')
  let kept = {}
  try {
    kept = JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  }
  writeFileSync(file, JSON.stringify({ ...kept, credentials_enable_service: false }), { mode: 0o600 })
}

function launch(forSchemes: string[]) {
  if (!options.headless) declinePasswords()
  const debugging = DEBUG_PORT ? [`--remote-debugging-port=${DEBUG_PORT}`] : []
  const child = spawn(
    options.chromium,
    [...switches(), ...forSchemes, ...debugging, '--remote-debugging-pipe', '--no-startup-window'],
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    },
  )
  const pipe = openPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const log = createInterface(child.stdio[2] as Readable)
  if (DEBUG_PORT) publishDebugAddress(log)
  watch(child, pipe, log)
  return { child, pipe }
}

/** Chromium starts with the first window, when the program has chosen its user-data folder. */
export async function browserPipe(): Promise<Pipe> {
  const forSchemes = await schemeSwitches()
  running ??= launch(forSchemes)
  return running.pipe
}

/** Only `--app` opens a window without tabs and address bar: a second start hands that to the running Chromium. */
async function openAppWindow(): Promise<string> {
  const { browser } = await browserPipe()
  const mark = randomUUID()
  await browser.send('Browser.getVersion')
  // An invisible title. It stands in the body, so once it is there, the page can be drawn on.
  const page = `data:text/html;charset=utf-8,<body><title>%E2%80%8B</title><!--${mark}-->`
  spawn(options.chromium, [...switches(), `--app=${page}`], { stdio: 'ignore' })
  for (;;) {
    const { targetInfos } = await browser.send('Target.getTargets')
    const target = targetInfos.find(({ type, url, title }) => type === 'page' && url.includes(mark) && title !== '')
    if (target) return target.targetId
    await sleep(10)
  }
}

/** Returns the new window's target id. */
export async function openWindow(size: { width: number; height: number }): Promise<string> {
  if (!options.headless) return openAppWindow()
  const { browser } = await browserPipe()
  return (await browser.send('Target.createTarget', { url: 'about:blank', newWindow: true, ...size })).targetId
}

/** Lets Chromium write what the pages have stored before it goes. */
export async function stopBrowser() {
  stopping = true
  if (!running) return
  const { child, pipe } = running
  if (child.exitCode !== null || child.signalCode) return
  unlessGone(pipe.browser.send('Browser.close'))
  await Promise.race([once(child, 'exit'), sleep(STOP_WITHIN_MS)])
  child.kill('SIGKILL')
}
