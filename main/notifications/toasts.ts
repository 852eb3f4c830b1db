import type { Clock } from '../../shared/clock.ts'
import { isRecord } from '../../shared/json.ts'
import { createToastCoalescer } from './coalescer.ts'
import type { Desktop } from './desktop.ts'
import { createPresenter, type Toast } from './presenter.ts'

const MAX_TAG_LENGTH = 256

const asTag = (value: unknown) =>
  typeof value === 'string' && value.length > 0 && value.length <= MAX_TAG_LENGTH ? value : undefined

const asTime = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)

const toastOf = ({ title, body, tag, ts, noFlash }: Record<string, unknown>): Toast => ({
  title: String(title ?? ''),
  body: String(body ?? ''),
  tag: asTag(tag),
  ts: asTime(ts),
  noFlash: Boolean(noFlash),
})

/** The toasts that the page asks for, but for the incoming call's. What the page passed is checked here. */
export function createToasts(desktop: Desktop, clock: Clock, onActivated: (tag: string) => void) {
  const presenter = createPresenter(desktop, onActivated)
  const messageToasts = createToastCoalescer(desktop, clock, presenter.presentToast)
  let runningSignOuts = 0

  /** Also those held and those in the notification centre. */
  function closeAll() {
    messageToasts.forget()
    presenter.closeAll()
  }

  return {
    show(options: unknown) {
      if (!isRecord(options) || !desktop.isSupported() || desktop.inputHeld()) return
      if (options.dropWhileLocked === true && desktop.isScreenLocked()) return
      const toast = toastOf(options)
      if (toast.tag && runningSignOuts > 0) return
      const sticky = Boolean(options.sticky)
      if (options.coalesce === true && !sticky) messageToasts.add(toast)
      else presenter.presentToast(toast, { sticky, readClears: options.readClears === true })
    },

    dismiss(readTag: unknown, readUpTo: unknown) {
      const tag = asTag(readTag)
      if (!tag || desktop.inputHeld()) return
      messageToasts.dismiss(tag, asTime(readUpTo))
      presenter.dismiss(tag, asTime(readUpTo))
    },

    onUnlocked: messageToasts.onUnlocked,
    onForeground: messageToasts.forget,
    closeAll,

    /**
     * Takes all down at once. The page stays connected until the sign-out has ended, so meanwhile only toasts without a
     * tag show, such as "This device was signed out."
     */
    clearFor<Answer>(signOut: Promise<Answer>): Promise<Answer> {
      closeAll()
      runningSignOuts++
      return signOut.finally(() => runningSignOuts--)
    },
  }
}
