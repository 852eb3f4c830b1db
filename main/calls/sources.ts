/** A screen or window as the desktop capturer lists it. */
interface CaptureSource {
  id: string
  display_id: string
}

export type ListSources = (type: 'screen' | 'window') => Promise<CaptureSource[]>

/** A listing that fails has no such source. */
export async function findSource(list: ListSources, type: 'screen' | 'window', id: string) {
  if (!id.startsWith(`${type}:`)) return undefined
  const sources = await list(type).catch(() => [])
  return sources.find((source) => source.id === id)
}

/** The handle in "window:<hwnd>:<n>". */
export function windowHandle(id: string): number | null {
  const hwnd = Number(id.split(':')[1])
  return Number.isInteger(hwnd) && hwnd > 0 ? hwnd : null
}

/** The handle of a window that is listed now. */
export const listedWindowHandle = async (list: ListSources, id: string): Promise<number | null> =>
  (await findSource(list, 'window', id)) ? windowHandle(id) : null
