// The call's link to its room: the socket, the mesh, the members, and the side channels that travel with them.
import { isolate } from '../../../../shared/bidi.ts'
import type { Sharing } from '../../../../shared/frames/room.ts'
import { JOIN_TOKEN } from '../../../../shared/server.ts'
import { SignalingClient } from '../../../ground/gateway/signaling.ts'
import { type GatewayEnvironment, SYSTEM_ENVIRONMENT } from '../../../ground/gateway/socket.ts'
import { type ByKey, patched } from '../../../ground/state/records.ts'
import type { Source } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { ShowToast } from '../../../ground/ui/feedback/index.ts'
import type { InteractionCue } from '../../notifications/index.ts'
import { type ControlHandlers, MESH_PROTOCOL, type MeshCallbacks, MeshConnection } from '../mesh/index.ts'
import { type CallChatApi, createChat } from './chat.ts'
import { CONNECTION_LOST, RECONNECTED, refusalText, rosterCues } from './notices.ts'
import type { Participants } from './participants.ts'
import { createPeerAudio, type PeerAudioApi } from './peer-audio.ts'
import { type PeerQuality, startQualityMeter } from './quality.ts'
import { createReactions, type ReactionsApi } from './reactions.ts'
import { createRoster } from './roster.ts'

type ConnStatus = 'connecting' | 'connected' | 'disconnected'

interface RoomState {
  participants: Participants
  connStatus: ConnStatus
  selfId: string | null
  /** Rises with every mesh that is built, which then needs its tracks. */
  meshGen: number
}

interface RoomOptions {
  getIceServers(): RTCIceServer[]
  getSessionId(): string | null
  toast: ShowToast
  cue(cue: InteractionCue): void
  /** The relay refused the join, and the person was told why. */
  onRejected(): void
  control: ControlHandlers
  environment?: GatewayEnvironment
}

interface RoomEntry {
  room: string
  name: string
  /** The others recognise us by it after a reconnect or a restart. */
  clientId: string
  localStream: MediaStream | null
}

interface OwnMedia {
  micOn: boolean
  cameraOn: boolean
  sharing: Sharing
}

export interface Room {
  state: Source<RoomState>
  chat: Source<CallChatApi>
  reactions: Source<ReactionsApi>
  peerAudio: Source<PeerAudioApi>
  quality: Source<ByKey<PeerQuality>>
  mesh(): MeshConnection | null
  /** Opens a socket for the `join` that follows. Until then nobody hears of it. */
  connect(serverUrl: string): void
  /** The tiles of an earlier mesh stay until the roster says otherwise. */
  join(entry: RoomEntry): void
  setMediaState(media: OwnMedia): void
  /** Asks the others to keep our tile. Resolves when that has left the process. */
  announceRestart(): Promise<void>
  /** Leaves the room and empties everything that belonged to it. */
  reset(): void
}

const OUTSIDE = {
  participants: new Map(),
  connStatus: 'connecting',
  selfId: null,
} as const satisfies Partial<RoomState>
const NO_QUALITY: ByKey<PeerQuality> = {}

export const createRoom = (options: RoomOptions): Room => new CallRoom(options)

class CallRoom implements Room {
  readonly state = createStore<RoomState>({ ...OUTSIDE, meshGen: 0 })
  readonly quality = createStore(NO_QUALITY)
  readonly chat
  readonly reactions
  readonly peerAudio

  private readonly options: RoomOptions
  private readonly environment: GatewayEnvironment
  private readonly parts
  private signaling: SignalingClient | null = null
  private link: { mesh: MeshConnection; stopMeter(): void } | null = null
  private media: OwnMedia | null = null
  /** The members as they were before the frame that is being handled; undefined between frames. */
  private beforeFrame?: Participants

  constructor(options: RoomOptions) {
    this.options = options
    this.environment = options.environment ?? SYSTEM_ENVIRONMENT
    const { clock } = this.environment
    const participants = () => this.state.get().participants
    const chat = createChat(this.mesh, clock, (...toast) => options.toast(...toast))
    const reactions = createReactions(this.mesh, clock, () => options.cue('hand'))
    const peerAudio = createPeerAudio(this.mesh, participants)
    const roster = createRoster({
      clock,
      participants,
      publish: (next) => this.publishParticipants(next),
      announce(name, what) {
        const text = `${isolate(name)} ${what}`
        chat.addSystemLine(text)
        options.toast(text, 'info')
      },
      onGone: (id, successorId) => {
        chat.removeTyping(id)
        reactions.removeRaisedHand(id, successorId)
      },
    })
    this.parts = { chat, reactions, peerAudio, roster }
    this.chat = chat.api
    this.reactions = reactions.api
    this.peerAudio = peerAudio.api
  }

  mesh = () => this.link?.mesh ?? null

  connect = (serverUrl: string) => {
    this.disconnect()
    this.signaling = new SignalingClient(serverUrl, this.environment)
    this.signaling.connect()
  }

