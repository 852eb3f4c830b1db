import { createContext, type ReactNode, useContext } from 'react'
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import { createStore, type Store, useOnce } from '../../state/store.ts'
import { ToastStack } from './ToastStack.tsx'
import { belongsToAccount, type ToastKind, type ToastOptions, type Toasts, withoutToasts, withToast } from './toasts.ts'

export type ShowToast = (text: string, kind?: ToastKind, options?: ToastOptions) => void

interface Toaster {
  show: ShowToast
  dismiss(keys: readonly string[]): void
  dismissOfAccount(): void
}

function createToaster(stack: Store<Toasts>): Toaster {
  let lastId = 0
  return {
    show: (text, kind = 'info', options) => stack.set(withToast(stack.get(), { ...options, id: ++lastId, text, kind })),
    dismiss: (keys) => stack.set(withoutToasts(stack.get(), ({ key }) => key !== undefined && keys.includes(key))),
    dismissOfAccount: () => stack.set(withoutToasts(stack.get(), belongsToAccount)),
  }
}

const ToastContext = createContext<Toaster>({ show() {}, dismiss() {}, dismissOfAccount() {} })

/** Owns the page's one stack of toasts. The functions of its hooks never change, and a toast redraws only the stack. */
export function ToastProvider({ children, clock = systemClock }: { children?: ReactNode; clock?: Clock }) {
  const stack = useOnce(() => createStore<Toasts>([]))
  const toaster = useOnce(() => createToaster(stack))
  return (
    <ToastContext value={toaster}>
      {children}
      <ToastStack stack={stack} clock={clock} />
    </ToastContext>
  )
}

export const useToast = (): ShowToast => useContext(ToastContext).show

/** Takes toasts down by their keys, without their `onClose`. */
export const useDismissToasts = () => useContext(ToastContext).dismiss

/** For sign-out: the next person must not be offered the last one's "Call back". */
export const useDismissAccountToasts = () => useContext(ToastContext).dismissOfAccount
