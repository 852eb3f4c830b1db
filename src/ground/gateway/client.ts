import type { ClientFrame, HelloFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { MAX_FRAME_BYTES } from '../../../shared/limits.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { fitsFrameCap, tooLongRefusal } from './frame-cap.ts'
import { CLAIM_BOUND_TYPES, EPHEMERAL_TYPES, PRE_AUTH_TYPES } from './frame-fates.ts'
import { guarded } from './guarded.ts'
import { GatewayLink } from './liveness.ts'
import type { SubjectOf } from './revision.ts'
import { type OnOutboxDrop, type OutboxStore, SendQueue } from './send-queue.ts'
import { type GatewayEnvironment, SYSTEM_ENVIRONMENT } from './socket.ts'

/**
 * The page's connection to the gateway, for one address and one sign-in: decides for every frame whether it is written,
 * queued or dropped. Its owner writes the hello, reads the answer, and says when the socket has authenticated.
 */
export class GatewayClient {
  onOpen = (): void => {}
  /** A frame from the server, or a refusal of our own in the server's shape. */
  onMessage = (_frame: ServerFrame): void => {}
  onPong = (): void => {}
  onClose = (): void => {}
  subjectOf: SubjectOf = () => undefined

  private readonly link: GatewayLink
  private readonly outbox: SendQueue
  /** Without an account nothing is queued: it would be replayed as whoever signs in next. */
  private noAccount = false

  constructor(
    url: string,
    outboxStore?: OutboxStore,
    onOutboxDrop?: OnOutboxDrop,
    environment: GatewayEnvironment = SYSTEM_ENVIRONMENT,
  ) {
    const subjectOf: SubjectOf = (...asked) => this.subjectOf(...asked)
    this.outbox = new SendQueue(environment.clock, subjectOf, outboxStore, onOutboxDrop)
    this.link = new GatewayLink(url, environment, {
      onOpen: () => this.onOpen(),
      onFrame: (frame) => this.deliver(frame),
      onPong: () => this.onPong(),
      onProbeAnswered: () => this.flushOutbox(),
      onClose: () => this.onClose(),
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
    this.outbox.release()
  }

  /** True when the frame was written to an open socket just now. */
  send(frame: ClientFrame): boolean {
    const text = this.frameFor(frame)
    if (text === null) return false
    this.outbox.dropLeaveSupersededBy(frame)
    if (this.mayWrite(frame.type)) {
      this.link.write(text)
      if (frame.type === 'hello') this.helloWritten(frame)
      return true
    }
    if (this.noAccount || EPHEMERAL_TYPES.has(frame.type)) return false
    if (this.outbox.add(frame)) this.link.nudge()
    return false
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

  /** Returns a test of whether the server has read everything written so far. Its result can change at `onPong`. */
  watchDelivery(): () => boolean {
    return this.link.watchDelivery()
  }

  /** In monotonic time; 0 before the first frame. */
  lastInboundAt(): number {
    return this.link.lastInbound
  }

  srttMs(): number | null {
    return this.link.rtt.srttMs
  }

  /** Returns the entries that now wait in the queue. */
  restoreOutbox(entries: readonly OutboxEntry[]): OutboxEntry[] {
    return this.outbox.restore(entries)
  }

  flushOutbox(): void {
    if (this.link.stage !== 'authenticated') return
    for (const frame of this.outbox.takeForReplay()) {
      const text = this.frameFor(frame)
      if (text !== null) this.link.write(text)
    }
  }

  clearOutbox(): void {
    this.outbox.abandon()
  }

  outboxSize(): number {
    return this.outbox.size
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
