// Plays the input module for tests: what is injected is written down, and moves the played cursor.
import type { InputCap, KeyListener, Rect } from '../../native/contract.ts'
import { cursor, DESKTOP } from '../system/displays.ts'
import { openWindows } from '../windows/browser-window.ts'
import { PROGRAMS } from './programs.ts'

const BUTTONS = ['left', 'right', 'middle']
/**
 * Injected positions come in steps across the whole desktop, whatever its size: 32768 is the
 * middle, so x becomes 960 on a desktop 1920 wide.
 */
const ABS_STEPS = 65_536

/** One line for each event, such as `left down 700,400`. */
export const injected: string[] = []
/**
 * Changed in place by Object.assign, so whoever imported the object sees the present listener and
 * keys.
 */
export const keyHook: { watched: readonly number[]; listener?: KeyListener } = { watched: [] }

/**
 * Gives back the new length of the list, which is at least 1 and so counts as true for callers.
 */
const note = (...words: unknown[]) => injected.push(words.join(' '))
const edge = (down: boolean) => (down ? 'down' : 'up')

/** Front to back. The program's windows lie behind the others, except the one with the focus. */
function windows(): { hwnd: number; pid: number; rect: Rect }[] {
  const own = [...openWindows]
    .filter(({ state }) => state.visible && !state.minimized)
    .map(({ id, state, served }) => {
      const { x: left, y: top, width, height } = served.getBounds()
      return { hwnd: id, pid: process.pid, rect: { left, top, width, height }, focused: state.focused }
    })
  // The order matters, since the foreground window is the first entry and a hit test takes the
  // first match.
  return [...own.filter(({ focused }) => focused), ...Object.values(PROGRAMS), ...own.filter(({ focused }) => !focused)]
}

const windowOf = (wanted: number) => windows().find(({ hwnd }) => hwnd === wanted)

/**
 * The right and bottom edges lie outside: a window at left 200 with width 1000 covers x from 200
 * up to, but not including, 1200.
 */
const windowAt = (x: number, y: number) =>
  windows().find(
    ({ rect: { left, top, width, height } }) => x >= left && x < left + width && y >= top && y < top + height,
  )

/**
 * Moves the shared cursor first, then returns its new place as text for the note. Button presses
 * pass through here too, so a click also moves the cursor.
 */
function moveTo(absX: number, absY: number): string {
  cursor.x = Math.floor((absX * DESKTOP.width) / ABS_STEPS)
  cursor.y = Math.floor((absY * DESKTOP.height) / ABS_STEPS)
  return `${cursor.x},${cursor.y}`
}

export function reportKey(...[vk, down, synthetic]: Parameters<KeyListener>): void {
  // A key that isn't watched is dropped without a word, as is a watched one while no listener is
  // set.
  if (keyHook.watched.includes(vk)) keyHook.listener?.(vk, down, synthetic)
}

export const inputcap: InputCap = {
  available: () => true,
  virtualScreenRect: () => ({ left: 0, top: 0, ...DESKTOP }),
  windowRect: (hwnd) => windowOf(hwnd)?.rect ?? null,
  windowPid: (hwnd) => windowOf(hwnd)?.pid ?? 0,
  // With none of the program's own windows focused, this is the first of the other programs.
  foregroundWindow: () => windows()[0]?.hwnd ?? 0,
  windowAtPointIsOwn: (x, y, hwnd) => windowAt(x, y)?.hwnd === hwnd,

  moveMouse: (x, y) => note('move', moveTo(x, y)),
  mouseButton: (b, down, x, y) => note(BUTTONS[b], edge(down), moveTo(x, y)),
  mouseButtonUp: (b) => note(BUTTONS[b], 'up'),
  mouseWheel: (dy, dx) => note('wheel', `${dy},${dx}`),
  keyEvent(vk, down) {
    // The hook hears injected keys as well, and the true marks them as synthetic for the listener.
    reportKey(vk, down, true)
    return note('key', vk, edge(down))
  },
  keyUnicodeChar: (codePoint) => note('text', String.fromCodePoint(codePoint)),

  startKeyHook: async (listener) => Boolean(Object.assign(keyHook, { listener })),
  setWatchedKeys: (watched) => void Object.assign(keyHook, { watched }),
  // The watched keys stay as they were, so a hook started again goes on with them.
  stopKeyHook: () => void Object.assign(keyHook, { listener: undefined }),
}
