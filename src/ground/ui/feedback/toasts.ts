import { MAX_TIMER_MS } from '../../../../shared/clock.ts'

export type ToastKind = 'info' | 'success' | 'warn' | 'error'

export interface ToastOptions {
  action?: { label: string; onClick(): void }
  /** Makes the text a button. */
  onClick?(): void
  /** Called for the close button only, which makes that button a second answer beside `action`. */
  onClose?(): void
  closeLabel?: string
  /** While a toast with this key shows, another is dropped. Also the handle for taking it down. */
  key?: string
  /** Never pushed out by newer toasts, and not counted against their limit. */
  keep?: boolean
  /** Milliseconds; 0 or less stays until closed. */
  duration?: number
  /** Taken down at sign-out. By default, every toast that stays until closed or does something when pressed. */
  ofAccount?: boolean
}

export interface Toast extends ToastOptions {
  id: number
  text: string
  kind: ToastKind
}

/** Oldest first. */
export type Toasts = readonly Toast[]

const MAX_TOASTS = 5
const KIND_DURATION = { info: 3500, success: 3500, warn: 7000, error: 0 } as const satisfies Record<ToastKind, number>

export const durationOf = ({ duration, kind }: Toast): number => Math.min(duration ?? KIND_DURATION[kind], MAX_TIMER_MS)

export const belongsToAccount = (toast: Toast): boolean =>
  toast.ofAccount ?? (durationOf(toast) <= 0 || Boolean(toast.action ?? toast.onClick ?? toast.onClose))

export const withoutToasts = (toasts: Toasts, goes: (toast: Toast) => boolean): Toasts =>
  toasts.some(goes) ? toasts.filter((toast) => !goes(toast)) : toasts

export function withToast(toasts: Toasts, added: Toast): Toasts {
  if (added.key !== undefined && toasts.some(({ key }) => key === added.key)) return toasts
  const all = [...toasts, added]
  const evicted = all.filter(({ keep }) => !keep).slice(0, -MAX_TOASTS)
  return withoutToasts(all, (toast) => evicted.includes(toast))
}
