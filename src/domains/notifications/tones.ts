// Every alert sound of the program. Native notifications are silent, so these are the only ones.
import type { NotificationPrefs } from '../../ground/prefs/index.ts'
import { type Note, playCue, repeating } from './synth.ts'

export type Tone = (volume: number) => void

type Beat = [freq: number, at: number, dur: number, shape?: Pick<Note, 'gain' | 'release'>]

const notesOf = (type: Note['type'], beats: Beat[]): Note[] =>
  beats.map(([freq, at, dur, shape]) => ({ freq, at, dur, type, ...shape }))

function tone(type: Note['type'], ...beats: Beat[]): Tone {
  const notes = notesOf(type, beats)
  return (volume) => playCue(notes, volume)
}

export const playMessage = tone('sine', [660, 0, 0.1], [880, 0.09, 0.13])
export const playFriendRequest = tone('sine', [523, 0, 0.1], [659, 0.1, 0.1], [784, 0.2, 0.16])
export const playFriendOnline = tone('sine', [587, 0, 0.16, { gain: 0.8 }])
export const playFriendAccepted = tone(
  'triangle',
  [523, 0, 0.08],
  [659, 0.09, 0.08],
  [784, 0.18, 0.08],
  [1047, 0.27, 0.2],
)

const playMute = tone('triangle', [660, 0, 0.06], [440, 0.06, 0.1])
const playUnmute = tone('triangle', [440, 0, 0.06], [660, 0.06, 0.1])
const playPeerJoin = tone('triangle', [523, 0, 0.09], [784, 0.1, 0.18])
const playPeerLeave = tone('triangle', [784, 0, 0.09], [523, 0.1, 0.18])
const playCallConnected = tone('triangle', [523, 0, 0.09], [659, 0.09, 0.09], [880, 0.18, 0.18])
const playCallEnded = tone('triangle', [587, 0, 0.1], [392, 0.11, 0.2])
const playConnectionLost = tone('triangle', [466, 0, 0.12], [349, 0.14, 0.24])
const playReconnected = tone('triangle', [392, 0, 0.1], [587, 0.11, 0.18])
const playCallDeclined = tone('triangle', [523, 0, 0.1], [415, 0.11, 0.22])
const playInCallChat = tone('triangle', [784, 0, 0.06], [988, 0.06, 0.1])
const playHandRaised = tone('sine', [880, 0, 0.22, { release: 0.16 }], [1760, 0, 0.22, { gain: 0.3, release: 0.16 }])

/** The sounds inside a call, each with the preference that switches it. */
export const INTERACTION_CUES = {
  mute: { group: 'mute', play: playMute },
  unmute: { group: 'mute', play: playUnmute },
  join: { group: 'joinLeave', play: playPeerJoin },
  leave: { group: 'joinLeave', play: playPeerLeave },
  connected: { group: 'callState', play: playCallConnected },
  ended: { group: 'callState', play: playCallEnded },
  'connection-lost': { group: 'connection', play: playConnectionLost },
  reconnected: { group: 'connection', play: playReconnected },
  'call-declined': { group: 'callDeclined', play: playCallDeclined },
  chat: { group: 'inCallChat', play: playInCallChat },
  hand: { group: 'handRaised', play: playHandRaised },
  deafen: { group: 'deafen', play: playMute },
  undeafen: { group: 'deafen', play: playUnmute },
} as const satisfies Record<string, { group: keyof NotificationPrefs['interaction']; play: Tone }>

export type InteractionCue = keyof typeof INTERACTION_CUES

export const isInteractionCue = (name: string): name is InteractionCue => Object.hasOwn(INTERACTION_CUES, name)

const TRILLS = 7
const RING_BURST = Array.from({ length: TRILLS }, (_, trill): Beat[] => [
  [660, 0.144 * trill, 0.056],
  [880, 0.144 * trill + 0.064, trill === TRILLS - 1 ? 0.096 : 0.072],
]).flat()

/** A double ring of two close pitches, which beat against each other. */
const CALLING_BURST = [0, 0.55].flatMap((at): Beat[] => [
  [440, at, 0.42],
  [480, at, 0.42],
])

export const startRingtone = repeating(notesOf('triangle', RING_BURST), 2240)
export const startCallingTone = repeating(notesOf('sine', CALLING_BURST), 3400)
