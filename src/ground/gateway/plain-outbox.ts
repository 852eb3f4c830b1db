import type { ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { isAction } from './dropped-actions.ts'
import { guarded } from './guarded.ts'
import { nextStamp, oldestFirst, splitExpiredHeld, splitOverflow } from './outbox-policy.ts'
import type { OnOutboxDrop, OutboxStore } from './send-queue.ts'
import type { Send } from './slice.ts'
import { isTracked, onceOnly, plainSendNonce, plainSettledNonce } from './tracked-frames.ts'

/** A message is tracked under its nonce. Anything else has none, and is tracked under the frame object. */
type Key = string | ClientFrame

const keyOf = (frame: ClientFrame): Key => plainSendNonce(frame) ?? frame

interface TrackedSend {
  /** Its `queuedAt` is when the send was first made. */
  entry: OutboxEntry
  /** It went to a socket, and is not in the client's queue now. */
  written: boolean
  /** Whether the server is known to have read it since it was last written. Not asked of a message, which is echoed. */
  isDelivered?(): boolean
}

interface PlainOutboxOptions {
  save?: OutboxStore['save']
  onDrop?: OnOutboxDrop
  now?(): number
  /** Returns a test of whether the server has read everything that was written up to this call. */
  watchDelivery?(): () => boolean
  /** This was written to a socket which then died, and must not be written again. It may have arrived. */
  onUnconfirmed?(what: string): void
}

/**
 * Keeps what the person did from the moment it is queued or written, so that what went to a socket that then died is
 * written again, also after a restart: a message until the server echoes or refuses it, the rest until it has been read.
 */
export class PlainOutbox {
  /** The store for the client: this is how we learn what its queue holds. */
  readonly queueStore: OutboxStore = { save: (queue) => this.queueSaved(queue), alsoHeld: () => this.writtenEntries() }

  private readonly options: PlainOutboxOptions
  private readonly tracked = new Map<Key, TrackedSend>()
  private queue: readonly OutboxEntry[] = []
  /** A save before the last run's queue has been read back would replace it. */
  private persistReady = false
  private dirty = false
  private closed = false

  constructor(options: PlainOutboxOptions = {}) {
    this.options = options
  }

  get unackedCount(): number {
    return this.writtenEntries().length
  }

  /** Whether something that the person did may not have reached the server yet. */
  get holdsActions(): boolean {
    return this.heldEntries().some(({ msg }) => isAction(msg.type))
  }

  has(nonce: string): boolean {
    return this.tracked.has(nonce)
  }

  /** A frame that the writer queues instead comes back through `queueStore`. */
  send(frame: ClientFrame, write: Send): boolean {
    const written = write(frame)
    if (!written || this.closed || !isTracked(frame)) return written
    this.track({ msg: frame, queuedAt: nextStamp(this.heldEntries(), this.now()) }, true)
    this.trimToCap()
    this.persist()
    return true
  }

  onFrame(frame: ServerFrame): void {
    const nonce = plainSettledNonce(frame)
    if (nonce) this.forget(nonce)
  }

  settleDelivered(): void {
    this.settle([...this.tracked].filter(([, send]) => send.isDelivered?.()).map(([key]) => key))
  }

  socketLost(): void {
    const unconfirmed = new Set<string>()
    for (const [key, { entry, written }] of this.tracked) {
      const what = written ? onceOnly(entry.msg) : null
      if (what === null) continue
      this.tracked.delete(key)
      unconfirmed.add(what)
    }
    for (const what of unconfirmed) this.options.onUnconfirmed?.(what)
  }

  forget(nonce: string): void {
    this.settle([nonce])
  }

  /** The client gave these entries up. */
  onKernelDrop(entries: readonly OutboxEntry[]): void {
    if (this.untrack(entries)) this.persist()
  }

  /** Writes the unanswered sends again, oldest first, and returns how many. */
  resend(write: Send): number {
    if (this.closed) return 0
    const { kept, dropped } = splitExpiredHeld(this.writtenEntries(), this.now())
    if (this.untrack(dropped)) {
      this.persist()
      this.options.onDrop?.(dropped)
    }
    for (const entry of kept) if (write(entry.msg)) this.track(entry, true)
    return kept.length
  }

  setPersistReady(): void {
    this.persistReady = true
    if (this.dirty) this.persist()
  }

  /** At a sign-out, so that nothing is replayed as whoever signs in next. Returns what it held, queued or written. */
  clear(): OutboxEntry[] {
    if (this.closed) return []
    const held = this.heldEntries()
    this.tracked.clear()
    this.queue = []
    this.writeHost()
    return held
  }

  close(): void {
    this.closed = true
  }

  private now(): number {
    return this.options.now?.() ?? Date.now()
  }

  private queueSaved(queue: readonly OutboxEntry[]): void {
    if (this.closed) return
    this.queue = queue
    // What left the queue was written, unless the client reports it dropped.
    for (const { entry, written } of this.tracked.values()) if (!written) this.track(entry, true)
    for (const entry of queue) this.track(entry, false)
    this.trimToCap()
    this.persist()
  }

  private track(entry: OutboxEntry, written: boolean): void {
    const key = keyOf(entry.msg)
    if (!isTracked(entry.msg)) return
    const isDelivered = written && key === entry.msg ? this.options.watchDelivery?.() : undefined
    if (isDelivered?.()) this.tracked.delete(key)
    else this.tracked.set(key, { entry: this.withFirstTime(entry), written, isDelivered })
  }

  private settle(keys: readonly Key[]): void {
    if (this.closed) return
    const before = this.tracked.size
    for (const key of keys) this.tracked.delete(key)
    if (this.tracked.size < before) this.persist()
  }

  /** Returns whether any was tracked. */
  private untrack(entries: readonly OutboxEntry[]): boolean {
    const before = this.tracked.size
    for (const { msg } of entries) this.tracked.delete(keyOf(msg))
    return this.tracked.size < before
  }

  private withFirstTime(entry: OutboxEntry): OutboxEntry {
    const first = this.tracked.get(keyOf(entry.msg))?.entry.queuedAt
    return first !== undefined && first < entry.queuedAt ? { msg: entry.msg, queuedAt: first } : entry
  }

  /** Those that can be written again. */
  private writtenEntries(): OutboxEntry[] {
    const written = [...this.tracked.values()].filter((send) => send.written).map((send) => send.entry)
    return oldestFirst(written.filter(({ msg }) => onceOnly(msg) === null))
  }

  /** Unanswered sends share the queue's limit. Its reads give way first, by being left out of the stored copy. */
  private trimToCap(): void {
    const written = this.writtenEntries()
    const dropped = splitOverflow([...written, ...this.queue]).dropped.filter((entry) => written.includes(entry))
    if (this.untrack(dropped)) this.options.onDrop?.(dropped)
  }

  private persist(): void {
    if (this.closed) return
    if (this.persistReady) this.writeHost()
    else this.dirty = true
  }

  private heldEntries(): OutboxEntry[] {
    const queued = this.queue.map((entry) => this.withFirstTime(entry))
    const written = this.writtenEntries()
    // Of the same millisecond, the one that was written already is the older.
    return written.length > 0 ? oldestFirst([...written, ...queued]) : queued
  }

  private writeHost(): void {
    this.dirty = false
    guarded('saving the queue', () => this.options.save?.(splitOverflow(this.heldEntries()).kept))
  }
}
