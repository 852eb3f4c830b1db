import { useEffect } from 'react'
import { useDismissToasts, useToast } from '../../ground/ui/feedback/index.ts'
import type { KeybindConfig } from './config.ts'

const PTT_TOAST_KEY = 'ptt-unavailable'
const PTT_UNAVAILABLE_TOAST =
  'Push to talk isn’t available on this PC, so nobody can hear you. Switch to voice activity to talk — your mic then transmits whenever it’s unmuted.'
const PTT_NO_KEY_TOAST =
  'Push to talk has no key set, so nobody can hear you. Set one under Keybinds, or switch to voice activity to talk.'
const PTT_UNAVAILABLE_ACTION = 'Use voice activity'

/** The warning to show when push to talk can't open the microphone. */
export function pttWarning({ bindings, inputMode }: KeybindConfig, hookDown: boolean): string | null {
  if (inputMode !== 'ptt') return null
  if (!bindings.pushToTalk) return PTT_NO_KEY_TOAST
  return hookDown ? PTT_UNAVAILABLE_TOAST : null
}

/** Shows the warning for as long as it applies. `setInputMode` must be stable. */
export function usePttWarning(warning: string | null, setInputMode: (mode: 'voice') => void): void {
  const toast = useToast()
  const dismiss = useDismissToasts()
  useEffect(() => {
    if (!warning) return
    const action = { label: PTT_UNAVAILABLE_ACTION, onClick: () => setInputMode('voice') }
    // The warning belongs to the call, which can outlast the sign-in.
    toast(warning, 'warn', { key: PTT_TOAST_KEY, duration: 0, keep: true, ofAccount: false, action })
    return () => dismiss([PTT_TOAST_KEY])
  }, [warning, setInputMode, toast, dismiss])
}
