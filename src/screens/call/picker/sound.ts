/*
 * Names, compares and toggles the sounds that go with a share. Two sounds are the same when their
 * keys are, whatever their object identity or name.
 */
import type { ScreenSource } from '../../../../bridge/records.ts'
import { isScreenId, type SharedAudioSource } from '../../../domains/calls/index.ts'

export type Sounds = readonly SharedAudioSource[]

export function audioKey(sound: SharedAudioSource): string {
  if (sound.kind === 'screen') return 'screen'
  return sound.kind === 'window' ? `window-${sound.sourceId}` : `app-${sound.pid}`
}

export const audioLabel = (sound: SharedAudioSource) => (sound.kind === 'screen' ? 'Whole computer' : sound.name)

/**
 * A screen brings the whole computer's sound, and a window its own unless it is silent. Any other
 * source starts with none.
 */
export function defaultAudioFor({ id, name, isSilent }: Omit<ScreenSource, 'thumbnail'>): Sounds {
  if (isScreenId(id)) return [{ kind: 'screen' }]
  return id.startsWith('window:') && !isSilent ? [{ kind: 'window', sourceId: id, name }] : []
}

export const isChosen = (sounds: Sounds, sound: SharedAudioSource) => sounds.map(audioKey).includes(audioKey(sound))

/**
 * Returns a new list and leaves the given one as it was.
 */
export const withSoundToggled = (sounds: Sounds, sound: SharedAudioSource): Sounds =>
  isChosen(sounds, sound) ? sounds.filter((other) => audioKey(other) !== audioKey(sound)) : [...sounds, sound]