  join = ({ room, name, clientId, localStream }: RoomEntry) => {
    const { options, signaling, environment } = this
    const { clock } = environment
    if (!signaling) return
    const mesh = new MeshConnection(signaling, () => options.getIceServers(), this.callbacks(), { clock })
    mesh.setLocalStream(localStream)
    const handle = signaling.onMessage
    signaling.onMessage = (frame) => this.asOneChange(() => handle(frame))
    signaling.onClose = () => this.setStatus('disconnected')
    signaling.onOpen = () => {
      const sessionId = options.getSessionId() ?? undefined
      const who = { name, token: JOIN_TOKEN, clientId, protocol: MESH_PROTOCOL, sessionId }
      if (signaling.send({ type: 'join', room, ...who })) this.setStatus('connected')
    }
    this.link = { mesh, stopMeter: startQualityMeter(mesh, clock, this.quality.set) }
    this.change({ connStatus: 'connecting', meshGen: this.state.get().meshGen + 1 })
    if (this.signaling !== signaling) return
    signaling.onOpen() // it may have opened already; if not, nothing is sent yet
    if (this.media) this.setMediaState(this.media)
  }

  setMediaState = (media: OwnMedia) => {
    const { micOn, cameraOn, sharing } = media
    this.media = media
    this.mesh()?.sendState(cameraOn || sharing !== null, micOn, sharing, cameraOn)
  }

  announceRestart = async () => {
    if (this.signaling?.send({ type: 'restarting' })) await this.signaling.flush()
  }

  reset = () => {
    const { chat, reactions, peerAudio } = this.parts
    this.disconnect()
    this.change(OUTSIDE)
    chat.reset()
    peerAudio.clearPeerAudio()
    reactions.reset()
  }

  private disconnect() {
    const { link, signaling } = this
    this.link = null
    this.signaling = null
    this.beforeFrame = undefined
    link?.stopMeter()
    link?.mesh.close()
    signaling?.close()
    this.parts.roster.cancelHolds()
    this.quality.set(NO_QUALITY)
  }

  private change(changes: Partial<RoomState>) {
    this.state.update((state) => patched(state, changes))
  }

  private setStatus(connStatus: 'connected' | 'disconnected') {
    const before = this.state.get().connStatus
    this.change({ connStatus })
    if (before === connStatus || (before === 'connecting' && connStatus === 'connected')) return
    const { text, kind, cue } = connStatus === 'connected' ? RECONNECTED : CONNECTION_LOST
    this.options.toast(text, kind, { key: text }) // a link that flaps says it once
    this.options.cue(cue)
  }

  /** A roster of five plays one cue, not five. */
  private asOneChange(work: () => void) {
    if (this.beforeFrame) return work()
    this.beforeFrame = this.state.get().participants
    try {
      work()
    } finally {
      this.playRosterCues()
    }
  }

  private playRosterCues() {
    const { beforeFrame } = this
    this.beforeFrame = undefined
    if (beforeFrame) for (const cue of rosterCues(beforeFrame, this.state.get().participants)) this.options.cue(cue)
  }

  private publishParticipants(participants: Participants) {
    // The volume first, so that someone who was muted is never heard for a moment.
    this.parts.peerAudio.loadFor(participants)
    this.asOneChange(() => this.change({ participants }))
  }

  private refuse(reason: string) {
    const { signaling, options } = this
    options.toast(refusalText(reason), 'error')
    signaling?.close()
    queueMicrotask(() => this.signaling === signaling && options.onRejected())
  }

  private callbacks(): MeshCallbacks {
    const { options } = this
    const { chat, reactions, roster } = this.parts
    return {
      ...roster.callbacks,
      onSelfId: (selfId) => {
        const formerId = this.state.get().selfId
        if (formerId) reactions.removeRaisedHand(formerId, selfId)
        this.change({ selfId })
      },
      onRoster(ids) {
        roster.prune(ids)
        // What was taken back while we were away was missed. Whoever still has a hand up says so again.
        for (const id of ids) {
          chat.removeTyping(id)
          reactions.removeRaisedHand(id, id)
        }
        reactions.repeatOwnHand()
      },
      onPeerJoined(member, isNew) {
        roster.callbacks.onPeerJoined(member, isNew)
        if (isNew) reactions.repeatOwnHand()
      },
      onChat: (frame) => {
        const self = frame.from === this.state.get().selfId
        chat.onChat(frame, self)
        if (!self && !chat.api.get().chatVisible) options.cue('chat')
      },
      onPeerTyping: chat.onTyping,
      onReaction: (_, name, emoji) => reactions.onReaction(name, emoji),
      onHand: (id, _, up) => reactions.onHand(id, up),
      onRejected: (reason) => this.refuse(reason),
      onControlRequest: (id, name) => options.control.onControlRequest?.(id, name),
      onControlGrant: (id, name) => options.control.onControlGrant?.(id, name),
      onControlDeny: (id, name, reason) => options.control.onControlDeny?.(id, name, reason),
      onControlRevoke: (id, name) => options.control.onControlRevoke?.(id, name),
      onControlInput: (id, frame) => options.control.onControlInput?.(id, frame),
    }
  }
}
