import { parseFrame, type ServerFrame } from '../../../shared/frames/index.ts'
import { RttEstimator } from '../../../shared/rtt-estimator.ts'
import { startAge } from '../state/sleep.ts'
import { Deadline } from './deadline.ts'
import { RetrySchedule } from './retry-schedule.ts'
import type { GatewayEnvironment, GatewaySocket } from './socket.ts'

const CONNECT_DEADLINE_MS = 25_000
const CONNECT_DEADLINE_MAX_MS = 60_000
const AUTH_DEADLINE_MS = 45_000
const AUTH_DEADLINE_MAX_MS = 90_000
const HANDSHAKE_STEP_MS = 15_000 // added for each deadline missed in a row: the link may only be slow
const HEALTHY_LIFE_MS = 60_000 // a socket that authenticates and dies sooner leaves the back-off growing
const PING_INTERVAL_MS = 15_000
const MAX_MISSED_PINGS = 4
const PONGS_FOR_DELIVERY = 2 // the first may overtake the server's work on the frame before it

const PING_TEXT = JSON.stringify({ type: 'ping' })
const HELLO_ANSWERS: ReadonlySet<string> = new Set(['auth-ok', 'bot-auth-ok', 'auth-failed', 'rejected'])

/** Whether the next attempt waits out the back-off, or someone asked for it. */
type Urgency = 'backoff' | 'prompt'

/** One socket, from the connect attempt to its end. */
interface Life {
  socket: GatewaySocket
  opened: boolean
  stage: 'before-hello' | 'hello-sent' | 'authenticated'
  authedAt: number | null
  missedPings: number
  pings: number
  pongs: number
  /** How many show that everything that someone watches has been read. */
  pongsWanted: number
  stopPing?(): void
}

interface LinkEvents {
  onOpen(): void
  onFrame(frame: ServerFrame): void
  onPong(): void
  /** The first frame after a probe has arrived, so the link works. */
  onProbeAnswered(): void
  onClose(): void
}

/** A chain of sockets to one address, one at a time: notices when the current one is dead or stuck, and replaces it. */
export class GatewayLink {
  private readonly rtt = new RttEstimator()
  /** When the last frame arrived on any socket, in monotonic time; 0 before the first. */
  lastInbound = 0

  private readonly url: string
  private readonly environment: GatewayEnvironment
  private readonly events: LinkEvents
  private readonly retries: RetrySchedule
  private readonly handshake: Deadline
  private readonly probe: Deadline
  private readonly liveWaiters = new Set<(live: boolean) => void>()
  private life: Life | null = null
  private shouldReconnect = true
  private handshakeStrikes = 0
  private handshakeUrgency: Urgency = 'backoff'
  /** Silence means nothing on a server that has never answered a ping. */
  private pongSeen = false

  constructor(url: string, environment: GatewayEnvironment, events: LinkEvents) {
    const { clock } = environment
    const graceMs = () => this.rtt.probeDeadlineMs()
    this.url = url
    this.environment = environment
    this.events = events
    this.retries = new RetrySchedule(clock, () => this.open())
    this.handshake = new Deadline({ clock, graceMs, onExpired: () => this.handshakeExpired() })
    this.probe = new Deadline({
      clock,
      graceMs,
      onGrace: () => this.sendPing(),
      onExpired: () => this.replaceSocket('prompt', 'liveness probe unanswered'),
    })
  }

  /** How far the open socket has come; null when none is open. */
  get stage(): Life['stage'] | null {
    return this.life?.socket.state() === 'open' ? this.life.stage : null
  }

  get isLive(): boolean {
    return this.stage === 'authenticated' && !this.probe.pending
  }

  connect(): void {
    this.shouldReconnect = true
    this.retries.now()
  }

  close(): void {
    this.shouldReconnect = false
    this.retries.cancel()
    this.answerLiveWaiters(false)
    const socket = this.life?.socket
    this.endSocket()
    socket?.close()
  }

  write(text: string): void {
    this.life?.socket.send(text)
  }

  /** Returns a test of whether the socket of this moment is still the current one. */
  watchSocket(): () => boolean {
    const { life } = this
    return () => life !== null && life === this.life
  }

  /**
   * A socket keeps its frames in order, so the answers to later pings show that the server has read what came before.
   * On a server that has never answered one nothing ever would, and everything counts as read.
   */
  watchDelivery(): () => boolean {
    const { life } = this
    if (!life) return () => false
    const pongsNeeded = life.pings + PONGS_FOR_DELIVERY
    life.pongsWanted = pongsNeeded
    queueMicrotask(() => this.pingForDelivery(life)) // behind the frame, which may not be written yet
    return () => !this.pongSeen || life.pongs >= pongsNeeded
  }

  markHelloSent({ expectsAnswer }: { expectsAnswer: boolean }): void {
    if (this.life?.stage === 'before-hello') this.life.stage = 'hello-sent'
    if (!expectsAnswer) this.handshake.clear()
  }

  markAuthenticated(): void {
    if (!this.life) return
    this.life.stage = 'authenticated'
    this.life.authedAt ??= this.environment.clock.monotonic()
    this.handshakeStrikes = 0
    this.handshake.clear()
    if (this.isLive) this.answerLiveWaiters(true)
  }

  markSignedOut(): void {
    if (this.life) this.life.stage = 'before-hello'
    this.handshake.clear()
  }

