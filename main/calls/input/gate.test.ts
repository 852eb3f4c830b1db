/*
 * Runs the input gate against a made-up machine and compares, line by line, what would have been
 * injected. The fake native module writes each injected event into one shared log as text, and
 * moves a fake cursor along, so later steps see the pointer where the gate put it. Tests obtain a
 * granted gate, change the machine's state or the manual clock, send input, then read the log.
 * Reading also empties the log, so an unread release or press would turn up in the next
 * comparison.
 */
import { expect, test } from 'vitest'
import type { InputCap } from '../../../native/contract.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { createInputGate } from './gate.ts'
import { acceleratorModifiers } from './key-guard.ts'

/**
 * Window handles. OWN_UNLISTED is missing from the program's window list but has its process id,
 * so only the process check can recognise it.
 */
const [OWN, SHARED, OTHER, OWN_UNLISTED] = [1, 2, 3, 4]
const [SCREEN, WINDOW] = ['screen:0:0', `window:${SHARED}:0`]
const VK = { tab: 9, escape: 27, print: 44, a: 65, m: 77, win: 91, f4: 115, f8: 119, shift: 160, ctrl: 162, alt: 164 }

/** One display of 1000 by 500 DIP at twice the pixels. The program's window covers its top left 100 by 100. */
function setUp(lacking: (keyof InputCap)[] = []) {
  const clock = manualClock()
  // The cursor is in DIP, while `desktopWidth` is in physical pixels. `front` is the handle of the
  // foreground window, and 0 means there is none.
  const machine = { cursor: { x: 500, y: 250 }, front: SHARED, covered: false, held: false, desktopWidth: 2000 }
  const lines: string[] = []
  // Returns the new length of the log, which is above zero. The injector therefore takes a fake
  // button press as injected and remembers the button as held.
  const note = (...words: unknown[]) => lines.push(words.join(' '))
  function moveTo(absX: number, absY: number) {
    // Undoes the absolute scale of 65536 steps across the desktop. With a width of 2000, step
    // 32768 is pixel 1000, which is 500 DIP for the cursor.
    const [x, y] = [Math.floor((absX * machine.desktopWidth) / 65536), Math.floor((absY * 1000) / 65536)]
    machine.cursor = { x: x / 2, y: y / 2 }
    return `${x},${y}`
  }
  // The program's window ends at pixel 200, but answers up to 210, as if it had a resize border 5
  // DIP wide. The gate's own margin is 8 DIP, so between 105 and 108 DIP only this answer decides.
  const windowAt = (x: number, y: number) => (machine.covered ? OTHER : x < 210 && y < 210 ? OWN : SHARED)
  const cap: InputCap = {
    available: () => true,
    virtualScreenRect: () => ({ left: 0, top: 0, width: machine.desktopWidth, height: 1000 }),
    windowRect: () => ({ left: 400, top: 300, width: 800, height: 600 }),
    windowPid: (hwnd) => (hwnd === OWN_UNLISTED ? 7 : 8),
    foregroundWindow: () => machine.front,
    windowAtPointIsOwn: (x, y, hwnd) => windowAt(x, y) === hwnd,
    moveMouse: (x, y) => note('move', moveTo(x, y)),
    mouseButton: (b, down, x, y) => note(down ? 'press' : 'release', b, moveTo(x, y)),
    mouseButtonUp: (b) => note('release', b),
    mouseWheel: (dy, dx) => note('wheel', dy, dx),
    keyEvent: (vk, down) => note(down ? 'down' : 'up', vk),
    keyUnicodeChar: (codePoint) => note(String.fromCodePoint(codePoint)),
    startKeyHook: async () => true,
    setWatchedKeys() {},
    stopKeyHook() {},
  }
  // Optional functions of the module are removed here, to reach the code that has to do without
  // them.
  for (const name of lacking) delete cap[name]
  const window = {
    isDestroyed: () => false,
    isVisible: () => true,
    isMinimized: () => false,
    isFocused: () => false,
    getBounds: () => ({ x: 0, y: 0, width: 100, height: 100 }),
    getNativeWindowHandle: () => Buffer.from([OWN, 0, 0, 0, 0, 0, 0, 0]),
  }
  const gate = createInputGate({
    loadInputCap: () => cap,
    listSources: async () =>
      [SCREEN, WINDOW, `window:${OWN}:0`, `window:${OWN_UNLISTED}:0`].map((id) => ({ id, display_id: '77' })),
    screen: () => ({
      getAllDisplays: () => [{ id: 77, bounds: { x: 0, y: 0, width: 1000, height: 500 } }],
      getCursorScreenPoint: () => machine.cursor,
      dipToScreenPoint: ({ x, y }) => ({ x: x * 2, y: y * 2 }),
      screenToDipPoint: ({ x, y }) => ({ x: x / 2, y: y / 2 }),
    }),
    getWindow: () => window,
    getOwnWindows: () => [window],
    ownPid: 7,
    held: () => machine.held,
    // "Hyper" is an unknown token, so the third keybind ends up without modifiers and its key 75
    // is refused even when pressed alone.
    ownKeybinds: () => [
      { vk: VK.f8, mods: [] },
      { vk: VK.m, mods: acceleratorModifiers('CommandOrControl+Shift+M') },
      { vk: 75, mods: acceleratorModifiers('Hyper+Shift+K') },
    ],
    clock,
    onPaused: (paused) => note(paused ? 'paused' : 'resumed'),
  })
  return { gate, clock, machine, injected: () => lines.splice(0) }
}

