import type { ClientFrame, HelloFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { MAX_FRAME_BYTES } from '../../../shared/limits.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../state/load-timeout.ts'
import { steadyTime } from '../state/sleep.ts'
import { Deadline } from './deadline.ts'
import { fitsFrameCap, tooLongRefusal } from './frame-cap.ts'
import { CLAIM_BOUND_TYPES, EPHEMERAL_TYPES, fateOf, PRE_AUTH_TYPES } from './frame-fates.ts'
import { guarded } from './guarded.ts'
import { GatewayLink } from './liveness.ts'
import { type OutboxHost, PlainOutbox } from './plain-outbox.ts'
import { RepeatedReads } from './repeated-reads.ts'
import { type GatewayEnvironment, SYSTEM_ENVIRONMENT } from './socket.ts'

/**
 * The page's connection to the gateway, for one address and one sign-in: decides for every frame whether it is written,
 * queued or dropped. Its owner writes the hello, reads the answer, and says when the socket has authenticated.
 */
export class GatewayClient {
  onOpen = (): void => {}
  /** A frame from the server, or a refusal of our own in the server's shape. */
  onMessage = (_frame: ServerFrame): void => {}
  onClose = (): void => {}

  readonly outbox: PlainOutbox
  readonly repeatedReads = new RepeatedReads()
  private readonly link: GatewayLink
  /** For all that has to be known before what waits can go. */
  private readonly news: Deadline
  /** Whether the server has read the questions about that. On a link that hangs, silence is no answer. */
  private wasAsked = () => false
  /** Without an account nothing is queued: it would be replayed as whoever signs in next. */
  private noAccount = false

  constructor(url: string, outboxHost: OutboxHost = {}, environment: GatewayEnvironment = SYSTEM_ENVIRONMENT) {
    const { clock } = environment
    this.news = new Deadline({
      clock,
      graceMs: () => SCHEDULE_LOAD_TIMEOUT_MS,
      onExpired: () => this.replay({ isLast: this.wasAsked() }),
    })
    this.outbox = new PlainOutbox({
      ...outboxHost,
      now: () => clock.now(),
      steadyNow: steadyTime(clock),
      watchDelivery: () => this.link.watchDelivery(),
      ask: (frame) => this.send(frame),
    })
    this.link = new GatewayLink(url, environment, {
      onOpen: () => this.onOpen(),
      onFrame: (frame) => this.deliver(frame),
      onPong: () => this.ponged(),
      onProbeAnswered: () => this.flushOutbox(),
      onClose: () => this.closed(),
    })
  }

  /** Open, authenticated, and not waiting for the answer to a probe. */
  get isLive(): boolean {
    return this.link.isLive
  }

  connect(): void {
    this.link.connect()
  }

  /** Final. The stored queue stays for the next client. */
  close(): void {
    this.link.close()
    this.news.clear()
    this.outbox.close()
  }

  /** True when the frame was written to an open socket just now. */
  send(frame: ClientFrame): boolean {
    const text = this.frameFor(frame)
    if (text === null) return false
    if (fateOf(frame).isRead) this.repeatedReads.noteRead(frame)
    this.outbox.dropSupersededTeardown(frame)
    const mayWrite = this.mayWrite(frame.type)
    if (!mayWrite && (this.noAccount || EPHEMERAL_TYPES.has(frame.type))) return false
    const written = this.outbox.send(frame, (due) => mayWrite && this.write(due === frame ? text : this.frameFor(due)))
    if (!mayWrite) this.link.nudge()
    if (written && frame.type === 'hello') this.helloWritten(frame)
    return written
  }

  markAuthenticated(): void {
    this.link.markAuthenticated()
  }

  markSignedOut(): void {
    this.noAccount = true
    this.link.markSignedOut()
  }

  /** True once the client is live; false when the time passes first or the client is closed. */
  awaitLive(timeoutMs: number): Promise<boolean> {
    return this.link.awaitLive(timeoutMs)
  }

  /** For a wake or a change of network: probes an open socket, and replaces a closed one past the back-off. */
  verifyLiveness(): void {
    this.link.verifyLiveness()
  }

  /** For asynchronous work: returns a test of whether the socket of this moment is still the current one. */
  watchSocket(): () => boolean {
    return this.link.watchSocket()
  }

  /** In monotonic time; 0 before the first frame. */
  lastInboundAt(): number {
    return this.link.lastInbound
  }

  /** Returns the entries that now wait in the queue. */
  restoreOutbox(entries: readonly OutboxEntry[]): OutboxEntry[] {
    return this.outbox.restore(entries)
  }

  flushOutbox(): void {
    this.replay({ isLast: false })
  }

  clearOutbox(): void {
    this.outbox.clear()
  }

  outboxSize(): number {
    return this.outbox.size
  }

  private replay({ isLast }: { isLast: boolean }): void {
    if (this.link.stage !== 'authenticated') return
    this.outbox.resend((frame) => this.write(this.frameFor(frame)), isLast)
    if (this.outbox.size === 0) this.news.clear()
    else if (!this.news.pending) this.awaitNews()
  }

  private awaitNews(): void {
    this.wasAsked = this.link.watchDelivery()
    this.news.start(SCHEDULE_LOAD_TIMEOUT_MS)
  }

  private write(text: string | null): boolean {
    if (text !== null) this.link.write(text)
    return text !== null
  }

  private ponged(): void {
    this.outbox.settleDelivered()
    this.flushOutbox()
  }

  private closed(): void {
    this.news.clear()
    this.repeatedReads.socketLost()
    this.outbox.socketLost()
    this.onClose()
  }

  private mayWrite(type: ClientFrame['type']): boolean {
    const { stage } = this.link
    if (stage === null) return false
    if (PRE_AUTH_TYPES.has(type)) return true
    if (!EPHEMERAL_TYPES.has(type)) return this.isLive
    return stage === 'authenticated' || (stage === 'hello-sent' && !CLAIM_BOUND_TYPES.has(type))
  }

  private helloWritten(hello: HelloFrame): void {
    this.noAccount = !hello.sessionToken && !hello.botToken
    this.link.markHelloSent({ expectsAnswer: !this.noAccount })
  }

  /** Null over the cap: the server would close the socket, and the frames behind this one would be lost. */
  private frameFor(frame: ClientFrame): string | null {
    const text = JSON.stringify(frame)
    if (fitsFrameCap(text)) return text
    console.warn(`[gateway] refused a ${frame.type} frame over ${MAX_FRAME_BYTES} bytes`)
    const refusal = tooLongRefusal(frame)
    if (refusal) queueMicrotask(() => this.deliver(refusal))
    return null
  }

  private deliver(frame: ServerFrame): void {
    guarded(`handling ${frame.type}`, () => this.onMessage(frame))
  }
}
