// What the parts of the mesh share: the state of the call, and of each member in it.
import type { Clock } from '../../../../shared/clock.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { IceCandidate, RoomClientFrame, RoomMember } from '../../../../shared/frames/room.ts'
import type { MeshCallbacks } from './callbacks.ts'
import type { VideoCodecPreference } from './codecs.ts'
import type { ScreenDims } from './encoding.ts'

export type Slot = 'mic' | 'screenAudio' | 'camera' | 'screen'
type SenderSlots = Record<Slot, RTCRtpSender | null>

export interface MeshState {
  readonly peers: Map<string, MeshPeerState>
  /** What this side sends, by the slot that carries it. */
  readonly tracks: Record<Slot, MediaStreamTrack | null>
  /** Present exactly while a screen is shared. */
  screenDims?: ScreenDims
  readonly cameraCeilingBps?: number
  readonly codecPref: VideoCodecPreference
  readonly callbacks: MeshCallbacks
  readonly clock: Clock
  send(frame: RoomClientFrame): void
  /** Read anew for every connection and restart: TURN credentials expire during a long call. */
  currentIceServers(): RTCIceServer[]
}

export interface MeshPeerState {
  readonly id: string
  readonly pc: RTCPeerConnection
  readonly polite: boolean
  name: string
  protocol?: number
  /** A roster frame has named the member. Anyone else could listen without a tile. */
  isListed: boolean
  makingOffer: boolean
  ignoreOffer: boolean
  sawRemoteOffer: boolean
  /** All of the member's sound, and its camera. */
  readonly remoteStream: MediaStream
  readonly remoteScreenStream: MediaStream
  /** The last proven kind of each received audio track, by its id. */
  readonly audioKinds: Map<string, 'mic' | 'screen'>
  /** Those that came before a remote description. */
  readonly pendingCandidates: IceCandidate[]
  readonly senders: SenderSlots
  /** New video ceilings are waiting on the chain. */
  ceilingsDue: boolean
  controlChannel: RTCDataChannel | null
  opChain: Promise<void>
  /** Ends the wait for the running operation: the promises of a closed connection never settle. */
  abortOp(): void
  stopRecovery(): void
}

export const newPeerState = (
  { id, name, protocol }: RoomMember,
  polite: boolean,
  isListed: boolean,
  pc: RTCPeerConnection,
): MeshPeerState => ({
  id,
  pc,
  polite,
  name,
  protocol,
  isListed,
  makingOffer: false,
  ignoreOffer: false,
  sawRemoteOffer: false,
  remoteStream: new MediaStream(),
  remoteScreenStream: new MediaStream(),
  audioKinds: new Map(),
  pendingCandidates: [],
  senders: { mic: null, screenAudio: null, camera: null, screen: null },
  ceilingsDue: false,
  controlChannel: null,
  opChain: Promise.resolve(),
  abortOp: () => {},
  stopRecovery: () => {},
})

export const logPeer = ({ id }: MeshPeerState, text: string) => console.info(`[mesh] peer ${id} ${text}`)
export const warnPeer = ({ id }: MeshPeerState, text: string) => console.warn(`[mesh] peer ${id} ${text}`)
export const logFailure = (text: string, error: unknown) => console.error(text, errorText(error))

/** Runs `operation` after the member's earlier ones, so that no two steps of a negotiation interleave. Never rejects. */
export function enqueue(peer: MeshPeerState, operation: () => unknown): Promise<void> {
  const run = async () => {
    if (peer.pc.signalingState === 'closed') return
    const aborted = new Promise<void>((resolve) => {
      peer.abortOp = resolve
    })
    await Promise.race([operation(), aborted])
  }
  peer.opChain = peer.opChain.then(run).catch((error) => logFailure('signaling op failed', error))
  return peer.opChain
}

const NO_TRACKS: MeshState['tracks'] = { mic: null, screenAudio: null, camera: null, screen: null }

export const tracksFor = ({ tracks }: MeshState, { isListed }: MeshPeerState) => (isListed ? tracks : NO_TRACKS)

export const transceiverOf = ({ pc }: MeshPeerState, sender: RTCRtpSender | null) =>
  pc.getTransceivers().find((transceiver) => transceiver.sender === sender)
