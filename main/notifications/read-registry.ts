import type { ToastHandle } from './desktop.ts'

/** A read without a time covers everything, and a message without one is covered by any read. */
export const isCovered = (ts: number | undefined, readUpTo: number | undefined): boolean =>
  ts === undefined || readUpTo === undefined || ts <= readUpTo

/** The toasts that reading their conversation takes down. */
export function createReadDismissRegistry() {
  const remembered = new Map<ToastHandle, { tag: string; ts?: number }>()
  return {
    add: (tag: string, handle: ToastHandle, ts?: number) => void remembered.set(handle, { tag, ts }),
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
