import { useEffect, useSyncExternalStore } from 'react'
import type { VoiceNoteEntry, VoiceNotePlayer, VoicePlayerState } from './player.ts'

/** What controls the note that plays, whichever it is. */
export type VoicePlayer = Pick<VoiceNotePlayer, 'getState' | 'subscribe' | 'pause' | 'resume' | 'cycleRate' | 'stop'>

export const useVoicePlayerState = (player: VoicePlayer): VoicePlayerState =>
  useSyncExternalStore(player.subscribe, player.getState)

export const useVoicePlayed = ({ played }: VoiceNotePlayer, mediaId: string): boolean =>
  useSyncExternalStore(played.subscribe, () => played.has(mediaId))

/** Registers the note. Returns the player's state while the note is the current one, so other notes don't redraw. */
export function useVoiceNote(player: VoiceNotePlayer, entry: VoiceNoteEntry): VoicePlayerState | null {
  useEffect(() => player.register(entry), [player, entry])
  return useSyncExternalStore(player.subscribe, () =>
    player.getState().mediaId === entry.mediaId ? player.getState() : null,
  )
}
