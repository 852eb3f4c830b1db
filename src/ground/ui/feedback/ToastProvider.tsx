import { createContext, type ReactNode, useContext } from 'react'
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import { createStore, type Store, useOnce } from '../../state/store.ts'
import { isOnItsWaySince } from '../controls/index.ts'
import { noteToastsMove, ToastStack } from './ToastStack.tsx'
import {
  belongsToAccount,
  type Toast,
  type ToastKind,
  type ToastOptions,
  type Toasts,
  withoutToasts,
  withToast,
} from './toasts.ts'

const LOOK_MS = 50
const CHOICE_MS = 2500 // from when a toast comes until whoever wants it has read it, and their hand sets out
const LONGEST_WAY_MS = 1000 // of a hand to a toast
const LONGEST_GAP_MS = 3000

export type ShowToast = (text: string, kind?: ToastKind, options?: ToastOptions) => void

interface Toaster {
  show: ShowToast
  dismiss(keys: readonly string[]): void
  dismissOfAccount(): void
  noteOpened(place: string): void
}

function createToaster(stack: Store<Toasts>, clock: Clock): Toaster {
  let lastId = 0
  let waiting: Toasts = []

  /** Until the messages on screen can have been chosen. A new one takes their place, and would take the click. */
  function choiceLasts(now: number): number {
    if (!waiting.at(-1)?.opens) return 0
    return Math.max(0, ...stack.get().map(({ opens, shownAt }) => (opens ? shownAt + CHOICE_MS - now : 0)))
  }

  /** A new toast pushes the others up, so it waits for a hand that may be on its way to one of them. */
  function letIn(since = clock.monotonic()) {
    const now = clock.monotonic()
    const choiceMs = choiceLasts(now)
    if (choiceMs > 0) {
      clock.after(choiceMs, () => letIn())
      return
    }
    const isOnItsWay = now - since < LONGEST_WAY_MS && isOnItsWaySince(performance.now())
    const isMoved = stack.get().length > 0 && (isOnItsWay || document.querySelector('.toast:active'))
    // It would take the place of one that was just opened, and a second click.
    if (isMoved || (now - since < LONGEST_GAP_MS && document.querySelector('.toasts > .gap'))) {
      clock.after(LOOK_MS, () => letIn(since))
      return
    }
    const all = waiting.reduce((shown, toast) => withToast(shown, { ...toast, shownAt: now }), stack.get())
    waiting = []
    if (all !== stack.get()) noteToastsMove()
    stack.set(all)
  }

  function dismissAll(goes: (toast: Toast) => boolean) {
    waiting = withoutToasts(waiting, goes)
    stack.set(withoutToasts(stack.get(), goes))
  }

  return {
    show(text, kind = 'info', options) {
      waiting = [...waiting, { ...options, id: ++lastId, text, kind, shownAt: clock.monotonic() }]
      if (waiting.length === 1 || !options?.opens) letIn()
    },
    dismiss: (keys) => dismissAll(({ key }) => key !== undefined && keys.includes(key)),
    dismissOfAccount: () => dismissAll(belongsToAccount),
    noteOpened(place) {
      waiting = withoutToasts(waiting, ({ opens }) => opens === place)
    },
  }
}

const ToastContext = createContext<Toaster>({ show() {}, dismiss() {}, dismissOfAccount() {}, noteOpened() {} })

/** Owns the page's one stack of toasts. The functions of its hooks never change, and a toast redraws only the stack. */
export function ToastProvider({ children, clock = systemClock }: { children?: ReactNode; clock?: Clock }) {
  const stack = useOnce(() => createStore<Toasts>([]))
  const toaster = useOnce(() => createToaster(stack, clock))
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

/** For a place that is now on screen: its messages that still wait to be shown are seen there. */
export const useOpenedPlace = () => useContext(ToastContext).noteOpened
