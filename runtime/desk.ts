// The operating system and the person at it, played by a test over the process's message channel.
import { once } from 'node:events'
import { app, beforeExit } from './app.ts'
import { allowed, platformEvent } from './events.ts'
import { reportKey } from './native/inputcap.ts'
import type { ColorScheme, Machine } from './options.ts'
import { getPath } from './paths.ts'
import { type DeskRecord, record } from './record.ts'
import { type DialogAnswer, openDialogs } from './system/dialogs.ts'
import { cursor, nativeTheme } from './system/displays.ts'
import { showing } from './system/notifications.ts'
import { person, powerMonitor } from './system/power.ts'
import { secretStore } from './system/secret-store.ts'
import { clipboard, shortcuts } from './system/shell.ts'
import { trayIcons } from './system/tray.ts'
import { appearance, openWindows } from './windows/browser-window.ts'

function the<Thing>(name: string, thing: Thing | undefined): Thing {
  if (thing === undefined) throw new Error(`There is no ${name}`)
  return thing
}

/** Windows are counted in the order they were opened; 0 is the main one. */
const windowAt = (index = 0) => the(`window ${index}`, [...openWindows][index])
const tray = () => the('tray icon', [...trayIcons][0])

/** Takes the newest one that contains the text off the screen. */
function takeNotification(text = '') {
  const matches = ({ title, body, toastXml }: Electron.Notification) => `${title} ${body} ${toastXml}`.includes(text)
  const notification = the(`notification with "${text}"`, [...showing].findLast(matches))
  showing.delete(notification)
  return notification
}

function setScreenLocked(locked: boolean) {
  person.screenLocked = locked
  powerMonitor.emit(locked ? 'lock-screen' : 'unlock-screen')
}

/** Asked again and again while the program starts, so it costs less than the record. */
function loadedPage() {
  const [window] = openWindows
  return window?.page.state === 'loaded' ? { url: window.page.url, userData: getPath('userData') } : null
}

const desk = {
  record,
  loadedPage,
  quit: () => app.quit(),

  focusWindow: (index?: number) => windowAt(index).raise(),
  blurWindow: (index?: number) => windowAt(index).served.blur(),
  minimizeWindow: (index?: number) => windowAt(index).served.minimize(),
  /** The window's close button; tells whether the program let it close. */
  closeWindow: (index?: number) => windowAt(index).close(),
  resizeWindow: (width: number, height: number, index?: number) => windowAt(index).resize({ width, height }),
  setColorScheme(colorScheme: ColorScheme) {
    appearance.colorScheme = colorScheme
    for (const window of openWindows) window.paintIn(colorScheme)
    nativeTheme.emit('updated')
  },

  /** Settles once the program has been told. */
  async crashPage(index?: number) {
    const { page } = windowAt(index)
    page.withDevTools((devTools) => devTools.send('Page.crash'))
    await once(page.contents, 'render-process-gone')
  },
  /** Keeps the page's thread busy; see `hangAfterMs`. */
  hangPage(ms: number, index?: number) {
    const expression = `for (const end = performance.now() + ${ms}; performance.now() < end; );`
    windowAt(index).page.withDevTools((devTools) => devTools.send('Runtime.evaluate', { expression }))
  },

  lockScreen: () => setScreenLocked(true),
  unlockScreen: () => setScreenLocked(false),
  suspend: () => void powerMonitor.emit('suspend'),
  resume: () => void powerMonitor.emit('resume'),
  /** Windows is about to shut down; returns false when the program asks it to wait. */
  queryEndSession: () => allowed(windowAt().served, 'query-session-end'),
  setIdleSeconds(seconds: number) {
    person.idleSeconds = seconds
  },
  setSecretStore(state: NonNullable<Machine['secretStore']>) {
    secretStore.is = state
  },

  clickNotification: (text?: string) => void takeNotification(text).emit('click', platformEvent()),
  dismissNotification: (text?: string, reason: 'userCanceled' | 'timedOut' = 'userCanceled') =>
    void takeNotification(text).emit('close', platformEvent({ reason })),
  clickTray: () => void tray().served.emit('click', platformEvent()),
  chooseInTray(label: string) {
    const item = tray().menu?.items.find((item) => item.label === label)
    the(`"${label}" in the tray's menu`, item).click()
  },
  /** Answers the oldest open dialog with a button's label or the chosen paths; `null` cancels. */
  answerDialog(answer: DialogAnswer, checkboxChecked?: boolean) {
    const [dialog, settle] = the('open dialog', [...openDialogs][0])
    if (dialog.buttons && answer !== null && !dialog.buttons.includes(String(answer))) {
      throw new Error(`There is no button "${answer}" among ${dialog.buttons.join(', ')}`)
    }
    settle(answer, checkboxChecked)
  },
  pressShortcut: (accelerator: string) => the(`shortcut ${accelerator}`, shortcuts.get(accelerator))(),
  /** As by pasting into another program: also what the record conceals. */
  readClipboard: () => clipboard.readText(),
  /** A key goes down or up, whichever program is in front. */
  holdKey: (vk: number, down: boolean) => reportKey(vk, down, false),
  moveCursor: (x: number, y: number) => void Object.assign(cursor, { x, y }),
  setClipboard: (text: string) => clipboard.writeText(text),
}

type Moves = typeof desk

export type Desk = {
  [Name in keyof Moves]: (...args: Parameters<Moves[Name]>) => Promise<Awaited<ReturnType<Moves[Name]>>>
}

export interface DeskRequest {
  id: number
  name: keyof Moves
  args: unknown[]
}

export type DeskReply = { id: number; value: unknown } | { id: number; error: string } | { last: DeskRecord }

const reply = (message: DeskReply) => new Promise((sent) => process.send?.(message, undefined, {}, sent))

export function offerDesk() {
  process.on('message', async ({ id, name, args }: DeskRequest) => {
    try {
      await reply({ id, value: await Reflect.apply(desk[name], desk, args) })
    } catch (error) {
      await reply({ id, error: String(error) })
    }
  })
  beforeExit(() => reply({ last: record() }))
  // The test has gone and its folder is going: our process group ends at once, Chromium included.
  process.on('disconnect', () => process.kill(-process.pid, 'SIGKILL'))
}
