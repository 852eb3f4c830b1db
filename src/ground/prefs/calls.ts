import { SK } from './keys.ts'
import { between, flag, mapOf, oneOf, recordOf } from './readers.ts'
import { mergeStored, readStored, writeStored } from './storage.ts'

export interface CallPrefs {
  autoLeaveWhenAlone: boolean
  miniViewCorner: 'top' | 'bottom'
}

const callPrefs = recordOf<CallPrefs>({
  autoLeaveWhenAlone: flag(true),
  miniViewCorner: oneOf(['top', 'bottom'], 'bottom'),
})

export const loadCallPrefs = () => readStored(SK.callPrefs, callPrefs)
export const saveCallPrefs = (changes: Partial<CallPrefs>) => mergeStored(SK.callPrefs, changes)

export const loadOutputVolume = () => readStored(SK.outputVolume, between(0, 1, 1))
export const saveOutputVolume = (volume: number) => writeStored(SK.outputVolume, volume)

/** How one peer sounds to this person: the gains of their voice and of their shared sound. */
export interface PeerAudio {
  voice: number
  stream: number
  muted: boolean
}

interface Peer {
  userId?: string
  name?: string
}

const gain = between(0, Number.POSITIVE_INFINITY, 1)
const peerAudio = recordOf<PeerAudio>({ voice: gain, stream: gain, muted: flag(false) })
const storedAudio = (key: string, id: string) => readStored(key, mapOf(peerAudio))[id]

/** Anyone can take a name, so a name is the key only for a peer whose account the server withholds. */
function placeOf({ userId, name }: Peer) {
  if (userId) return { key: SK.peerAudioByUser, id: userId }
  return name ? { key: SK.peerAudioByName, id: name } : null
}

export function loadPeerAudio(peer: Peer): PeerAudio {
  const place = placeOf(peer)
  return (place && storedAudio(place.key, place.id)) ?? peerAudio(undefined)
}

export function savePeerAudio(peer: Peer, audio: PeerAudio): void {
  const place = placeOf(peer)
  if (place) mergeStored(place.key, { [place.id]: audio })
}

/** Gives an account without a setting the one that older versions kept under its name, unless two carry that name. */
export function migrateLegacyPeerAudio({ userId, name }: Peer, { nameShared }: { nameShared: boolean }): void {
  if (!userId || !name || nameShared || storedAudio(SK.peerAudioByUser, userId)) return
  const legacy = storedAudio(SK.peerAudio, name)
  if (legacy) savePeerAudio({ userId }, legacy)
}
