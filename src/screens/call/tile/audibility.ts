// Why a person can't be heard.
import { isolate } from '../../../../shared/bidi.ts'
import type { SinkState } from '../../../domains/calls/index.ts'
import type { PeerAudio } from '../../../ground/prefs/index.ts'

export interface Listening extends PeerAudio {
  deafened: boolean
  outputVolume: number
}

export const gainOf = (kind: 'mic' | 'screen', { voice, stream, muted, deafened, outputVolume }: Listening): number =>
  muted || deafened ? 0 : (kind === 'screen' ? stream : voice) * outputVolume

/** What the listener did to silence that person's voice, if anything. */
export function silencedReason(name: string, listening: Listening): string | null {
  if (gainOf('mic', listening) > 0) return null
  if (listening.muted) return `You muted ${isolate(name)} for yourself`
  if (listening.deafened) return "You're deafened — no one's audio is playing"
  if (listening.outputVolume === 0) return "The call's output volume is at 0"
  return `${isolate(name)}'s volume is at 0 for you`
}

export function audibilityFault(name: string, reports: readonly SinkState[], heardSpeech: boolean): string | null {
  if (reports.some(({ playBlocked }) => playBlocked)) return 'Playback was blocked'
  if (reports.some(({ sinkFailed }) => sinkFailed)) return 'Your chosen speaker is unavailable'
  // One idle track among several is normal: shared sound often is.
  const nothingPlays = reports.length > 0 && !reports.some(({ playing }) => playing)
  return heardSpeech && nothingPlays ? `${isolate(name)}'s audio isn't playing` : null
}