/**
 * The order matters: control is refused until a registration has settled with a surface.
 */
async function granted(source: string, lacking?: (keyof InputCap)[]) {
  const setting = setUp(lacking)
  expect(await setting.gate.registerShare(source)).toBe(true)
  expect(setting.gate.setControl(true)).toBe(true)
  return setting
}

test.each([null, 5, 'screen:9:0', 'window:99:0', `window:${OWN}:0`, `window:${OWN_UNLISTED}:0`])(
  'registering %s ends a grant and allows no new one',
  async (source) => {
    const { gate, injected } = await granted(SCREEN)
    expect([await gate.registerShare(source), gate.setControl(true)]).toEqual([false, false])
    // Ending the grant released the modifiers. Those lines are dropped, so that what follows can
    // only come from the move.
    injected()
    gate.move(0.5, 0.5)
    expect(injected()).toEqual([])
  },
)

test('a grant outlives registering the same source, but not another; an overtaken registration changes nothing', async () => {
  const { gate, injected } = await granted(SCREEN)
  // Two registrations overlap here. The first finds a newer one when it settles and leaves the
  // surface alone; the second sets it, and the grant stays because the source never changed.
  await Promise.all([gate.registerShare(SCREEN), gate.registerShare(SCREEN)])
  gate.move(0.5, 0.5)
  expect(injected()).toEqual(['move 1000,500'])

  // The second call closes the gate at once, before either has settled. The new surface is then
  // registered, but moves nothing until control is granted again.
  expect(await Promise.all([gate.registerShare(SCREEN), gate.registerShare(WINDOW)])).toEqual([false, true])
  injected()
  gate.move(0, 0)
  expect(injected()).toEqual([])
  gate.setControl(true)
  gate.move(0, 0)
  expect(injected()).toEqual(['move 400,300'])
})

