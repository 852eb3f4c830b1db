import { type Clock, systemClock } from '../../../../shared/clock.ts'
import type { MediaState, RoomFrameOf, RoomMember, RoomServerFrame, Sharing } from '../../../../shared/frames/room.ts'
import type { SignalingClient } from '../../../ground/gateway/signaling.ts'
import type { MeshCallbacks } from './callbacks.ts'
import { VideoCodecPreference } from './codecs.ts'
import { sendOnControlChannel } from './control-channel.ts'
import type { ScreenDims } from './encoding.ts'
import { ensureOfferer, ensurePeer, removePeer, teardownPeer } from './members.ts'
import { onAnswer, onIce, onOffer } from './negotiation.ts'
import { putTrack, sendCamera, sendScreen, sendScreenAudio } from './outbound.ts'
import { enqueue, type MeshPeerState, type MeshState } from './peer.ts'
import { politeToward } from './protocol.ts'
import { type AudioKind, remoteAudioKind } from './remote-tracks.ts'
import { cameraSourceFrames, type PeerStatsSample, sampleStats } from './stats.ts'

type Signaling = Pick<SignalingClient, 'send' | 'onMessage'>
type Track = MediaStreamTrack | null

const MAX_PRIOR_SELF_IDS = 8

/** One call's connections, one to each other member. The media setters resolve when every member has the track. */
export class MeshConnection {
  private readonly mesh: MeshState
  private readonly signaling: Signaling
  private selfId: string | null = null
  /** Our earlier sockets can linger in the roster. */
  private priorSelfIds: string[] = []
  private lastState: MediaState | null = null

  constructor(
    signaling: Signaling,
    getIceServers: () => RTCIceServer[],
    callbacks: MeshCallbacks,
    { cameraCeilingBps, clock = systemClock }: { cameraCeilingBps?: number; clock?: Clock } = {},
  ) {
    this.signaling = signaling
    this.mesh = {
      peers: new Map(),
      tracks: { mic: null, screenAudio: null, camera: null, screen: null },
      cameraCeilingBps,
      codecPref: new VideoCodecPreference(),
      callbacks,
      clock,
      send: (frame) => signaling.send(frame),
      currentIceServers: getIceServers,
    }
    signaling.onMessage = (frame) => this.handle(frame)
  }

  /** Only for members that come later. */
  setLocalStream(stream: MediaStream | null): void {
    this.mesh.tracks.camera = stream?.getVideoTracks()[0] ?? null
    this.mesh.tracks.mic = stream?.getAudioTracks()[0] ?? null
  }

  setMicTrack(track: Track): Promise<void> {
    this.mesh.tracks.mic = track
    return this.onEveryChain((peer) => putTrack(peer, 'mic', track))
  }

  setOutboundVideo(track: Track): Promise<void> {
    this.mesh.tracks.camera = track
    return this.onEveryChain((peer) => sendCamera(this.mesh, peer, track))
  }

  setScreenVideo(track: Track, { h = 1080, fps = 30 }: Partial<ScreenDims> = {}): Promise<void> {
    this.mesh.tracks.screen = track
    this.mesh.screenDims = track ? { h, fps } : undefined
    return this.onEveryChain((peer) => sendScreen(this.mesh, peer, track))
  }

  setScreenAudio(track: Track): Promise<void> {
    this.mesh.tracks.screenAudio = track
    return this.onEveryChain((peer) => sendScreenAudio(peer, track))
  }

  cameraSourceFrames = () => cameraSourceFrames(this.mesh)

  async collectStats(): Promise<Map<string, PeerStatsSample>> {
    const samples = new Map<string, PeerStatsSample>()
    for (const peer of this.mesh.peers.values()) samples.set(peer.id, await sampleStats(peer))
    return samples
  }

  getRemoteAudioKind(id: string, track: MediaStreamTrack): AudioKind {
    const peer = this.mesh.peers.get(id)
    return peer ? remoteAudioKind(peer, track) : 'mic'
  }

  getPeerName = (id: string) => this.mesh.peers.get(id)?.name

  getPeerStates = () =>
    [...this.mesh.peers.values()].map(({ id, name, pc }) => ({
      id,
      name,
      conn: pc.connectionState,
      ice: pc.iceConnectionState,
    }))

  /** Remembered, and sent again to whoever can't have got it. */
  sendState(videoOn: boolean, micOn: boolean, sharing: Sharing = null, cameraOn = false): void {
    this.lastState = { videoOn, micOn, sharing, cameraOn }
    this.repeatState()
  }

