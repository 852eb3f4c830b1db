// A call's sources as plain stores, and streams with real tracks.
import { vi } from 'vitest'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import {
  AT_HOME,
  type CallChatLine,
  type CallParticipant,
  type CallState,
  type PeerQuality,
} from '../../domains/calls/index.ts'
import type { PeerAudio } from '../../ground/prefs/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { constant, withActions } from '../../ground/state/source.ts'
import { createStore } from '../../ground/state/store.ts'
import type { CallSources } from './view.ts'

/** A moving picture of that size. */
export function pictureTrack(width = 320, height = 180): MediaStreamTrack {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const [track] = canvas.captureStream().getVideoTracks()
  if (!track) throw new Error('the canvas gave no track')
  const paint = () => {
    canvas.getContext('2d')?.fillRect(0, 0, width, height)
    if (track.readyState === 'live') requestAnimationFrame(paint)
  }
  paint()
  return track
}

export function playCall(...ids: string[]) {
  const audio = new AudioContext()
  const microphones = new Map(ids.map((id) => [id, audio.createMediaStreamDestination()]))
  const members = [...microphones].map(
    ([id, { stream }]): CallParticipant => ({
      ...{ id, name: id, screenStream: null, videoOff: false, micOff: false, sharing: null, connState: 'connected' },
      stream: new MediaStream([pictureTrack(), ...stream.getTracks()]),
    }),
  )
  const state = createStore({ participants: new Map(members.map((one) => [one.id, one])) })
  const quality = createStore<ByKey<Partial<PeerQuality>>>({})
  const gains = createStore<{ peerAudio: ByKey<PeerAudio> }>({ peerAudio: {} })
  const setPeerAudioFor = (id: string, change: Partial<PeerAudio>) =>
    gains.set({ peerAudio: { [id]: { voice: 1, stream: 1, muted: false, ...change } } })
  const sendChat = vi.fn((_text: string) => true)
  const messages: readonly CallChatLine[] = []
  const chat = createStore({ messages, typingNames: [], chatOpen: false, panelSqueezed: false })
  const room = {
    state,
    quality,
    peerAudio: withActions(gains, { setPeerAudioFor, getAudioKind: () => 'mic' }),
    reactions: constant({ reactions: [], raisedHands: new Set(), selfHandUp: false }),
    chat: withActions(chat, {
      sendChat,
      sendTyping: () => {},
      toggleChat: () => chat.update((now) => ({ ...now, chatOpen: !now.chatOpen })),
      setPanelSqueezed: (panelSqueezed: boolean) => chat.update((now) => ({ ...now, panelSqueezed })),
    }),
  }
  const media = {
    state: constant({ stream: null, micOn: true, camOn: false, deafened: false }),
    voice: constant({ devices: { micId: '', camId: '', speakerId: '' } }),
  }
  const friends: readonly FriendRecord[] = []
  const people = createStore({ self: null, friends, groups: {}, communityRosters: {} })
  const session = createStore<CallState>({ ...AT_HOME, name: 'Ada', room: 'r', clientId: 'first' })
  const closePicker = vi.fn()
  const sources = {
    session: { state: session },
    engine: {
      room,
      media,
      share: { state: constant({ screenStream: null }), closePicker },
      control: { state: constant({}) },
    },
    people,
  } as unknown as CallSources

  function speak(id: string) {
    const voice = new OscillatorNode(audio)
    const microphone = microphones.get(id)
    if (microphone) voice.connect(microphone)
    voice.start()
  }

  function end() {
    for (const track of members.flatMap(({ stream }) => stream?.getTracks() ?? [])) track.stop()
    return audio.close()
  }
  return { sources, session, quality, people, chat, sendChat, closePicker, speak, end }
}
