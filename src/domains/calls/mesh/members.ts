// Builds and ends the connection to one member.
import type { RoomMember } from '../../../../shared/frames/room.ts'
import { closeControlChannel, openControlChannel } from './control-channel.ts'
import { sendOffer } from './negotiation.ts'
import { applyVideoPlans, sendAllTracks } from './outbound.ts'
import { enqueue, logPeer, type MeshPeerState, type MeshState, newPeerState } from './peer.ts'
import { supportsTwoVideo } from './protocol.ts'
import { Recovery } from './recovery.ts'
import { routeTrack } from './remote-tracks.ts'
import { bindRemoteOfferSlots, layOutSlots } from './slots.ts'

/** The name of a member whose offer came before its roster record. */
const RACING_OFFER_NAME = 'peer'

/** Once for each member, however many come or go at a time: the steps of its negotiation wait behind this. */
function refreshVideoCeilings(mesh: MeshState): void {
  for (const peer of mesh.peers.values()) {
    if (peer.ceilingsDue) continue
    peer.ceilingsDue = true
    void enqueue(peer, () => {
      peer.ceilingsDue = false
      return applyVideoPlans(mesh, peer)
    })
  }
}

function installHandlers(mesh: MeshState, peer: MeshPeerState) {
  const { id, pc } = peer
  pc.ontrack = ({ track }) => routeTrack(mesh, peer, track)
  pc.oniceconnectionstatechange = () => logPeer(peer, `iceConnectionState=${pc.iceConnectionState}`)
  pc.onicecandidate = ({ candidate }) => candidate && mesh.send({ type: 'ice', to: id, candidate: candidate.toJSON() })
  pc.onnegotiationneeded = () => enqueue(peer, () => sendOffer(mesh, peer))
  peer.stopRecovery = new Recovery(mesh, peer).start()
}

function buildPeer(mesh: MeshState, member: RoomMember, polite: boolean, isListed: boolean): MeshPeerState {
  const peer = newPeerState(member, polite, isListed, new RTCPeerConnection({ iceServers: mesh.currentIceServers() }))
  mesh.peers.set(peer.id, peer)
  openControlChannel(mesh, peer)
  layOutSlots(mesh, peer)
  const { mic, camera, screen } = mesh.tracks
  const twoVideo = supportsTwoVideo(peer.protocol)
  logPeer(
    peer,
    `created (polite=${polite}, twoVideo=${twoVideo}, mic=${!!mic}, camera=${!!camera}, screen=${!!screen})`,
  )
  installHandlers(mesh, peer)
  // Not left to the connection's own event, which comes only after the ceilings and the drawing of the tile.
  if (!polite) void enqueue(peer, () => sendOffer(mesh, peer))
  refreshVideoCeilings(mesh)
  return peer
}

/** The roster record of someone who offers may still be on its way. */
export const ensureOfferer = (mesh: MeshState, id: string): MeshPeerState =>
  mesh.peers.get(id) ?? buildPeer(mesh, { id, name: RACING_OFFER_NAME }, true, false)

/** Takes a roster record. A member that is already held keeps its role, and learns what wasn't known of it. */
export function ensurePeer(mesh: MeshState, member: RoomMember, polite: boolean): MeshPeerState {
  const peer = mesh.peers.get(member.id)
  if (!peer) return buildPeer(mesh, member, polite, true)
  if (peer.protocol === undefined && member.protocol !== undefined) {
    peer.protocol = member.protocol
    void enqueue(peer, () => bindRemoteOfferSlots(mesh, peer, false))
  }
  if (peer.name === RACING_OFFER_NAME) peer.name = member.name
  if (!peer.isListed) {
    peer.isListed = true
    void enqueue(peer, () => sendAllTracks(mesh, peer))
  }
  return peer
}

export function teardownPeer(mesh: MeshState, peer: MeshPeerState): void {
  peer.stopRecovery()
  closeControlChannel(mesh, peer)
  peer.pc.close()
  peer.abortOp()
  mesh.peers.delete(peer.id)
}

export function removePeer(mesh: MeshState, peer: MeshPeerState): void {
  teardownPeer(mesh, peer)
  refreshVideoCeilings(mesh)
  mesh.callbacks.onPeerLeft(peer.id, peer.name)
}
