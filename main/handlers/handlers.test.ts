/*
 * Registers the whole set of handlers once against a fake `electron` and then plays the page:
 * `platform.served` collects what was registered, and `call` looks a channel up there and invokes
 * its listener with a sender. Platform events are fired through `platform.powerEvents` and the
 * `page` emitter, and results are read from the mocks. The handlers keep their state from test to
 * test, so `afterEach` has to let timers run out and reset the address, the idle state and the
 * recorded calls.
 */
import { EventEmitter } from 'node:events'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { CH, DEFINITIONS } from '../../bridge/channels.ts'
import { setWindow } from '../main-window.ts'
import { displayCaptureAllowed, noteCaptureEnded, noteMainDocumentGone } from '../secret/index.ts'
import { attachContextMenu } from './context-menu.ts'
import { registerAllHandlers } from './index.ts'

type Listener = (event: object, ...args: unknown[]) => unknown

/**
 * Hoisted because `vi.mock` factories run before the module's ordinary constants exist, and the
 * fake `electron` below fills and reads this object.
 */
const platform = vi.hoisted(() => ({
  served: [] as { name: string; kind: string; listener: Listener }[],
  powerEvents: new Map<string, () => void>(),
  idleState: 'active',
  blocker: { start: vi.fn(() => 0), stop: vi.fn() },
}))

vi.mock('electron', () => ({
  app: {
    getPath: () => join(tmpdir(), 'palvorin-no-profile'),
    getAppPath: () => join(tmpdir(), 'palvorin-no-program'),
    getVersion: () => '1.2.3',
  },
  ipcMain: {
    handle: (name: string, listener: Listener) => platform.served.push({ name, kind: 'request', listener }),
    on: (name: string, listener: Listener) => platform.served.push({ name, kind: 'send', listener }),
  },
  nativeImage: { createFromDataURL: () => ({}) },
  powerMonitor: {
    on: (event: string, listener: () => void) => platform.powerEvents.set(event, listener),
    getSystemIdleState: () => platform.idleState,
  },
  powerSaveBlocker: platform.blocker,
  safeStorage: {},
}))

const ownAddress = 'palvorin-app://page/index.html'
/**
 * A real emitter, since the context menu code listens on it and `rightClick` emits to it.
 * `mainFrame` is one shared object, so changing its `url` changes what a handler sees as the
 * sender's address.
 */
const page = Object.assign(new EventEmitter(), {
  mainFrame: { url: ownAddress },
  isDestroyed: () => false,
  send: vi.fn(),
  paste: vi.fn(),
  replaceMisspelling: vi.fn(),
})
const mainWindow = {
  webContents: page,
  isDestroyed: () => false,
  isVisible: () => true,
  isMinimized: () => false,
  isFocused: () => true,
  flashFrame() {},
  setOpacity: () => {},
  setContentProtection: vi.fn(),
}

/**
 * The event is a parameter so that a test can pose as a foreign sender; `call` fills in the
 * genuine page and its main frame.
 */
const callAs = (event: object, channel: string, ...args: unknown[]) =>
  platform.served.find(({ name }) => name === channel)?.listener(event, ...args)
const call = (channel: string, ...args: unknown[]) =>
  callAs({ sender: page, senderFrame: page.mainFrame }, channel, ...args)

beforeAll(() => {
  // Fake timers come first, so that timers started during registration are under the tests'
  // control too.
  vi.useFakeTimers()
  // `Reflect.apply` lets the partial fakes through where a direct call would demand the full
  // Electron types.
  Reflect.apply(setWindow, null, [mainWindow])
  Reflect.apply(attachContextMenu, null, [page])
  registerAllHandlers()
  return () => vi.useRealTimers()
})

afterEach(() => {
  page.mainFrame.url = ownAddress
  platform.idleState = 'active'
  // Pending timers must fire before the mocks are cleared; otherwise their late pushes would be
  // counted in the next test.
  vi.advanceTimersByTime(5000)
  vi.clearAllMocks()
})

test('every request and send is served exactly once, as its kind', () => {
  const listed = (channels: { name: string; kind: string }[]) =>
    channels.map(({ name, kind }) => `${kind} ${name}`).sort()
  // Duplicates stay in the sorted lists, so a channel served twice fails as surely as one left out
  // or served as the wrong kind. Pushes go from the main process to the page and have no listener.
  expect(listed(platform.served)).toEqual(listed(DEFINITIONS.filter(({ kind }) => kind !== 'push')))
})

test('an answer and a failure both cross as values', async () => {
  expect(await call(CH.system.getAppVersion)).toEqual({ ok: true, value: '1.2.3' })
  expect(await call(CH.deviceKey.rewrap)).toEqual({ ok: false, error: 'bad input' })
})

test('a failure names its file, and not where that lies', async () => {
  // The pattern allows neither slash nor backslash after the error code, so a message that carried
  // the full path would fail.
  expect(await call(CH.deepfilter.assets)).toEqual({ ok: false, error: expect.stringMatching(/^ENOENT[^/\\]+$/) })
})

test.each([
  ['another window', { sender: {}, senderFrame: page.mainFrame }, ownAddress],
  ['a frame inside the page', { sender: page, senderFrame: { url: ownAddress } }, ownAddress],
  ['a frame that has gone', { sender: page, senderFrame: null }, ownAddress],
  ['another document in the main window', { sender: page, senderFrame: page.mainFrame }, 'https://example.com/'],
])('%s is served nothing', async (_name, event, address) => {
  // The row's address is set on the shared main frame, which in the last row is also the sender's
  // frame: there window and frame are right and only the document is wrong.
  page.mainFrame.url = address
  // Tries both kinds of effect: this call would visibly start the blocker, and the request further
  // down would hand back a value.
  await callAs(event, CH.system.setScreenAwake, true)
  expect(platform.blocker.start).not.toHaveBeenCalled()
  expect(await callAs(event, CH.system.getAppVersion)).toMatchObject({ ok: false })
})

