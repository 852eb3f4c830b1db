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

/** The handle in "window:<hwnd>:<n>", if that window is listed now. */
export async function listedWindowHandle(list: ListSources, id: string): Promise<number | null> {
  const hwnd = Number(id.split(':')[1])
  return (await findSource(list, 'window', id)) && Number.isInteger(hwnd) && hwnd > 0 ? hwnd : null
}