test.each([
  { source: SCREEN, x: 1, y: 1, lands: '1998,998' },
  { source: SCREEN, x: 0.05, y: 0.1 },
  { source: SCREEN, x: 0.103, y: 0.1 },
  { source: SCREEN, x: 0.107, y: 0.1, lands: '214,100' },
  { source: SCREEN, x: 0.107, y: 0.1, blind: true },
  { source: SCREEN, x: 0.05, y: 0.1, covered: true, lands: '100,100' },
  { source: SCREEN, x: 0.5, y: 0.5, desktopWidth: 5000, lands: '1000,500' },
  { source: SCREEN, x: Number.NaN, y: 0.5 },
  { source: SCREEN, x: '0.5', y: 0.5 },
  { source: WINDOW, x: 1.5, y: -0.2, lands: '1199,300' },
  { source: WINDOW, x: 0.5, y: 0.5, covered: true },
])('where a point lands: %j', async ({ source, x, y, lands, blind, ...changes }) => {
  const { gate, machine, injected } = await granted(source, blind ? ['windowAtPointIsOwn'] : [])
  // Applied after the grant, so the gate has to read the coverage and the desktop's width anew for
  // each event.
  Object.assign(machine, changes)
  gate.move(x, y)
  gate.button(0, true, x, y)
  // The press repeats the move's point, so both paths must agree on where it lands or that it is
  // refused.
  expect(injected()).toEqual(lands ? [`move ${lands}`, `press 0 ${lands}`] : [])
})

test('a burst is cut at 300 events, and 100 ms buy 30 more', async () => {
  const { gate, clock, injected } = await granted(SCREEN)
  for (const passing of [300, 30]) {
    // More attempts than the bucket holds, so that it is empty before the clock advances. The
    // second round then counts only what 100 ms brought back.
    for (let count = 0; count < 400; count++) gate.move(0.5, 0.5)
    expect(injected()).toHaveLength(passing)
    clock.advance(100)
  }
})

test('while input is held, only what the gate pressed is released, once', async () => {
  const { gate, machine, injected } = await granted(SCREEN)
  gate.key(VK.a, true, false)
  gate.button(1, true, 0.5, 0.5)
  injected()
  machine.held = true
  gate.move(0.5, 0.5)
  gate.wheel(120, 0)
  gate.text('a')
  // Presses are refused in the first round. The second releases key 65 and button 1, the only ones
  // pressed earlier, and the third finds nothing left to release.
  for (const down of [true, false, false]) {
    for (const vk of [VK.a, VK.shift]) gate.key(vk, down, false)
    for (const b of [0, 1, 3]) gate.button(b, down, 0.9, 0.9)
  }
  expect(injected()).toEqual([`up ${VK.a}`, 'release 1'])
})

test('closing releases the held keys, every modifier, then the buttons', async () => {
  // Without `mouseButtonUp` the release needs a point. It takes the cursor's, 500 by 250 DIP,
  // which is pixel 1000,500.
  const { gate, injected } = await granted(SCREEN, ['mouseButtonUp'])
  gate.key(VK.shift, true, false)
  gate.button(0, true, 0.5, 0.5)
  injected()
  gate.closeGate()
  gate.closeGate()
  // Left Shift comes twice: first as a key that was pressed, then among all the modifiers, which
  // are released whether pressed or not.
  const keys = [VK.shift, 16, 17, 18, 160, 161, 162, 163, 164, 165, 91, 92]
  expect(injected()).toEqual([...keys.map((vk) => `up ${vk}`), 'release 0 1000,500'])
})

test('taking the mouse pauses within half a second, and 2.5 s at rest resume', async () => {
  const { gate, clock, machine, injected } = await granted(SCREEN)
  gate.button(0, true, 0.9, 0.9)
  clock.advance(1000)
  // 50 DIP away from where the gate last put the cursor, so somebody else must have moved it.
  machine.cursor = { x: 850, y: 450 }
  clock.advance(250)
  expect(injected()).toEqual(['press 0 1800,900'])
  clock.advance(250)
  // Only the end is compared, since the releases of the modifiers come before it.
  expect(injected().slice(-2)).toEqual(['release 0', 'paused'])

  clock.advance(2000)
  // Moved again after 2 s of rest, which starts the wait afresh. Another 2.5 s later the gate is
  // still paused, and the button released at the pause isn't released twice.
  machine.cursor = { x: 700, y: 450 }
  clock.advance(2500)
  gate.move(0.5, 0.5)
  gate.button(0, false, 0.5, 0.5)
  expect(injected()).toEqual([])
  clock.advance(5000)
  expect(injected()).toEqual(['resumed'])
  gate.setControl(false)
  // Withdrawing control must also stop the watch, or its timer would run on.
  expect(clock.pendingTimers()).toBe(0)
})

