// Brings back a connection that is stuck, disconnected, failed, or negotiated in one direction only.
import { errorText } from '../../../../shared/errors.ts'
import { sendLocalDescription, sendOffer, setLocalMunged } from './negotiation.ts'
import { allowSend } from './outbound.ts'
import { enqueue, logFailure, logPeer, type MeshPeerState, type MeshState, transceiverOf, warnPeer } from './peer.ts'

/**
 * Counted from `start()` and again from each firing.
 */
const CONNECT_WATCHDOG_MS = 5000
const CONNECT_MAX_ATTEMPTS = 3
const DISCONNECT_GRACE_MS = 6000
const RECONCILE_MAX_OFFERS = 3 // a member that never lets us send must not cause offers without end
const RECONCILE_DECAY_MS = 15_000

/**
 * Null or undefined means that nothing has been negotiated for the line yet, which is no wedge. A
 * live microphone on a "recvonly" line needs the kick; on "sendrecv" it doesn't.
 */
const transceiverNeedsSendKick = (negotiated: RTCRtpTransceiverDirection | null | undefined, hasLiveTrack: boolean) =>
  hasLiveTrack && (negotiated === 'recvonly' || negotiated === 'inactive')

/**
 * Serves one connection, with its own counters. Steps that make offers go through `enqueue`, so
 * they can't interleave with the member's other negotiation; an ICE restart after a failure or a
 * disconnect is called directly from the event or timer.
 */
export class Recovery {
  private readonly mesh: MeshState
  private readonly peer: MeshPeerState
  private connectAttempts = 0
  private sendReconcileAttempts = 0
  private lastReconcileOfferAt = 0
  /**
   * Both start as no-ops, so cancelling before anything is armed does nothing.
   */
  private cancelWatchdog = () => {}
  private cancelGrace = () => {}

  constructor(mesh: MeshState, peer: MeshPeerState) {
    this.mesh = mesh
    this.peer = peer
  }

  /** Returns the function that stops the timers. */
  start(): () => void {
    const { peer } = this
    peer.pc.onconnectionstatechange = () => this.followConnectionState()
    peer.pc.onsignalingstatechange = () => {
      if (peer.pc.signalingState === 'stable') void enqueue(peer, () => this.reconcileSendDirections())
    }
    // One side is enough, and the polite one may not offer first.
    if (!peer.polite) this.armConnectWatchdog()
    return () => {
      this.cancelWatchdog()
      this.cancelGrace()
    }
  }

  private followConnectionState() {
    const { mesh, peer } = this
    const state = peer.pc.connectionState
    logPeer(peer, `connectionState=${state}`)
    // Any new state ends the wait. Without this, "disconnected" followed by "failed" would restart
    // ICE now and once more when the grace period ends.
    this.cancelGrace()
    if (state === 'connected') {
      this.cancelWatchdog()
      this.connectAttempts = 0
      this.sendReconcileAttempts = 0
    }
    if (state === 'failed') this.restartIceFresh()
    if (state === 'disconnected') this.cancelGrace = mesh.clock.after(DISCONNECT_GRACE_MS, () => this.restartIceFresh())
    mesh.callbacks.onPeerConnectionState(peer.id, state)
  }

  private restartIceFresh() {
    const { pc } = this.peer
    try {
      // Comes before `restartIce`, so that gathering uses the new servers. If it throws, the
      // restart goes ahead with the old ones.
      pc.setConfiguration({ iceServers: this.mesh.currentIceServers() })
    } catch (error) {
      console.warn(`[mesh] setConfiguration before restartIce failed (ignored): ${errorText(error)}`)
    }
    // Sends nothing by itself: it makes the next offer carry new ICE credentials.
    pc.restartIce()
  }

  private armConnectWatchdog() {
    this.cancelWatchdog = this.mesh.clock.after(CONNECT_WATCHDOG_MS, () => {
      // Returning here also ends the cycle, since the timer is armed again further down.
      if (this.peer.pc.connectionState !== 'new' || this.connectAttempts >= CONNECT_MAX_ATTEMPTS) return
      void enqueue(this.peer, () => this.recoverStuck())
      this.armConnectWatchdog()
    })
  }

  /** An offer that is still unanswered is sent again, in case it was lost. */
  private async recoverStuck() {
    const { mesh, peer } = this
    // Checked again because the connection may have started while this step was queued.
    if (peer.pc.connectionState !== 'new') return
    warnPeer(peer, `stuck in 'new'; recovery attempt ${++this.connectAttempts}`)
    try {
      if (peer.pc.signalingState === 'stable') {
        this.restartIceFresh()
        // Raised before the await and lowered in `finally`, even after an error: left up, it would
        // make `reconcileSendDirections` return early from then on.
        peer.makingOffer = true
        await setLocalMunged(mesh, peer)
      }
      sendLocalDescription(mesh, peer)
    } catch (error) {
      logFailure('watchdog recovery failed', error)
    } finally {
      peer.makingOffer = false
    }
  }

  /** A change of direction can get lost when two offers cross. */
  private async reconcileSendDirections() {
    const { mesh, peer } = this
    // The state was stable when this was queued, but an earlier operation may have changed it.
    if (peer.pc.signalingState !== 'stable' || peer.makingOffer) return
    const wedged = Object.values(peer.senders)
      .filter((sender) => sender !== null)
      .filter((sender) =>
        transceiverNeedsSendKick(transceiverOf(peer, sender)?.currentDirection, sender.track?.readyState === 'live'),
      )
    for (const sender of wedged) allowSend(peer, sender)

    const now = mesh.clock.monotonic()
    // With offers at 0, 1 and 2 s, a wedge at 10 s gets none. At 17.5 s the last offer is 15.5 s
    // old, so the count starts again.
    if (wedged.length === 0 || now - this.lastReconcileOfferAt > RECONCILE_DECAY_MS) this.sendReconcileAttempts = 0
    if (wedged.length === 0 || this.sendReconcileAttempts >= RECONCILE_MAX_OFFERS) return
    // Set for real offers only; calls turned away above don't prolong the pause.
    this.lastReconcileOfferAt = now
    warnPeer(peer, `send-direction wedge; reconcile offer #${++this.sendReconcileAttempts}`)
    await sendOffer(mesh, peer)
  }
}
