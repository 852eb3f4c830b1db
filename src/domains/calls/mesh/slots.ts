// A pair's m-lines have a fixed meaning: microphone and shared sound, camera and screen, each in this order. The
// impolite side's first offer lays them out and the other side binds to them, so each m-line carries the same thing
// in both directions. That is how a receiver tells the tracks apart.
import { capScreenAudio, sendScreen, sendScreenAudio } from './outbound.ts'
import { enqueue, logPeer, type MeshPeerState, type MeshState, type Slot, tracksFor, warnPeer } from './peer.ts'
import { bindsLaterOffers, supportsTwoVideo } from './protocol.ts'
import { rerouteRemoteVideo } from './remote-tracks.ts'

type Kind = 'audio' | 'video'

/** The polite side adds only tracks, since only those are paired with the m-lines of an offer. */
export function layOutSlots(mesh: MeshState, peer: MeshPeerState): void {
  const { pc, polite, senders } = peer
  const tracks = tracksFor(mesh, peer)
  const twoVideo = supportsTwoVideo(peer.protocol)
  const placeholder = (kind: Kind) => (polite ? null : pc.addTransceiver(kind, { direction: 'recvonly' }).sender)
  const addSecond = (track: MediaStreamTrack, first: MediaStreamTrack | null) => {
    if (first) return pc.addTrack(track)
    // `addTrack` would take the first slot's placeholder.
    return polite ? null : pc.addTransceiver(track).sender
  }

  const primaryVideo = twoVideo ? tracks.camera : (tracks.screen ?? tracks.camera)
  senders.mic = tracks.mic ? pc.addTrack(tracks.mic) : placeholder('audio')
  senders.camera = primaryVideo ? pc.addTrack(primaryVideo) : placeholder('video')
  if (twoVideo) senders.screen = tracks.screen ? addSecond(tracks.screen, tracks.camera) : placeholder('video')
  if (!tracks.screenAudio) return
  senders.screenAudio = addSecond(tracks.screenAudio, tracks.mic)
  void enqueue(peer, () => capScreenAudio(peer))
}

function midsInOrder(sdp: string, kind: Kind): string[] {
  const mids: string[] = []
  let isOfKind = false
  for (const line of sdp.split('\r\n')) {
    if (line.startsWith('m=')) isOfKind = line.startsWith(`m=${kind} `)
    else if (isOfKind && line.startsWith('a=mid:')) mids.push(line.slice('a=mid:'.length).trim())
  }
  return mids
}

interface BindSituation {
  audioMids: readonly string[]
  videoMids: readonly string[]
  isBound(slot: Slot): boolean
  isFirstOffer: boolean
  protocol?: number
}

export function planSlotBinds({ audioMids, videoMids, isBound, isFirstOffer, protocol }: BindSituation) {
  if (!isFirstOffer && !bindsLaterOffers(protocol)) return []
  if (audioMids.length > 2 || videoMids.length > 2) return []
  const layout = [
    ['mic', audioMids[0]],
    ['screenAudio', audioMids[1]],
    ['camera', videoMids[0]],
    ['screen', videoMids[1]],
  ] as const
  return layout.flatMap(([slot, mid]) => (mid === undefined || isBound(slot) ? [] : [{ slot, mid }]))
}

function bind(peer: MeshPeerState, slot: Slot, mid: string): boolean {
  const sender = peer.pc.getTransceivers().find((transceiver) => transceiver.mid === mid)?.sender
  if (!sender) return false
  if (Object.values(peer.senders).includes(sender)) {
    warnPeer(peer, `bind ${slot} skipped: m-line mid=${mid} is tracked by another slot`)
    return false
  }
  peer.senders[slot] = sender
  logPeer(peer, `bound ${slot} sender to m-line mid=${mid}`)
  return true
}

async function attachDeferred(mesh: MeshState, peer: MeshPeerState) {
  const tracks = tracksFor(mesh, peer)
  const { senders } = peer
  if (tracks.screen && senders.screen && !senders.screen.track) {
    await sendScreen(mesh, peer, tracks.screen)
    logPeer(peer, 'attached deferred screen track to its bound slot')
  }
  if (tracks.screenAudio && !senders.screenAudio?.track) {
    // An offer has a second audio m-line only while its sender shares sound too; without one, ours is added here.
    await sendScreenAudio(peer, tracks.screenAudio)
    logPeer(peer, 'attached deferred screen-audio track to its bound slot')
  }
}

export async function bindRemoteOfferSlots(mesh: MeshState, peer: MeshPeerState, isFirstOffer: boolean): Promise<void> {
  const sdp = peer.pc.remoteDescription?.sdp
  if (!sdp) return
  const plan = planSlotBinds({
    audioMids: midsInOrder(sdp, 'audio'),
    videoMids: midsInOrder(sdp, 'video'),
    isBound: (slot) => peer.senders[slot] !== null,
    isFirstOffer,
    protocol: peer.protocol,
  })
  const bound = plan.filter(({ slot, mid }) => bind(peer, slot, mid))
  // Tracks arrive while the offer is applied, so they were routed before their slots were known.
  if (bound.length > 0) rerouteRemoteVideo(mesh, peer)
  await attachDeferred(mesh, peer)
}
