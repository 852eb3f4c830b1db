import { enqueue, logPeer, type MeshPeerState, type MeshState, type Slot, transceiverOf } from './peer.ts'
import { bindsLaterOffers } from './protocol.ts'

export type AudioKind = 'mic' | 'screen'
type VideoKind = 'camera' | 'screen'

const arrivesOn = (peer: MeshPeerState, slot: Slot, track: MediaStreamTrack) =>
  transceiverOf(peer, peer.senders[slot])?.receiver.track === track

const remoteVideoKind = (peer: MeshPeerState, track: MediaStreamTrack): VideoKind =>
  arrivesOn(peer, 'screen', track) ? 'screen' : 'camera'

/** When both sides start to share sound at the same moment, each adds an m-line for it and only receives on the other's. */
function arrivesOnExtraLine(peer: MeshPeerState, track: MediaStreamTrack): boolean {
  const { mic, screenAudio } = peer.senders
  if (!mic || !screenAudio || !bindsLaterOffers(peer.protocol)) return false
  return peer.pc.getReceivers().some((receiver) => receiver.track === track)
}

/** In doubt it is the microphone: the volume of shared sound may be set to 0. */
export function remoteAudioKind(peer: MeshPeerState, track: MediaStreamTrack): AudioKind {
  if (arrivesOn(peer, 'mic', track)) peer.audioKinds.set(track.id, 'mic')
  else if (arrivesOn(peer, 'screenAudio', track) || arrivesOnExtraLine(peer, track))
    peer.audioKinds.set(track.id, 'screen')
  return peer.audioKinds.get(track.id) ?? 'mic'
}

function resolveVideoSurface(peer: MeshPeerState, track: MediaStreamTrack): VideoKind {
  const showsOther = peer.remoteStream.getVideoTracks().some((other) => other !== track && other.readyState === 'live')
  return showsOther ? 'screen' : remoteVideoKind(peer, track)
}

export function routeTrack({ callbacks }: MeshState, peer: MeshPeerState, track: MediaStreamTrack): void {
  const surface = track.kind === 'video' && resolveVideoSurface(peer, track)
  logPeer(peer, `ontrack kind=${track.kind}${surface ? ` (${surface})` : ''}`)
  const stream = surface === 'screen' ? peer.remoteScreenStream : peer.remoteStream
  stream.addTrack(track)
  const tell = surface === 'screen' ? callbacks.onRemoteScreenStream : callbacks.onRemoteStream
  // Tracks arrive while an offer is applied, and its answer must not wait until their tile is drawn.
  void enqueue(peer, () => tell(peer.id, stream))
}

export function rerouteRemoteVideo({ callbacks }: MeshState, peer: MeshPeerState): void {
  const { remoteStream, remoteScreenStream } = peer
  const ways = [
    { kind: 'screen', from: remoteStream, to: remoteScreenStream, label: 'primary->screen' },
    { kind: 'camera', from: remoteScreenStream, to: remoteStream, label: 'screen->primary' },
  ]
  for (const { kind, from, to, label } of ways) {
    for (const track of from.getVideoTracks().filter((held) => remoteVideoKind(peer, held) === kind)) {
      from.removeTrack(track)
      to.addTrack(track)
      logPeer(peer, `rerouted video ${label} after slot bind`)
      callbacks.onRemoteStream(peer.id, remoteStream)
      callbacks.onRemoteScreenStream(peer.id, remoteScreenStream)
    }
  }
}
