/*
 * Joins a room over the signaling socket, picks the other end from its members, and exchanges
 * offer, answer and ICE candidates with it until one data channel opens. The sender offers as soon
 * as it has met a peer, and the receiver waits and answers the first offer from a member it
 * accepts. From then on text, bytes and failures go to the owner through `LinkEvents`, and the
 * room matters only for late candidates. Errors in a signaling step all end in `onFailure`, and
 * nothing here tries a second connection.
 */
import type { IceCandidate, RoomMember, RoomServerFrame, SessionDescription } from '../../../../shared/frames/room.ts'
import { JOIN_TOKEN } from '../../../../shared/server.ts'
import { SignalingClient } from '../../../ground/gateway/signaling.ts'
import type { GatewayEnvironment } from '../../../ground/gateway/socket.ts'
import { attempt, ChannelFailure, connectionFailure, failureOf } from './failure.ts'
import type { FileRoom } from './types.ts'

const CHANNEL_LABEL = 'file'

interface LinkEvents {
  onOpen(channel: RTCDataChannel): void
  onMessage(data: unknown): void
  onFailure(failure: ChannelFailure): void
}

/**
 * One base-36 digit for each random byte: 71 gives 35, which is "z".
 */
const randomDigits = (count: number) =>
  Array.from(crypto.getRandomValues(new Uint8Array(count)), (n) => (n % 36).toString(36))

/** Finds the other end in a room, and opens one data channel to it. The sender makes the offer. */
export class PeerLink {
  readonly #room: FileRoom
  readonly #offers: boolean
  readonly #events: LinkEvents
  readonly #signaling: SignalingClient
  readonly #clientId: string
  /** Those who may be the other end, by the ids of their sockets. */
  readonly #members = new Map<string, RoomMember>()
  /**
   * Candidates can arrive before the remote description, which the browser needs first. They wait
   * here together with their sender.
   */
  readonly #pendingIce: { from: string; candidate: IceCandidate }[] = []
  #peer: RoomMember | undefined
  #pc: RTCPeerConnection | undefined
  #channel: RTCDataChannel | undefined
  #isAnswered = false
  /**
   * Set once and never taken back. After that, losing the room or the peer's socket is no failure.
   */
  #hasOpened = false

  constructor(room: FileRoom, offers: boolean, events: LinkEvents, environment: GatewayEnvironment) {
    this.#room = room
    this.#offers = offers
    this.#events = events
    this.#signaling = new SignalingClient(room.serverUrl, environment)
    // Names this channel and not its socket, so a member entry can be recognised as the same
    // channel on another socket.
    this.#clientId = `f-${environment.clock.now().toString(36)}-${randomDigits(8).join('')}`
  }

  start(): void {
    const { room, name, getSessionId } = this.#room
    const join = { room, name, token: JOIN_TOKEN || undefined, clientId: this.#clientId }
    // Both handlers are set before `connect()`. The join is sent whenever the socket opens, and
    // asks for the session id at that moment.
    this.#signaling.onOpen = () =>
      this.#signaling.send({ type: 'join', ...join, sessionId: getSessionId() ?? undefined })
    this.#signaling.onMessage = (frame) => {
      this.#onSignal(frame).catch((error) => this.#events.onFailure(failureOf('signaling step', error)))
    }
    this.#signaling.connect()
  }

