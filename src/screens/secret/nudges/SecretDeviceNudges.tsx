/*
 * Turns the controller's lists of waiting and added devices into toasts and system notifications,
 * and draws nothing itself. Each hook watches its list, raises what is new and then tells the
 * controller that the hint or alert was taken up. A waiting device leads to the approval row in
 * settings, while an added one raises a question that must be answered. The same component also
 * drives the approval code window through the two QR hooks.
 */
import { useEffect, useRef } from 'react'
import {
  type AddedDeviceAlert,
  type SecretSyncController,
  type SecretSyncState,
  secretAddedAlertText,
  secretRefusalText,
  secretWaitingText,
  useSecretApi,
  type WaitingHint,
} from '../../../domains/secret/index.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { usePageFocused } from '../../../ground/state/page.ts'
import { useDismissToasts, useToast } from '../../../ground/ui/feedback/index.ts'
import { HERE, PANE } from '../words.ts'
import { useQrAutoShow, useQrWindowLifecycle } from './qr-window.ts'
import { type NudgeProps, secretRow } from './targets.ts'

interface Nudging extends NudgeProps {
  controller: SecretSyncController
}

/**
 * Does nothing where `window.palvorin` is missing. Every notification from here carries the same
 * tag.
 */
const notify = (title: string, body: string) =>
  window.palvorin?.notifications.show({ title, body, tag: 'secret-devices' })

export function SecretDeviceNudges({ selfId, openSettings }: NudgeProps & { selfId: string }) {
  const { state, controller } = useSecretApi((api) => api)
  const open = useStable(openSettings)
  if (!state || !controller) return null
  // The key remounts everything when the account changes, so announced sessions and open questions
  // of one account do not carry over to the next.
  return <Nudges key={selfId} selfId={selfId} state={state} controller={controller} openSettings={open} />
}

function Nudges({ selfId, state, ...nudging }: Nudging & { selfId: string; state: SecretSyncState }) {
  useWaitingToasts(state.waiting, nudging)
  useAddedToasts(state.added, nudging)
  useQrAutoShow(selfId, state, nudging.controller)
  useQrWindowLifecycle(state.run, nudging.controller)
  return null
}

/** In the background a waiting device is announced once, and its toast waits for the window's focus. */
function useWaitingToasts(waiting: readonly WaitingHint[], { controller, openSettings }: Nudging) {
  const toast = useToast()
  const dismiss = useDismissToasts()
  const focused = usePageFocused()
  // Sessions already notified in the background. The effect runs again on every new `waiting`
  // array, and without this set it would repeat the notification each time.
  const announced = useRef(new Set<string>())

  useEffect(() => {
    for (const hint of waiting) {
      const { fromSession } = hint
      const text = secretWaitingText(HERE, hint)
      if (!focused) {
        if (!announced.current.has(fromSession)) notify(text.notifyTitle, text.notifyBody)
        announced.current.add(fromSession)
        // The hint is not dismissed here, so the effect finds it again once `focused` turns true.
        continue
      }
      controller.dismissWaiting(fromSession)
      // Forgetting the session lets a later try by the same device be announced again.
      announced.current.delete(fromSession)
      const key = `secret-waiting:${fromSession}`
      // A hint that expires 60 seconds from now gets a toast of 60000 ms. One already past its
      // time gives zero or less: it is still dismissed at the controller, but raises no toast.
      const duration = hint.expiresAt - Date.now()
      const action = { label: text.action, onClick: () => openSettings(secretRow('approve')) }
      dismiss([key]) // of its earlier try
      if (duration > 0) toast(`${text.title}. ${text.body}`, 'warn', { key, duration, action })
    }
  }, [waiting, focused, controller, openSettings, toast, dismiss])
}

/** "Was this you?" stays until it is answered. The vault keeps the question, so a restart asks again. */
function useAddedToasts(added: readonly AddedDeviceAlert[], { controller, openSettings }: Nudging) {
  const toast = useToast()
  const dismiss = useDismissToasts()
  /** The keys of the toasts raised; null once the nudges are taken down. */
  const raised = useRef<Set<string> | null>(null)

  useEffect(() => {
    const keys = new Set<string>()
    raised.current = keys
    // Clearing `raised` tells a removal still under way that nobody is left to show its result to.
    // Taking the toasts down this way does not count as an answer.
    return () => {
      raised.current = null
      dismiss([...keys])
    }
  }, [dismiss])

  async function remove(device: AddedDeviceAlert) {
    // A call that fails yields no outcome and becomes 'unanswered', which is handled like a
    // refusal.
    const outcome =
      (await guardedAnswer('removing a device', () => controller.removeDevice(device.sdId))) ?? 'unanswered'
    if (!raised.current) return
    if (outcome !== 'ok') {
      toast(secretRefusalText(outcome), 'warn')
      // Pressing the button used up the question, so it is raised again until a removal returns
      // 'ok'. Only then is the alert answered.
      return ask(device)
    }
    void controller.answerAdded(device.sdId)
    const action = { label: PANE.reset.startAsk, onClick: () => openSettings(secretRow('startFresh')) }
    toast(PANE.result.removed(device.label, true), 'success', { action })
  }

  // `ask` and `remove` call each other. The stable wrapper also keeps the effect below from
  // raising every question again on each render.
  const ask = useStable((device: AddedDeviceAlert): void => {
    const text = secretAddedAlertText(device)
    const key = `secret-added:${device.sdId}`
    raised.current?.add(key)
    toast(`${text.title}: ${text.body}`, 'warn', {
      key,
      keep: true,
      duration: 0,
      closeLabel: text.mine,
      // Closing the toast means "it was me", so this is an answer and not a mere dismissal.
      onClose: () => void controller.answerAdded(device.sdId),
      action: { label: text.remove, onClick: () => void remove(device) },
    })
  })

  useEffect(() => {
    for (const device of added) {
      ask(device)
      const { title, body } = secretAddedAlertText(device)
      if (!document.hasFocus()) notify(title, body)
      // The toast holds the device itself and no longer needs the entry in `added`.
      controller.dismissAdded(device.sdId)
    }
  }, [added, controller, ask])
}
