import type { ToastHandle } from './desktop.ts'

export const MAX_REMEMBERED_TOASTS = 50

/** A read without a time covers everything, and a message without one is covered by any read. */
export const isCovered = (ts: number | undefined, readUpTo: number | undefined): boolean =>
  ts === undefined || readUpTo === undefined || ts <= readUpTo

/** The toasts that reading their conversation takes down. The oldest are forgotten, and then stay on screen. */
export function createReadDismissRegistry() {
  const remembered = new Map<ToastHandle, { tag: string; ts?: number }>()
  return {
    add(tag: string, handle: ToastHandle, ts?: number) {
      remembered.set(handle, { tag, ts })
      const [oldest] = remembered.keys()
      if (oldest && remembered.size > MAX_REMEMBERED_TOASTS) remembered.delete(oldest)
    },
    remove: (handle: ToastHandle) => void remembered.delete(handle),
    dismiss(tag: string, readUpTo?: number) {
      for (const [handle, toast] of remembered) {
        if (toast.tag !== tag || !isCovered(toast.ts, readUpTo)) continue
        remembered.delete(handle)
        handle.close()
      }
    },
  }
}
