import { randomUUID } from 'node:crypto'
import type { CallLinkAction, CallToastOptions } from '../../bridge/records.ts'
import type { Clock } from '../../shared/clock.ts'
import { errorText } from '../../shared/errors.ts'
import { isRecord } from '../../shared/json.ts'
import { callMarkup } from './call-markup.ts'
import type { Desktop, ToastHandle } from './desktop.ts'

/** One secret-chat window often follows another at once. */
const CALL_RESHOW_MS = 250

type Call = Required<CallToastOptions>

const callOf = ({ title, body, roomId, fromUserId }: Record<string, unknown>): Call => ({
  title: String(title ?? 'Incoming call'),
  body: String(body ?? ''),
  roomId: String(roomId ?? ''),
  fromUserId: String(fromUserId ?? ''),
})

const warn = (reason: string) => console.warn(`[notify] call toast failed: ${reason}`)

/** The one toast of an incoming call. `withButtons`: the system draws toasts from markup, and opens our links. */
export function createCallToast(desktop: Desktop, clock: Clock, withButtons: boolean) {
  let current: { call: Call; handle: ToastHandle } | null = null
  /** Waits for the end of an input hold. */
  let parked: Call | null = null
  let lastToastedCall: Call | null = null
  /** Web pages can open our links too, and a caller's page knows the call's ids. */
  const linkToken = randomUUID()

  function takeDown() {
    current?.handle.close()
    current = null
  }

  function showCallToast(call: Call) {
    clearCallToast()
    const onClose = () => {
      if (current?.call === call) current = null
    }
    const onFailed = (error: string) => {
      warn(error)
      onClose()
    }
    // A click on the markup's toast comes back as a link, and "Decline" must not raise the window.
    const onClick = withButtons ? () => {} : desktop.showAndFocus
    try {
      const look = withButtons ? { toastXml: callMarkup(call, linkToken) } : { title: call.title, body: call.body }
      current = { call, handle: desktop.showToast(look, { onClick, onClose, onFailed }) }
      lastToastedCall = call
      desktop.askForAttention()
    } catch (error) {
      warn(errorText(error))
    }
  }

  function clearCallToast() {
    takeDown()
    parked = null
  }

  function unpark() {
    if (desktop.inputHeld()) return
    const call = parked
    parked = null
    if (call && !desktop.isForeground()) showCallToast(call)
  }

  return {
    show(options: unknown) {
      if (!isRecord(options) || !desktop.isSupported()) return
      if (desktop.inputHeld()) parked = callOf(options)
      else showCallToast(callOf(options))
    },

    clear: clearCallToast,

    onInputHoldChange(held: boolean) {
      if (!held) return void clock.after(CALL_RESHOW_MS, unpark)
      parked = current?.call ?? parked
      takeDown()
    },

    /** Whether a link with that token is a toast's own. */
    isOwnLink: (token: string | null): boolean => token === linkToken,

    /** The person pressed "Decline" on this toast, and wants to go on with what they were doing. */
    isOwnDecline: ({ action, roomId, fromUserId }: CallLinkAction): boolean =>
      action === 'decline' && roomId === lastToastedCall?.roomId && fromUserId === lastToastedCall.fromUserId,
  }
}
