import { readText, writeText } from '../../../ground/prefs/index.ts'
import { audioEngine } from './audio-engine.ts'
import { VoiceNotePlayer } from './player.ts'

let selfId: string | null = null

export const voiceSelfId = () => selfId

export const voicePlayer = new VoiceNotePlayer(audioEngine(), { get: readText, set: writeText }, voiceSelfId)

/** Another account, or none, ends the playback. */
export function setVoicePlayerSelf(id: string | null): void {
  if (id !== selfId) voicePlayer.stop()
  selfId = id
}