test('wheel turns and text are bounded, and the wheel needs the cursor on the surface', async () => {
  const { gate, machine, injected } = await granted(WINDOW)
  // 5000 is cut to 1200 and a delta that isn't a number counts as 0. The next turn rounds to 0
  // both ways and isn't sent.
  gate.wheel(5000, 'far')
  gate.wheel(0, 0.2)
  gate.text('😀bc')
  // Pixel 1800,200, outside the shared window, which spans 400 to 1200 across and 300 to 900 down.
  machine.cursor = { x: 900, y: 100 }
  gate.wheel(120, 0)
  expect(injected()).toEqual(['wheel 1200 0', '😀', 'b'])
})

/** A negative number releases that key. */
test.each([
  { why: 'no key of a controller', keys: [93] },
  { why: 'not a whole number', keys: [65.5] },
  { why: 'push to talk', keys: [VK.f8] },
  { why: 'a keybind with an unknown modifier', keys: [75] },
  { why: 'half a keybind', keys: [VK.ctrl, VK.m] },
  { why: 'a keybind after a tapped modifier', keys: [VK.shift, -VK.shift, VK.m] },
  { why: 'its key after a used modifier', keys: [VK.shift, VK.a, -VK.shift, VK.m], passes: true },
  { why: 'the Windows key', keys: [VK.win] },
  { why: 'Alt+Tab', keys: [VK.alt, VK.tab] },
  { why: 'Ctrl+Esc', keys: [VK.ctrl, VK.escape] },
  { why: 'Print Screen after a tapped Alt', keys: [VK.alt, -VK.alt, VK.print] },
  { why: 'Alt+Print Screen', keys: [VK.alt, VK.print], passes: true },
  { why: 'Alt+F4', keys: [VK.alt, VK.f4], passes: true },
  { why: 'Alt+Tab on a display', source: SCREEN, keys: [VK.alt, VK.tab], passes: true },
])('a key press: $why', async ({ source = WINDOW, keys, passes = false }) => {
  const { gate, injected } = await granted(source)
  for (const vk of keys) gate.key(Math.abs(vk), vk > 0, false)
  // Only the last key is judged. The ones before it set up which modifiers are held or were just
  // tapped.
  expect(injected().includes(`down ${keys.at(-1)}`)).toBe(passes)
})

test.each([
  [WINDOW, OTHER, false],
  [SCREEN, OTHER, true],
  [SCREEN, OWN, false],
  [SCREEN, OWN_UNLISTED, false],
  [SCREEN, 0, false],
])('keys and text on %s with window %i in front', async (source, front, pass) => {
  const { gate, machine, injected } = await granted(source)
  machine.front = front
  gate.key(VK.a, true, false)
  gate.text('b')
  expect(injected()).toEqual(pass ? [`down ${VK.a}`, 'b'] : [])
})

test('a click holds up typing but no second click; a switch by keyboard holds up both', async () => {
  const { gate, clock, injected } = await granted(SCREEN)
  const tryAll = () => {
    // Drops what earlier steps injected, so that the result covers these three attempts alone.
    injected()
    gate.text('a')
    // A modifier passes even while the foreground settles, which shows that the gate is open and
    // only the other attempts are held up.
    gate.key(VK.ctrl, true, false)
    gate.button(2, true, 0.5, 0.5)
    return injected().map((line) => line.split(' ')[0])
  }
  gate.button(0, true, 0.5, 0.5)
  expect(tryAll()).toEqual(['down', 'press'])

  clock.advance(150)
  for (const vk of [VK.alt, VK.tab]) gate.key(vk, true, false)
  clock.advance(150)
  // Letting go of Alt completes the switch, so the 150 ms count from here and not from Tab.
  gate.key(VK.alt, false, false)
  clock.advance(149)
  expect(tryAll()).toEqual(['down'])
  clock.advance(1)
  expect(tryAll()).toEqual(['a', 'down', 'press'])
})
