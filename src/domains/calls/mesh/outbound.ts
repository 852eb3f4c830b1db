// Puts the local tracks on one member's senders. Each of these runs on that member's chain.
import { applyVideoEncoding, computeVideoEncoding, SCREEN_AUDIO_MAX_BPS, setSenderMaxBitrate } from './encoding.ts'
import { type MeshPeerState, type MeshState, type Slot, transceiverOf } from './peer.ts'
import { supportsTwoVideo } from './protocol.ts'

type Track = MediaStreamTrack | null

/** Turns a placeholder into a sender, which makes the connection negotiate again. */
export function allowSend(peer: MeshPeerState, sender: RTCRtpSender): void {
  const transceiver = transceiverOf(peer, sender)
  if (transceiver && transceiver.direction !== 'sendonly') transceiver.direction = 'sendrecv'
}

function addSender({ pc, polite }: MeshPeerState, slot: Slot, track: MediaStreamTrack): RTCRtpSender | null {
  if (slot === 'mic' || slot === 'camera') return pc.addTrack(track)
  // A transceiver of our own would never be paired with the first offer's m-line; binding attaches the track then.
  return polite && !pc.remoteDescription ? null : pc.addTransceiver(track).sender
}

/** Null stops sending, and keeps the slot. */
export async function putTrack(peer: MeshPeerState, slot: Slot, track: Track): Promise<void> {
  const sender = peer.senders[slot]
  if (!sender) {
    if (track) peer.senders[slot] = addSender(peer, slot, track)
    return
  }
  if (track) allowSend(peer, sender)
  await sender.replaceTrack(track)
}

export async function applyVideoPlans(mesh: MeshState, { senders, protocol }: MeshPeerState): Promise<void> {
  const { screenDims, cameraCeilingBps } = mesh
  const apply = (sender: RTCRtpSender | null, isScreen: boolean) =>
    sender?.track && // a track that is put there later brings its plan along
    applyVideoEncoding(
      sender,
      computeVideoEncoding({ isScreen, screenDims, peerCount: mesh.peers.size, cameraCeilingBps }),
    )
  const twoVideo = supportsTwoVideo(protocol)
  if (twoVideo) await apply(senders.screen, true)
  await apply(senders.camera, !twoVideo && screenDims !== undefined)
}

export async function capScreenAudio({ senders }: MeshPeerState): Promise<void> {
  if (senders.screenAudio?.track) await setSenderMaxBitrate(senders.screenAudio, SCREEN_AUDIO_MAX_BPS)
}

export async function sendCamera(mesh: MeshState, peer: MeshPeerState, track: Track): Promise<void> {
  if (!supportsTwoVideo(peer.protocol) && mesh.tracks.screen) return
  await putTrack(peer, 'camera', track)
  await applyVideoPlans(mesh, peer)
}

export async function sendScreen(mesh: MeshState, peer: MeshPeerState, track: Track): Promise<void> {
  if (supportsTwoVideo(peer.protocol)) await putTrack(peer, 'screen', track)
  else await putTrack(peer, 'camera', track ?? mesh.tracks.camera)
  await applyVideoPlans(mesh, peer)
}

export async function sendScreenAudio(peer: MeshPeerState, track: Track): Promise<void> {
  await putTrack(peer, 'screenAudio', track)
  await capScreenAudio(peer)
}

/** For a member who was listed only after their offer. */
export async function sendAllTracks(mesh: MeshState, peer: MeshPeerState): Promise<void> {
  const { mic, screenAudio, camera, screen } = mesh.tracks
  if (mic) await putTrack(peer, 'mic', mic)
  if (screenAudio) await sendScreenAudio(peer, screenAudio)
  if (camera) await sendCamera(mesh, peer, camera)
  if (screen) await sendScreen(mesh, peer, screen)
}