  // These return false when the room socket is down.
  sendChat = (text: string) => this.signaling.send({ type: 'chat', text })
  sendTyping = (isTyping: boolean) => this.signaling.send({ type: 'typing', isTyping })
  sendReaction = (emoji: string) => this.signaling.send({ type: 'reaction', emoji })
  sendHand = (up: boolean) => this.signaling.send({ type: 'hand', up })
  sendControlRequest = (to: string) => this.signaling.send({ type: 'control-request', to })
  sendControlGrant = (to: string) => this.signaling.send({ type: 'control-grant', to })
  sendControlDeny = (to: string) => this.signaling.send({ type: 'control-deny', to })
  sendControlRevoke = (to: string) => this.signaling.send({ type: 'control-revoke', to })

  /** Returns false when the frame was dropped. */
  sendControlInput(id: string, frame: object): boolean {
    const peer = this.mesh.peers.get(id)
    return peer !== undefined && sendOnControlChannel(peer, frame)
  }

  isControlChannelOpen = (id: string) => this.mesh.peers.get(id)?.controlChannel?.readyState === 'open'

  /** The room socket is left to its owner. */
  close(): void {
    for (const peer of this.mesh.peers.values()) teardownPeer(this.mesh, peer)
  }

  private async onEveryChain(step: (peer: MeshPeerState) => Promise<void>) {
    const listed = [...this.mesh.peers.values()].filter(({ isListed }) => isListed)
    await Promise.all(listed.map((peer) => enqueue(peer, () => step(peer))))
  }

  private repeatState() {
    if (this.lastState) this.signaling.send({ type: 'state', ...this.lastState })
  }

  private handle(frame: RoomServerFrame) {
    const { mesh } = this
    switch (frame.type) {
      case 'peers':
        return this.takeRoster(frame)
      case 'peer-joined':
        this.takeMember(frame.peer, true)
        return this.repeatState()
      case 'peer-left': {
        const peer = mesh.peers.get(frame.id)
        return peer && removePeer(mesh, peer)
      }
      case 'peer-reconnecting': {
        const peer = mesh.peers.get(frame.id)
        if (peer) teardownPeer(mesh, peer)
        return mesh.callbacks.onPeerReconnecting(frame.id, 'restart', peer?.name)
      }
      case 'offer': {
        const peer = ensureOfferer(mesh, frame.from)
        return void enqueue(peer, () => onOffer(mesh, peer, frame.sdp))
      }
      case 'answer':
      case 'ice': {
        const peer = mesh.peers.get(frame.from)
        if (!peer) return
        return void enqueue(peer, () =>
          frame.type === 'ice' ? onIce(peer, frame.candidate) : onAnswer(peer, frame.sdp),
        )
      }
      default:
        return report(mesh.callbacks, frame)
    }
  }

  private takeMember(member: RoomMember, isNew: boolean) {
    ensurePeer(this.mesh, member, politeToward(this.selfId, member, !isNew))
    this.mesh.callbacks.onPeerJoined(member, isNew)
  }

  /** After a reconnect the others know us under a new id, so every connection starts afresh. */
  private takeRoster({ self, peers }: RoomFrameOf<'peers'>) {
    const { callbacks } = this.mesh
    if (this.selfId !== null && this.selfId !== self) {
      this.priorSelfIds = [...this.priorSelfIds, this.selfId].slice(-MAX_PRIOR_SELF_IDS)
    }
    this.selfId = self
    callbacks.onSelfId(self)

    const others = peers.filter(({ id }) => id !== self && !this.priorSelfIds.includes(id))
    const ids = others.map(({ id }) => id)
    const held = [...this.mesh.peers.values()]
    this.close()
    for (const { id, name } of held) if (!ids.includes(id)) callbacks.onPeerReconnecting(id, 'absent', name)
    for (const member of others) {
      this.takeMember(member, false)
      if (held.length > 0) callbacks.onPeerConnectionState(member.id, 'new')
    }
    this.repeatState()
    callbacks.onRoster(ids)
  }
}

/** The frames that only pass through the mesh. */
function report(callbacks: MeshCallbacks, frame: RoomServerFrame) {
  switch (frame.type) {
    case 'rejected':
      return callbacks.onRejected(frame.reason)
    case 'state': {
      const { from, videoOn, micOn, sharing, cameraOn = videoOn } = frame
      return callbacks.onPeerState(from, { micOn, sharing, cameraOn })
    }
    case 'chat':
      return callbacks.onChat(frame)
    case 'typing':
      return callbacks.onPeerTyping(frame.from, frame.name, frame.isTyping)
    case 'reaction':
      return callbacks.onReaction(frame.from, frame.name, frame.emoji)
    case 'hand':
      return callbacks.onHand(frame.from, frame.name, frame.up)
    case 'control-request':
      return callbacks.onControlRequest?.(frame.from, frame.name)
    case 'control-grant':
      return callbacks.onControlGrant?.(frame.from, frame.name)
    case 'control-deny':
      return callbacks.onControlDeny?.(frame.from, frame.name, frame.reason)
    case 'control-revoke':
      return callbacks.onControlRevoke?.(frame.from, frame.name)
  }
}
