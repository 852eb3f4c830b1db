import { useLayoutEffect } from 'react'
import type { CallSession } from '../domains/calls/index.ts'
import { useKeybinds } from '../domains/keybinds/index.ts'
import { noteRequest } from '../ground/ui/overlay/index.ts'

/** Hands the shortcuts to the call, and lets the held keys decide whether the microphone transmits. */
export function useCallKeys(session: CallSession, inCall: boolean, openSettings: (() => void) | undefined) {
  const keybinds = useKeybinds({
    inCall,
    toggleMute: session.toggleMic,
    toggleDeafen: session.toggleDeafen,
    toggleCamera: session.toggleCam,
    toggleShare: session.toggleShare,
    // Without asking: the dialog would be hidden behind the program in front.
    leaveCall() {
      noteRequest()
      session.leave()
    },
    openSettings,
  })

  const { pttHeld: pushToTalkHeld, pushToMuteHeld } = keybinds
  const { inputMode } = keybinds.prefs
  useLayoutEffect(
    () => session.setHeldKeys({ inputMode, pushToTalkHeld, pushToMuteHeld }),
    [session, inputMode, pushToTalkHeld, pushToMuteHeld],
  )

  return keybinds
}
