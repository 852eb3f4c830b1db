import { pause } from '../../../shared/clock.ts'
import { errorText } from '../../../shared/errors.ts'
import {
  parseRoomFrame,
  REPLACED_CODE,
  type RoomClientFrame,
  type RoomServerFrame,
} from '../../../shared/frames/room.ts'
import { RttEstimator } from '../../../shared/rtt-estimator.ts'
import { Deadline } from './deadline.ts'
import { type GatewayEnvironment, type GatewaySocket, SYSTEM_ENVIRONMENT } from './socket.ts'

const PING_INTERVAL_MS = 6000
const LIVENESS_TIMEOUT_MS = 15_000
const CONNECT_DEADLINE_MS = 25_000
const RECONNECT_FLOOR_MS = 3000 // against a storm of forced reconnects
const RETRY_DELAY_MS = 1500
const FLUSH_POLL_MS = 20

/** The socket of one room, for a call or a file. It reconnects for as long as its owner keeps it, and queues nothing. */
export class SignalingClient {
  /** Runs after every reconnect too: the relay knows nothing of a new socket until it joins. */
  onOpen = () => {}
  onMessage = (_frame: RoomServerFrame) => {}
  /** Not called for `close`. */
  onClose = () => {}

  private readonly url: string
  private readonly environment: GatewayEnvironment
  private readonly rtt = new RttEstimator()
  private readonly connectDeadline: Deadline
  private socket: GatewaySocket | null = null
  private shouldReconnect = false
  /** Both in monotonic time. */
  private lastConnectAt = 0
  private lastAliveAt = 0
  /** Silence means nothing from a relay that has never answered a ping. */
  private pongSeen = false
  private cancelRetry = () => {}
  private stopPing = () => {}

  constructor(url: string, environment = SYSTEM_ENVIRONMENT) {
    this.url = url
    this.environment = environment
    this.connectDeadline = new Deadline({
      clock: environment.clock,
      graceMs: () => this.rtt.probeDeadlineMs(),
      onExpired: () => {
        console.warn('[signaling] connect timed out — retrying')
        this.retryLater()
      },
    })
  }

  connect(): void {
    this.shouldReconnect = true
    this.abandon()
    this.open()
  }

  /** Returns false, and drops the frame, while the socket isn't open. */
  send(frame: RoomClientFrame): boolean {
    if (this.socket?.state() !== 'open') return false
    this.socket.send(JSON.stringify(frame))
    return true
  }

  /** Waits until what was sent has left, for a process that is about to end. */
  async flush(boundMs = 1000): Promise<void> {
    const { socket } = this
    const { clock } = this.environment
    const until = clock.monotonic() + boundMs
    while (socket?.state() === 'open' && socket.unsentBytes?.() && clock.monotonic() < until) {
      await pause(clock, FLUSH_POLL_MS)
    }
  }

  reconnectNow(): void {
    if (!this.shouldReconnect) return
    if (this.socket?.state() === 'connecting') {
      if (this.connectDeadline.overdue) this.connectDeadline.fallDue()
      return
    }
    if (this.environment.clock.monotonic() - this.lastConnectAt < RECONNECT_FLOOR_MS) return
    console.info('[signaling] forcing immediate reconnect')
    const hadSocket = this.socket !== null
    this.abandon()
    if (hadSocket) this.onClose()
    if (this.shouldReconnect) this.open()
  }

  close(): void {
    this.shouldReconnect = false
    this.abandon()
  }

  private open() {
    const { clock, openSocket } = this.environment
    console.info(`[signaling] connecting to ${this.url}`)
    this.lastConnectAt = clock.monotonic()
    this.rtt.newSocket()
    try {
      const socket: GatewaySocket = openSocket(this.url, {
        onOpen: () => (this.socket === socket ? this.opened() : socket.close()),
        onText: (text) => this.socket === socket && this.receive(text),
        onClose: () => {
          if (this.socket !== socket) return
          console.info('[signaling] close')
          this.retryLater()
        },
      })
      this.socket = socket
      this.connectDeadline.start(CONNECT_DEADLINE_MS)
    } catch (error) {
      console.error('[signaling] error', errorText(error))
      this.retryLater()
    }
  }

  private opened() {
    const { clock } = this.environment
    console.info('[signaling] open')
    this.connectDeadline.clear()
    this.lastAliveAt = clock.monotonic()
    this.stopPing = clock.every(PING_INTERVAL_MS, () => this.checkLiveness())
    this.onOpen()
  }

  private checkLiveness() {
    const now = this.environment.clock.monotonic()
    if (this.pongSeen && now - this.lastAliveAt > LIVENESS_TIMEOUT_MS) {
      console.warn('[signaling] no server traffic within timeout — reconnecting')
      this.reconnectNow()
    } else if (this.send({ type: 'ping' })) {
      this.rtt.pingSent(now)
    }
  }

  private receive(text: string) {
    const frame = parseRoomFrame(text)
    if (!frame) return
    this.lastAliveAt = this.environment.clock.monotonic()
    if (frame.type === 'pong') {
      this.pongSeen = true
      return this.rtt.pong(this.lastAliveAt)
    }
    if (frame.type !== 'ice') console.info(`[signaling] recv ${frame.type}`)
    try {
      this.onMessage(frame)
    } catch (error) {
      console.error(`[signaling] handling ${frame.type} failed`, errorText(error))
    }
  }

  private retryLater() {
    this.abandon()
    this.cancelRetry = this.environment.clock.after(RETRY_DELAY_MS, () => this.open())
    this.onClose()
  }

  /** Ends the socket and every timer. The socket's late events are ignored. */
  private abandon() {
    const { socket } = this
    this.socket = null
    this.stopPing()
    this.cancelRetry()
    this.connectDeadline.clear()
    socket?.close(this.shouldReconnect ? REPLACED_CODE : undefined)
  }
}
