import { useLayoutEffect } from 'react'
import { type CallSession, micTransmitting } from '../domains/calls/index.ts'
import { useKeybinds } from '../domains/keybinds/index.ts'

/** Hands the shortcuts to the call, and lets the held keys decide whether the microphone transmits. */
export function useCallKeys(session: CallSession | null, inCall: boolean, openSettings: (() => void) | undefined) {
  const keybinds = useKeybinds({
    inCall,
    toggleMute: session?.toggleMic,
    toggleDeafen: session?.toggleDeafen,
    toggleCamera: session?.toggleCam,
    toggleShare: session?.toggleShare,
    leaveCall: session?.leave, // without asking: the dialog would be hidden behind the program in front
    openSettings,
  })

  const transmitting =
    session !== null &&
    micTransmitting({
      micOn: session.micOn,
      deafened: session.deafened,
      inputMode: keybinds.prefs.inputMode,
      pushToTalkHeld: keybinds.pttHeld,
      pushToMuteHeld: keybinds.pushToMuteHeld,
    })
  const setTransmitting = session?.setTransmitting
  useLayoutEffect(() => setTransmitting?.(transmitting), [setTransmitting, transmitting])

  return keybinds
}
