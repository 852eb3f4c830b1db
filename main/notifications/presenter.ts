import { errorText } from '../../shared/errors.ts'
import type { Desktop, ToastHandle } from './desktop.ts'
import { createReadDismissRegistry } from './read-registry.ts'

const MAX_TAGGED = 50
const MAX_TIMED_OUT = 50

export interface Toast {
  title: string
  body: string
  tag?: string
  ts?: number
  noFlash: boolean
}

interface Manner {
  sticky?: boolean
  readClears?: boolean
  /** It was clicked, or left the screen without the program closing it. */
  onGone?(): void
}

export type PresentToast = (toast: Toast, manner?: Manner) => ToastHandle | null

const warn = (reason: string) => console.warn(`[notify] show failed: ${reason}`)

/** Shows single toasts and keeps hold of them: one that nobody refers to is collected, and its click is lost. */
export function createPresenter(desktop: Desktop, onActivated: (tag: string) => void) {
  const registry = createReadDismissRegistry()
  /** Those about a person or a place, oldest first. Nobody may fill the desktop with them: the oldest make room. */
  const tagged = new Set<ToastHandle>()
  /** The others, such as a warning about the account. They stay until they are seen. */
  const live = new Set<ToastHandle>()
  /** In the notification centre, oldest first. The system doesn't say when they leave it. */
  const timedOut = new Set<ToastHandle>()

  function forget(handle: ToastHandle) {
    for (const toasts of [tagged, live, timedOut]) toasts.delete(handle)
    registry.remove(handle)
  }

  function addTagged(handle: ToastHandle) {
    const [oldest] = tagged.add(handle)
    if (tagged.size > MAX_TAGGED) oldest?.close()
  }

  function moveToCentre(handle: ToastHandle) {
    if (live.delete(handle)) timedOut.add(handle)
    const [oldest] = timedOut
    if (oldest && timedOut.size > MAX_TIMED_OUT) timedOut.delete(oldest)
  }

  function show({ title, body, tag, ts, noFlash }: Toast, { sticky, readClears, onGone }: Manner) {
    const gone = (settle: typeof forget) => {
      settle(handle)
      onGone?.()
    }
    const handle: ToastHandle = {
      close() {
        forget(handle)
        shown.close()
      },
    }
    const shown = desktop.showToast(
      { title, body, timeoutType: sticky ? 'never' : 'default' },
      {
        onClick() {
          gone(forget)
          desktop.showAndFocus()
          if (tag) onActivated(tag)
        },
        onClose: (byTimeOut) => gone(byTimeOut ? moveToCentre : forget),
        onFailed(error) {
          warn(error)
          gone(forget)
        },
      },
    )
    if (tag) addTagged(handle)
    else live.add(handle)
    if (readClears && tag) registry.add(tag, handle, ts)
    if (!noFlash) desktop.askForAttention()
    return handle
  }

  const presentToast: PresentToast = (toast, manner = {}) => {
    try {
      return desktop.inputHeld() ? null : show(toast, manner)
    } catch (error) {
      warn(errorText(error))
      return null
    }
  }

  return {
    presentToast,
    dismiss: registry.dismiss,
    closeAll() {
      for (const handle of [...tagged, ...live, ...timedOut]) handle.close()
    },
  }
}
