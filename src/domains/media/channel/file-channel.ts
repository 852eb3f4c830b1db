// Moves one file from one device to another over a data channel: meta → resume → bytes → eof → done.
import { errorText } from '../../../../shared/errors.ts'
import { type GatewayEnvironment, SYSTEM_ENVIRONMENT } from '../../../ground/gateway/socket.ts'
import { abortReasonLabel, type ControlFrame, decodeControlFrame, encodeControlFrame } from './control-frames.ts'
import { ChannelFailure, connectionFailure, protocolFailure } from './failure.ts'
import { PeerLink } from './peer-link.ts'
import { createReceiver } from './receiver.ts'
import { createSender } from './sender.ts'
import { watchForStall } from './stall-watchdog.ts'
import type { FileChannelOptions, Side, Wire } from './types.ts'

/** Lets the last frame leave. */
const CLOSE_DELAY_MS = 250

/**
 * The peer's reason goes through the label first, so an unknown one reads "peer aborted: other".
 */
const abortFailure = (reason: string | undefined) =>
  new ChannelFailure('aborted', reason === undefined ? 'peer aborted' : `peer aborted: ${abortReasonLabel(reason)}`)

/** One side of one attempt. It is used once. */
export class FileChannel {
  readonly #options: FileChannelOptions
  readonly #environment: GatewayEnvironment
  readonly #link: PeerLink
  readonly #side: Side
  #stage: 'created' | 'running' | 'ended' = 'created'
  /**
   * Messages are handled one at a time, so that `eof` never overtakes a write. A broken link waits its turn as well:
   * what has arrived may be the whole file.
   */
  #inbound = Promise.resolve()
  /**
   * Does nothing until `start()` puts the real one here, so that `close()` also works on a channel
   * that never started.
   */
  #stopWatchdog = () => {}

  constructor(options: FileChannelOptions, environment = SYSTEM_ENVIRONMENT) {
    const { transferId, size, sha256, callbacks } = options
    // A failure is queued as a step that rejects, behind the messages that came before it. If one
    // of those completes the file, the failure is dropped.
    const onFailure = (failure: ChannelFailure) => this.#inTurn(() => Promise.reject(failure))
    const wire: Wire = {
      ...{ transferId, size, sha256, clock: environment.clock },
      hasEnded: () => this.#hasEnded,
      sendFrame: (frame) => this.#sendFrame(frame),
      // A write or a read may finish after the end, and its progress is then no longer reported.
      onProgress: (moved) => void (this.#hasEnded || callbacks.onProgress?.(moved, size)),
      succeed: () => this.#succeed(),
    }
    const onOpen = (channel: RTCDataChannel) => this.#onOpen(channel)
    const onMessage = (data: unknown) => this.#inTurn(() => this.#handle(data))
    this.#options = options
    this.#environment = environment
    this.#link = new PeerLink(options, options.role === 'send', { onOpen, onMessage, onFailure }, environment)
    this.#side =
      options.role === 'send' ? createSender(wire, options, onFailure) : createReceiver(wire, options, callbacks)
  }

  start(): void {
    if (this.#stage !== 'created') return
    this.#stage = 'running'
    // Calls `#fail` directly and not through the queue: a step that hangs would hold up the queue,
    // and the stall with it.
    this.#stopWatchdog = watchForStall(this.#environment.clock, this.#side, (seconds) =>
      this.#fail(connectionFailure(`stalled: no data for ${seconds}s`)),
    )
    this.#link.start()
  }

  /** Ends it without a callback. A channel that has just ended by itself still delivers its last frame. */
  close(): void {
    if (this.#hasEnded) return
    // Ends before closing the link, so that the close events which follow find the channel ended
    // and report nothing.
    this.#end()
    this.#link.close()
  }

  get #hasEnded() {
    return this.#stage === 'ended'
  }

  #sendFrame(frame: ControlFrame) {
    if (!this.#hasEnded) this.#link.sendText(encodeControlFrame(frame))
  }

  #onOpen(channel: RTCDataChannel) {
    if (this.#hasEnded) return
    const { role, size } = this.#options
    this.#link.describePath().then(
      (path) => console.info(`[file] ${role} channel open: ${path}, ${size} bytes`),
      () => {},
    )
    this.#side.onOpen?.(channel)
  }

  /**
   * The stage is checked when the turn comes, so whatever was queued behind the end is skipped.
   * The `catch` keeps the chain resolved, without which one error would stop every later step.
   */
  #inTurn(step: () => void | Promise<void>) {
    this.#inbound = this.#inbound
      .then(() => (this.#hasEnded ? undefined : step()))
      .catch((error) => {
        const isFailure = error instanceof ChannelFailure
        this.#fail(isFailure ? error : new ChannelFailure('protocol', `frame handler threw: ${errorText(error)}`))
      })
  }

  #handle(data: unknown) {
    // Whatever isn't text counts as file bytes. The returned promise holds back the next message
    // until the write is done.
    if (typeof data !== 'string') return this.#side.onBytes?.(data)
    const frame = decodeControlFrame(data)
    if (!frame) throw protocolFailure('malformed control frame')
    // Thrown like a local failure, so it ends this side through `#fail`. The abort sent in reply
    // finds the peer already ended and is ignored there.
    if (frame.t === 'abort') throw abortFailure(frame.reason)
    return this.#side.onFrame(frame)
  }

  #succeed() {
    if (this.#hasEnded) return
    const { role, size, callbacks } = this.#options
    console.info(`[file] ${role} done (${size} bytes)`)
    // The stage changes before the callback runs, so a `close()` from within `onDone` returns at
    // once and doesn't cut off the last frame.
    this.#endAndLinger()
    callbacks.onDone?.()
  }

  #fail({ kind, resumable, message }: ChannelFailure) {
    if (this.#hasEnded) return
    const { role, size, callbacks } = this.#options
    const mark = resumable ? ', resumable' : ''
    console.warn(`[file] ${role} failed (${kind}${mark}): ${message} at ${this.#side.moved()}/${size}`)
    // Must come before `#endAndLinger`, since `#sendFrame` sends nothing once the stage is
    // `ended`. Only the kind travels, and the message stays on this device.
    this.#sendFrame({ t: 'abort', reason: kind })
    // The room is left at once. Only the data channel needs the delay, to carry the abort frame.
    this.#link.leaveRoom()
    this.#endAndLinger()
    callbacks.onError?.({ kind, resumable, message })
  }

  #endAndLinger() {
    this.#end()
    // The link stays open for 250 ms after the end. What arrives in that time is skipped by
    // `#inTurn`.
    this.#environment.clock.after(CLOSE_DELAY_MS, () => this.#link.close())
  }

  #end() {
    this.#stage = 'ended'
    this.#stopWatchdog()
    this.#side.stop?.()
  }
}