  /** Does nothing while the data channel isn't open. */
  sendText(text: string): void {
    if (this.#channel?.readyState === 'open') this.#channel.send(text)
  }

  leaveRoom(): void {
    this.#signaling.close()
  }

  close(): void {
    this.leaveRoom()
    this.#channel?.close()
    this.#pc?.close()
  }

  /** For the log: "host/udp -> relay". */
  async describePath(): Promise<string> {
    // Without a connection the map is empty, and the missing parts show as "?/? -> ?".
    const stats = new Map<string, Partial<Record<string, string>>>(await this.#pc?.getStats())
    const transport = [...stats.values()].find(({ type }) => type === 'transport')
    const pair = stats.get(transport?.selectedCandidatePairId ?? '')
    const [local, remote] = [pair?.localCandidateId, pair?.remoteCandidateId].map((id) => stats.get(id ?? ''))
    return `${local?.candidateType ?? '?'}/${local?.protocol ?? '?'} -> ${remote?.candidateType ?? '?'}`
  }

  async #onSignal(frame: RoomServerFrame): Promise<void> {
    // An open data channel needs the room no longer, and reports its own end.
    if (this.#hasOpened && frame.type !== 'ice') return
    switch (frame.type) {
      case 'peers':
        return this.#meet(frame.peers.filter(({ id }) => id !== frame.self))
      case 'peer-joined':
        return this.#meet([frame.peer])
      case 'peer-left':
        // Before the channel is open, nothing can be finished without this peer. The throw reaches
        // `onFailure` through the `catch` in `start()`. Any other member is just forgotten.
        if (frame.id === this.#peer?.id) throw connectionFailure('peer left')
        return void this.#members.delete(frame.id)
      case 'rejected':
        throw new ChannelFailure('rejected', frame.reason)
      case 'offer':
        return attempt('answer', this.#answer(frame.from, frame.sdp))
      case 'answer':
        return this.#takeAnswer(frame.from, frame.sdp)
      case 'ice':
        // Candidates from those who were not accepted as members are dropped, and don't pile up in
        // the list.
        if (this.#members.has(frame.from)) this.#pendingIce.push(frame)
        return this.#addCandidates()
    }
  }

  /** The roster may list an older socket of this very channel. */
  async #meet(members: readonly RoomMember[]) {
    const { peerUserId } = this.#room
    for (const member of members) {
      // Skips this channel's own entry and, when the peer's user is known, everybody else.
      if (member.clientId === this.#clientId || (peerUserId && member.userId !== peerUserId)) continue
      this.#members.set(member.id, member)
      // The same client on a new socket has a new id. Without this change, offers and candidates
      // would still go to the old one.
      const isPeerAgain = member.clientId !== undefined && member.clientId === this.#peer?.clientId
      if (!this.#peer || isPeerAgain) this.#peer = member
    }
    // `#offer` sets `#pc` before its first `await`, so a second member who joins in the meantime
    // can't cause a second offer.
    if (this.#offers && this.#peer && !this.#pc) await attempt('offer', this.#offer())
  }

  async #offer() {
    const pc = this.#connect()
    // Created before the description, because an offer made without a channel would have no
    // section for data.
    this.#adopt(pc.createDataChannel(CHANNEL_LABEL, { ordered: true }))
    await this.#describe(pc, 'offer')
  }

  async #answer(from: string, sdp: SessionDescription) {
    // The sending side takes no offers, the receiving side takes one, and an offer from somebody
    // who isn't in `#members` gets no reply.
    if (this.#offers || this.#pc || !this.#members.has(from)) return
    // The one who offers becomes the peer, even if `#meet` had chosen another accepted member.
    this.#peer = this.#members.get(from)
    const pc = this.#connect()
    // Set before the remote description is applied, so that the channel can't be announced without
    // a listener.
    pc.ondatachannel = ({ channel }) => {
      if (channel.label === CHANNEL_LABEL && !this.#channel) this.#adopt(channel)
    }
    await this.#setRemote(pc, sdp)
    await this.#describe(pc, 'answer')
  }

  async #takeAnswer(from: string, sdp: SessionDescription) {
    if (!this.#offers || !this.#pc || this.#isAnswered || from !== this.#peer?.id) return
    // Set before the `await`, so that a second answer that arrives during it is ignored.
    this.#isAnswered = true
    await this.#setRemote(this.#pc, sdp)
  }

  async #describe(pc: RTCPeerConnection, type: SessionDescription['type']) {
    // Without an argument the browser makes the offer or the answer itself, whichever the state of
    // the connection calls for.
    await pc.setLocalDescription()
    const sdp = { type, sdp: pc.localDescription?.sdp ?? '' }
    if (this.#peer) this.#signaling.send({ type, to: this.#peer.id, sdp })
  }

  async #setRemote(pc: RTCPeerConnection, sdp: SessionDescription) {
    await pc.setRemoteDescription(sdp)
    this.#addCandidates()
  }

  #addCandidates() {
    // Called after each candidate and after the remote description, so whichever comes last
    // releases the waiting ones.
    if (!this.#pc?.remoteDescription) return
    // `splice(0)` empties the list while reading it, so no candidate is added twice. Those from
    // anyone but the peer are discarded here.
    for (const { from, candidate } of this.#pendingIce.splice(0)) {
      // One candidate that can't be used leaves the others.
      if (from === this.#peer?.id) this.#pc.addIceCandidate(candidate).catch(() => {})
    }
  }

  #connect(): RTCPeerConnection {
    const pc = new RTCPeerConnection({ iceServers: this.#room.iceServers })
    this.#pc = pc
    pc.onicecandidate = ({ candidate }) => {
      // A null candidate only marks the end of the gathering and isn't sent.
      if (candidate && this.#peer)
        this.#signaling.send({ type: 'ice', to: this.#peer.id, candidate: candidate.toJSON() })
    }
    pc.onconnectionstatechange = () => {
      // `disconnected` is left out, since a connection can recover from it. `failed` is reported.
      if (pc.connectionState === 'failed') this.#events.onFailure(connectionFailure('ice/connection failed'))
    }
    return pc
  }

  #adopt(channel: RTCDataChannel) {
    this.#channel = channel
    // With the default of some browsers the bytes would come as a `Blob`, which can only be read
    // asynchronously.
    channel.binaryType = 'arraybuffer'
    channel.onopen = () => {
      this.#hasOpened = true
      this.#events.onOpen(channel)
    }
    channel.onmessage = ({ data }) => this.#events.onMessage(data)
    // Also fires when the peer closes after a finished transfer. The owner drops a failure that
    // comes after its end.
    channel.onclose = () => this.#events.onFailure(connectionFailure('channel closed'))
    channel.onerror = () => this.#events.onFailure(connectionFailure('channel error'))
  }
}