test('the display is held awake once, however often it is asked for', async () => {
  for (const on of [true, true, 'yes', false]) await call(CH.system.setScreenAwake, on)
  // The repeated `true` and the string 'yes' lead to no second start. The fake blocker's id is 0,
  // so code that tested the id for truthiness would miss the stop.
  expect(platform.blocker.start).toHaveBeenCalledOnce()
  expect(platform.blocker.stop.mock.calls).toEqual([[0]])
})

const [LOCKED, WOKE, FOCUS] = [CH.system.screenLocked, CH.system.woke, CH.notify.focusChanged]

// `pushes` is the expected sequence as text: each recorded call turns into its channel and
// arguments joined by commas, and the calls are joined by spaces. A push with no argument is just
// its channel name.
test.each([
  { event: 'lock-screen', idleState: 'locked', pushes: `${LOCKED},true ${FOCUS},false ${FOCUS},false` },
  { event: 'unlock-screen', idleState: 'active', pushes: `${LOCKED},false ${WOKE} ${FOCUS},true ${FOCUS},true` },
  { event: 'suspend', idleState: 'active', pushes: `${LOCKED},true ${FOCUS},false` },
  { event: 'resume', idleState: 'active', pushes: `${WOKE} ${FOCUS},true ${FOCUS},true` },
  { event: 'resume', idleState: 'locked', pushes: `${LOCKED},true ${WOKE} ${FOCUS},false ${FOCUS},false` },
])('the page hears of $event while $idleState', ({ event, idleState, pushes }) => {
  // Drops timers left from before, so that what is pushed in the next 1500 ms comes from this
  // event alone.
  vi.clearAllTimers()
  platform.idleState = idleState
  platform.powerEvents.get(event)?.()
  vi.advanceTimersByTime(1500)
  // Sleep pushes carry an object with times and have their own test below.
  const told = page.send.mock.calls.filter(([channel]) => channel !== CH.system.sleep)
  expect(told.join(' ')).toBe(pushes)
})

test('the page hears from when to when the computer slept, and nothing of a sleep that nobody reported', () => {
  // The clock is moved one hour (3,600,000 ms) between suspend and resume. The suspend tells
  // `from` alone, the first resume adds `to`, and the second resume has no open sleep left and
  // adds no push.
  const [from, to] = [Date.now(), Date.now() + 3_600_000]
  platform.powerEvents.get('suspend')?.()
  vi.setSystemTime(to)
  for (const _ of [1, 2]) platform.powerEvents.get('resume')?.()
  const told = page.send.mock.calls.filter(([channel]) => channel === CH.system.sleep)
  expect(told.map(([, sleep]) => sleep)).toEqual([{ from }, { from, to }])
})

function rightClick(isEditable: boolean) {
  page.emit('context-menu', {}, { isEditable, editFlags: { canPaste: true }, dictionarySuggestions: ['their'] })
}

// A right-click in a field permits one verb for up to 30 seconds: 30,000 ms still pastes and
// 31,000 ms does not. The first row asks twice and gets one paste; in the last row the refused
// 'toString' has already used the permission up.
test.each([
  { when: 'in a field, once', isEditable: true, afterMs: 30_000, verbs: ['paste', 'paste'], pastes: 1 },
  { when: 'outside a field', isEditable: false, afterMs: 0, verbs: ['paste'], pastes: 0 },
  { when: 'too late', isEditable: true, afterMs: 31_000, verbs: ['paste'], pastes: 0 },
  { when: 'after a refused verb', isEditable: true, afterMs: 0, verbs: ['toString', 'paste'], pastes: 0 },
])('pasting after a right-click: $when', async ({ isEditable, afterMs, verbs, pastes }) => {
  rightClick(isEditable)
  vi.advanceTimersByTime(afterMs)
  for (const verb of verbs) await call(CH.ctx.edit, verb)
  expect(page.paste).toHaveBeenCalledTimes(pastes)
})

test('a misspelling is replaced only by a suggestion', async () => {
  for (const word of ['anything', 'their']) {
    // Each word gets a fresh right-click, so 'anything' is refused for not being a suggestion and
    // cannot spoil the attempt with 'their'.
    rightClick(true)
    await call(CH.ctx.replaceMisspelling, word)
  }
  expect(page.replaceMisspelling.mock.calls).toEqual([['their']])
})

test('a sign-in code and a screen share keep each other out', async () => {
  expect(await call(CH.secret.protect, true)).toEqual({ ok: true, value: true })
  expect(displayCaptureAllowed()).toBe(false)
  // The string is not `true`, so this call lifts the protection; it is the `false` in the list of
  // calls checked below.
  await call(CH.secret.protect, 'true')

  // Asking is not a mere query: once allowed, the capture counts as live, and the next `protect`
  // is refused until `noteCaptureEnded`. The refused call never reaches `setContentProtection`,
  // which is why three calls are expected and not four.
  expect(displayCaptureAllowed()).toBe(true)
  expect(await call(CH.secret.protect, true)).toEqual({ ok: false, error: 'screen share live' })
  noteCaptureEnded()
  await call(CH.secret.protect, true)
  expect(mainWindow.setContentProtection.mock.calls.flat()).toEqual([true, false, true])
  expect([noteMainDocumentGone(), noteMainDocumentGone()]).toEqual([true, false])
})
