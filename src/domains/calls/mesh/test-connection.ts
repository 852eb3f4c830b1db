/*
 * Stands in for the browser's `RTCPeerConnection` in tests. `playConnections` replaces the global
 * class, so it must run inside a test and before the code that builds connections. The test then
 * steers each recorded connection with `become` and reads its mocks.
 */
import { onTestFinished, vi } from 'vitest'

/** A connection that negotiates nothing, and whose states the test sets. */
class PlayedConnection {
  signalingState = 'stable'
  connectionState = 'new'
  localDescription: RTCSessionDescriptionInit | null = null
  remoteDescription: RTCSessionDescriptionInit | null = null
  transceivers: object[] = []
  onconnectionstatechange = () => {}
  onsignalingstatechange = () => {}
  restartIce = vi.fn()
  setConfiguration = vi.fn()
  addIceCandidate = vi.fn()
  createOffer = vi.fn(async () => ({ type: 'offer', sdp: 'v=0' }))
  createAnswer = async () => ({ type: 'answer', sdp: 'v=0' })
  createDataChannel = () => ({ close() {} })
  getTransceivers = () => this.transceivers
  getStats = async () => new Map()

  addTransceiver() {
    const sender = {
      track: null as object | null,
      // Writes to the same sender object that the transceiver holds, so a swapped track is visible
      // through both.
      replaceTrack: async (track: object) => Object.assign(sender, { track }),
    }
    // The direction stays "recvonly" whatever is negotiated, which looks like a wedge once a live
    // track is attached.
    const transceiver = { sender, receiver: { track: {} }, currentDirection: 'recvonly' }
    this.transceivers.push(transceiver)
    return transceiver
  }

  /**
   * Leaves the signaling state alone, so after an offer it is still "stable" and another can
   * follow at once.
   */
  async setLocalDescription(description: RTCSessionDescriptionInit) {
    this.localDescription = description
  }

  async setRemoteDescription(description: RTCSessionDescriptionInit) {
    this.remoteDescription = description
    this.signalingState = 'have-remote-offer'
  }

  become(state: RTCPeerConnectionState) {
    this.connectionState = state
    this.onconnectionstatechange()
  }

  close() {
    // Enough for `enqueue` to skip operations that are still waiting.
    this.signalingState = 'closed'
  }
}

/** Returns the list of the connections that get built. */
export function playConnections(): PlayedConnection[] {
  const built: PlayedConnection[] = []
  class Recorded extends PlayedConnection {
    constructor() {
      super()
      // Recorded in the order of construction, so the first entry is the first member's
      // connection.
      built.push(this)
    }
  }
  vi.stubGlobal('RTCPeerConnection', Recorded)
  onTestFinished(() => void vi.unstubAllGlobals())
  return built
}
