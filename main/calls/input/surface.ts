// The shared display or window. An injected point names no window, and goes to whatever is on top there.
import type { InputCap } from '../../../native/contract.ts'
import { findSource, listedWindowHandle } from '../sources.ts'
import { contains, type Desktop, isOwnWindowHandle, type Point, pointInOwnWindow } from './desktop.ts'

export type Surface = { displayId: string; hwnd: null } | { hwnd: number }

const ABS_STEPS = 65_536

const displayBounds = ({ screen }: Desktop, displayId: string) =>
  screen()
    .getAllDisplays()
    .find(({ id }) => String(id) === displayId)?.bounds

/** Asks the system what the source is. The program's own windows are never a surface. */
export async function resolveSurface(desktop: Desktop, cap: InputCap, sourceId: string): Promise<Surface | null> {
  if (sourceId.startsWith('screen:')) {
    // The number in the source's id is an index, and no display id.
    const displayId = (await findSource(desktop.listSources, 'screen', sourceId))?.display_id
    return displayId && displayBounds(desktop, displayId) ? { displayId, hwnd: null } : null
  }
  const hwnd = await listedWindowHandle(desktop.listSources, sourceId)
  return hwnd && cap.windowRect(hwnd) && !isOwnWindowHandle(desktop, cap, hwnd) ? { hwnd } : null
}

/** A display's in DIP, a window's in physical pixels. */
function boundsOf(desktop: Desktop, cap: InputCap, surface: Surface): Electron.Rectangle | undefined {
  if (surface.hwnd === null) return displayBounds(desktop, surface.displayId)
  const rect = cap.windowRect(surface.hwnd)
  if (!rect || rect.width <= 0 || rect.height <= 0) return undefined
  return { x: rect.left, y: rect.top, width: rect.width, height: rect.height }
}

function isExposed(desktop: Desktop, cap: InputCap, { hwnd }: Surface, dip: Point, physical: Point): boolean {
  const shareWindowIsTopAt = hwnd === null || (cap.windowAtPointIsOwn?.(physical.x, physical.y, hwnd) ?? true)
  return shareWindowIsTopAt && !pointInOwnWindow(desktop, cap, dip, physical)
}

/** Aims at the middle of the pixel, since the system rounds down. */
export function toAbs(cap: InputCap, { x, y }: Point): Point {
  const { left, top, width, height } = cap.virtualScreenRect()
  const scale = (offset: number, size: number) => Math.floor(((offset + 0.5) * ABS_STEPS) / Math.max(1, size))
  return { x: scale(x - left, width), y: scale(y - top, height) }
}

const isFraction = (value: unknown): value is number => Number.isFinite(value)

const along = (start: number, size: number, fraction: number) =>
  Math.min(Math.round(start + Math.max(fraction, 0) * size), start + size - 1)

/** Where a point of the shared picture lies, unless something else would take input there. */
export function mapToAbs(desktop: Desktop, cap: InputCap, surface: Surface, x: unknown, y: unknown) {
  const bounds = boundsOf(desktop, cap, surface)
  if (!bounds || !isFraction(x) || !isFraction(y)) return null
  const point = { x: along(bounds.x, bounds.width, x), y: along(bounds.y, bounds.height, y) }
  const [dip, physical] =
    surface.hwnd === null
      ? [point, desktop.screen().dipToScreenPoint(point)]
      : [desktop.screen().screenToDipPoint(point), point]
  return isExposed(desktop, cap, surface, dip, physical) ? { dip, abs: toAbs(cap, physical) } : null
}

export function cursorOnSurface(desktop: Desktop, cap: InputCap, surface: Surface): boolean {
  const dip = desktop.screen().getCursorScreenPoint()
  const physical = desktop.screen().dipToScreenPoint(dip)
  const bounds = boundsOf(desktop, cap, surface)
  if (!bounds || !contains(bounds, surface.hwnd === null ? dip : physical)) return false
  return isExposed(desktop, cap, surface, dip, physical)
}
