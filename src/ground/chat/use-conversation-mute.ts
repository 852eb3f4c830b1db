import { useEffect, useReducer, useSyncExternalStore } from 'react'
import { clearMute, getMuteUntil, MUTE_CHANGED_EVENT, MUTE_FOREVER, setMuteUntil } from '../prefs/index.ts'

const LOOK_AGAIN_MS = 60_000 // timers stand still while the computer sleeps

export const muteUntil = (durationMs: number): number =>
  Number.isFinite(durationMs) ? Date.now() + durationMs : MUTE_FOREVER

function watchMutes(changed: () => void) {
  window.addEventListener(MUTE_CHANGED_EVENT, changed)
  return () => window.removeEventListener(MUTE_CHANGED_EVENT, changed)
}

/** A mute silences notifications only: messages still arrive and count as unread. Without an id nothing is muted. */
export function useConversationMute(convoId: string | null | undefined) {
  const end = useSyncExternalStore(watchMutes, () => (convoId ? getMuteUntil(convoId) : 0))
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  const muted = end > Date.now()

  useEffect(() => {
    if (!muted || end >= MUTE_FOREVER) return
    const timer = setTimeout(redraw, Math.min(end - Date.now(), LOOK_AGAIN_MS))
    return () => clearTimeout(timer)
  })

  return {
    muted,
    mutedUntil: muted ? end : 0,
    /** An infinite duration lasts until `unmute`. */
    mute(durationMs: number) {
      if (convoId) setMuteUntil(convoId, muteUntil(durationMs))
    },
    unmute() {
      if (convoId) clearMute(convoId)
    },
  }
}
