// How loud each member plays, remembered for the person from call to call.
import { loadPeerAudio, migrateLegacyPeerAudio, type PeerAudio, savePeerAudio } from '../../../ground/prefs/index.ts'
import { type ByKey, withKey } from '../../../ground/state/records.ts'
import { derived, type Source } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { AudioKind, MeshConnection } from '../mesh/index.ts'
import type { CallParticipant, Participants } from './participants.ts'

export const MAX_PEER_GAIN = 2
/**
 * Muting is kept apart from the volumes, so they are still there afterwards.
 */
export const DEFAULT_PEER_AUDIO: PeerAudio = { voice: 1, stream: 1, muted: false }

export interface PeerAudioApi {
  /** By peer id. */
  peerAudio: ByKey<PeerAudio>
  setPeerAudioFor(id: string, change: Partial<PeerAudio>): void
  getAudioKind(id: string, track: MediaStreamTrack): AudioKind
}

const NONE: ByKey<PeerAudio> = {}

/**
 * Applied to loaded settings as well as new ones: a stored voice of 3 plays at 2.
 */
const bounded = ({ voice, stream, muted }: PeerAudio): PeerAudio => ({
  voice: Math.min(voice, MAX_PEER_GAIN),
  stream: Math.min(stream, MAX_PEER_GAIN),
  muted,
})

/**
 * Without an account each peer id counts as a person of its own.
 */
const personOf = ({ userId, id }: CallParticipant) => userId ?? id

export function createPeerAudio(mesh: () => MeshConnection | null, participants: () => Participants) {
  const store = createStore(NONE)
  /** Under whose name each setting was loaded: a stream can arrive before the record that says whose it is. */
  const loadedFor = new Map<string, string>()

  const actions: Omit<PeerAudioApi, 'peerAudio'> = {
    setPeerAudioFor(id, change) {
      const setting = bounded({ ...(store.get()[id] ?? DEFAULT_PEER_AUDIO), ...change })
      // A member without an entry yet is saved under the name that the mesh knows.
      savePeerAudio(participants().get(id) ?? { name: mesh()?.getPeerName(id) }, setting)
      store.update((settings) => withKey(settings, id, setting))
    },
    getAudioKind: (id, track) => mesh()?.getRemoteAudioKind(id, track) ?? 'mic',
  }
  const api: Source<PeerAudioApi> = derived([store], () => ({ peerAudio: store.get(), ...actions }))

  return {
    api,
    // Meant to be called again with each new roster, and loads only what is new.
    loadFor(all: Participants) {
      const members = [...all.values()]
      for (const member of members) {
        // When the account becomes known after the name, the owner changes and the setting is
        // loaded again under it.
        const owner = member.userId ?? member.name
        // Without this each call would put the stored setting over the current one.
        if (loadedFor.get(member.id) === owner) continue
        loadedFor.set(member.id, owner)
        // Two accounts that are both called Sam share the name, while one account on two devices
        // does not.
        const nameShared = members.some((other) => other.name === member.name && personOf(other) !== personOf(member))
        // Comes before the load below, so that the load can find what was carried over.
        migrateLegacyPeerAudio(member, { nameShared })
        store.update((settings) => withKey(settings, member.id, bounded(loadPeerAudio(member))))
      }
    },
    // Empties only this call's memory. The saved settings stay and are loaded again for the next
    // call.
    clearPeerAudio() {
      loadedFor.clear()
      store.set(NONE)
    },
  }
}