  verifyLiveness(): void {
    if (!this.shouldReconnect) return
    const { life, probe, handshake } = this
    if (probe.pending) {
      if (probe.overdue) probe.fallDue()
    } else if (!life || life.socket.state() === 'closed') {
      this.replaceSocket('prompt', 'socket closed')
    } else if (handshake.overdue) {
      this.handshakeUrgency = 'prompt'
      handshake.fallDue()
    } else if (!handshake.pending && life.stage !== 'before-hello' && this.pongSeen) {
      this.startProbe()
    }
  }

  nudge(): void {
    this.retries.nudge()
  }

  awaitLive(timeoutMs: number): Promise<boolean> {
    if (this.isLive || !this.shouldReconnect) return Promise.resolve(this.isLive)
    if (this.stage === null) this.verifyLiveness()
    const age = startAge(this.environment.clock) // what was asked for before a sleep isn't wanted after it
    return new Promise((resolve) => {
      const cancelTimeout = this.environment.clock.after(timeoutMs, () => answer(false))
      const answer = (live: boolean) => {
        cancelTimeout()
        this.liveWaiters.delete(answer)
        resolve(live && age() <= timeoutMs)
      }
      this.liveWaiters.add(answer)
    })
  }

  private answerLiveWaiters(live: boolean): void {
    for (const answer of this.liveWaiters) answer(live)
  }

  private open(): void {
    this.rtt.newSocket()
    try {
      // The events of a replaced socket are ignored, or it would report a second drop and start a second reconnect.
      const socket = this.environment.openSocket(this.url, {
        onOpen: () => (life === this.life ? this.opened(life) : socket.close()),
        onText: (text) => life === this.life && this.received(life, text),
        onClose: () => life === this.life && this.closed(),
      })
      const life: Life = {
        socket,
        opened: false,
        stage: 'before-hello',
        authedAt: null,
        missedPings: 0,
        pings: 0,
        pongs: 0,
        pongsWanted: 0,
      }
      this.life = life
      this.armHandshake(CONNECT_DEADLINE_MS, CONNECT_DEADLINE_MAX_MS)
    } catch {
      console.warn('[gateway] the server address was refused')
      this.retries.afterBackoff()
    }
  }

  private opened(life: Life): void {
    life.opened = true
    this.armHandshake(AUTH_DEADLINE_MS, AUTH_DEADLINE_MAX_MS)
    life.stopPing = this.environment.clock.every(PING_INTERVAL_MS, () => this.pingTick(life))
    this.events.onOpen()
    this.sendPing()
  }

  private received(life: Life, text: string): void {
    const wasProbing = this.probe.pending
    life.missedPings = 0
    this.lastInbound = this.environment.clock.monotonic()
    this.probe.clear()
    if (this.isLive) this.answerLiveWaiters(true)
    if (wasProbing) this.events.onProbeAnswered()

    const frame = parseFrame(text)
    if (!frame) return
    if (frame.type === 'pong') {
      this.pongSeen = true
      // A pong that nobody asked for must not count for a later ping.
      life.pongs = Math.min(life.pongs + 1, life.pings)
      this.rtt.pong(this.lastInbound)
      this.events.onPong()
      this.pingForDelivery(life)
      return
    }
    if (HELLO_ANSWERS.has(frame.type)) this.handshake.clear()
    this.events.onFrame(frame)
  }

  private closed(): void {
    this.endSocket()
    this.events.onClose()
    if (this.shouldReconnect) this.retries.afterBackoff()
  }

  private replaceSocket(urgency: Urgency, why: string): void {
    const socket = this.life?.socket
    const healthy = this.endSocket()
    if (socket) {
      console.warn(`[gateway] ${why} — reconnecting`)
      socket.close()
      this.events.onClose()
    }
    if (!this.shouldReconnect) return
    if (urgency === 'prompt') this.retries.promptly(healthy)
    else this.retries.afterBackoff()
  }

  /** Returns whether the socket worked for long enough to reset the back-off. */
  private endSocket(): boolean {
    const authedAt = this.life?.authedAt ?? null
    const healthy = authedAt !== null && this.lastInbound - authedAt >= HEALTHY_LIFE_MS
    if (healthy) this.retries.resetBackoff()
    this.life?.stopPing?.()
    this.life = null
    this.handshake.clear()
    this.probe.clear()
    return healthy
  }

  private armHandshake(baseMs: number, maxMs: number): void {
    this.handshakeUrgency = 'backoff'
    this.handshake.start(Math.min(maxMs, baseMs + HANDSHAKE_STEP_MS * this.handshakeStrikes))
  }

  private handshakeExpired(): void {
    this.handshakeStrikes += 1
    this.replaceSocket(this.handshakeUrgency, this.life?.opened ? 'no answer to hello' : 'connect timed out')
  }

  private pingTick(life: Life): void {
    if (this.pongSeen && life.missedPings >= MAX_MISSED_PINGS) {
      this.replaceSocket('backoff', 'no server traffic')
      return
    }
    this.sendPing()
    life.missedPings += 1
  }

  private startProbe(): void {
    const deadlineMs = this.rtt.probeDeadlineMs()
    console.info(`[gateway] liveness probe — ${deadlineMs} ms deadline (srtt ${this.rtt.srttMs} ms)`)
    this.probe.start(deadlineMs)
    this.sendPing()
  }

  /** The next tick would be late: until then nobody knows whether to write the frame again on another socket. */
  private pingForDelivery(life: Life): void {
    if (life === this.life && life.pongs === life.pings && life.pings < life.pongsWanted) this.sendPing()
  }

  private sendPing(): void {
    if (!this.life || this.stage === null) return
    this.life.pings += 1
    this.write(PING_TEXT)
    this.rtt.pingSent(this.environment.clock.monotonic())
  }
}
