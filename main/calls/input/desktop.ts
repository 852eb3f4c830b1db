// What the input gate knows of the machine. Nothing is cached: windows move, and the focus changes without notice.
import type { InputCap } from '../../../native/contract.ts'
import type { ListSources } from '../sources.ts'
import type { FocusFacts } from './key-guard.ts'

export type Point = Electron.Point

type OwnWindow = Pick<
  Electron.BrowserWindow,
  'isDestroyed' | 'isVisible' | 'isMinimized' | 'isFocused' | 'getBounds' | 'getNativeWindowHandle'
>

/** Its points and bounds are in device-independent pixels (DIP). */
interface Screen extends Pick<Electron.Screen, 'getCursorScreenPoint' | 'dipToScreenPoint' | 'screenToDipPoint'> {
  getAllDisplays(): Pick<Electron.Display, 'id' | 'bounds'>[]
}

export interface Desktop {
  loadInputCap(): InputCap | null
  listSources: ListSources
  /** A function, since the platform's can't be touched before the program is ready. */
  screen(): Screen
  getWindow(): OwnWindow | null
  getOwnWindows(): OwnWindow[]
  ownPid: number
}

/** A window takes input on its invisible resize border too. */
const BORDER_DIP = 8

function attempt<Value>(read: () => Value, fallback: Value): Value {
  try {
    return read()
  } catch {
    return fallback
  }
}

export const contains = ({ x, y, width, height }: Electron.Rectangle, point: Point, margin = 0): boolean =>
  point.x >= x - margin && point.x < x + width + margin && point.y >= y - margin && point.y < y + height + margin

const ownWindows = ({ getOwnWindows, getWindow }: Desktop): OwnWindow[] =>
  (attempt(getOwnWindows, null) ?? [getWindow()]).flatMap((window) => (window && !window.isDestroyed() ? window : []))

/** Signed, like the handles of source ids and of the module. */
const hwndOf = (window: OwnWindow): number | null =>
  attempt(() => {
    const handle = window.getNativeWindowHandle()
    return handle.length >= 8 ? Number(handle.readBigInt64LE()) : handle.readInt32LE()
  }, null)

const ownHwnds = (desktop: Desktop) => ownWindows(desktop).flatMap((window) => hwndOf(window) ?? [])

const pidOf = (cap: InputCap, hwnd: number) => attempt(() => cap.windowPid?.(hwnd) ?? 0, 0)

export const isOwnWindowHandle = (desktop: Desktop, cap: InputCap, hwnd: number): boolean =>
  ownHwnds(desktop).includes(hwnd) || pidOf(cap, hwnd) === desktop.ownPid

/** Where another program's window covers one of ours, the point is that program's. */
export const pointInOwnWindow = (desktop: Desktop, cap: InputCap, dip: Point, physical: Point): boolean =>
  ownWindows(desktop).some((window) => {
    if (!window.isVisible() || window.isMinimized() || !contains(window.getBounds(), dip, BORDER_DIP)) return false
    const hwnd = hwndOf(window)
    return hwnd === null || (cap.windowAtPointIsOwn?.(physical.x, physical.y, hwnd) ?? true)
  })

function foregroundOf(cap: InputCap): FocusFacts['foreground'] {
  if (!cap.foregroundWindow) return 'unknown'
  const hwnd = attempt(() => cap.foregroundWindow?.(), 0)
  return hwnd ? { hwnd, pid: pidOf(cap, hwnd) } : 'none'
}

export const focusFacts = (desktop: Desktop, cap: InputCap, sharedHwnd: number | null): FocusFacts => ({
  share: sharedHwnd === null ? 'display' : 'window',
  sharedHwnd,
  foreground: foregroundOf(cap),
  ownWindowFocused: attempt(() => ownWindows(desktop).some((window) => window.isFocused()), true),
  ownHwnds: ownHwnds(desktop),
  ownPid: desktop.ownPid,
})
