import type { ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { guarded } from './guarded.ts'
import { oldestFirst, splitExpiredOutbox } from './outbox-policy.ts'
import type { OnOutboxDrop, OutboxStore } from './send-queue.ts'
import type { Send } from './slice.ts'

const MAX_UNACKED_SENDS = 50 // written and unanswered, together with everything in the client's queue

/** The nonce of a message to a person, a group or a channel; null for every other frame. */
export function plainSendNonce(frame: ClientFrame): string | null {
  const isPlainSend = frame.type === 'dm-send' || frame.type === 'group-send' || frame.type === 'channel-send'
  return (isPlainSend && frame.clientNonce) || null
}

function plainSettledNonce(frame: ServerFrame): string | undefined {
  switch (frame.type) {
    case 'dm':
    case 'group-message':
    case 'channel-message':
      return frame.message.clientNonce
    case 'dm-rejected':
    case 'group-rejected':
    case 'channel-rejected':
      return frame.clientNonce
    default:
      return undefined
  }
}

interface TrackedSend {
  /** Its `queuedAt` is when the send was first made. */
  entry: OutboxEntry
  /** It went to a socket, and is not in the client's queue now. */
  written: boolean
}

interface PlainOutboxOptions {
  save?: OutboxStore['save']
  onDrop?: OnOutboxDrop
  now?(): number
}

/**
 * Keeps every message from the moment it is queued or written until the server echoes or refuses it, so that one
 * written to a socket that then died is written again, also after a restart.
 */
export class PlainOutbox {
  /** The store for the client: this is how we learn what its queue holds. */
  readonly queueStore: OutboxStore = { save: (queue) => this.queueSaved(queue) }

  private readonly options: PlainOutboxOptions
  private readonly tracked = new Map<string, TrackedSend>()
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

  has(nonce: string): boolean {
    return this.tracked.has(nonce)
  }

  /** A frame that the writer queues instead comes back through `queueStore`. */
  send(frame: ClientFrame, write: Send): boolean {
    const written = write(frame)
    if (!written || this.closed || plainSendNonce(frame) === null) return written
    this.track({ msg: frame, queuedAt: this.now() }, true)
    this.trimToCap()
    this.persist()
    return true
  }

  onFrame(frame: ServerFrame): void {
    const nonce = plainSettledNonce(frame)
    if (nonce) this.forget(nonce)
  }

  forget(nonce: string): void {
    if (!this.closed && this.tracked.delete(nonce)) this.persist()
  }

  /** The client gave these entries up. */
  onKernelDrop(entries: readonly OutboxEntry[]): void {
    if (this.untrack(entries)) this.persist()
  }

  /** Writes the unanswered sends again, oldest first, and answers how many. */
  resend(write: Send): number {
    if (this.closed) return 0
    const { kept, dropped } = splitExpiredOutbox(this.writtenEntries(), this.now())
    if (this.untrack(dropped)) {
      this.persist()
      this.options.onDrop?.(dropped)
    }
    for (const { msg } of kept) write(msg)
    return kept.length
  }

  setPersistReady(): void {
    this.persistReady = true
    if (this.dirty) this.persist()
  }

  /** At a sign-out, so that nothing is replayed as whoever signs in next. Answers what it held, queued or written. */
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
    for (const send of this.tracked.values()) send.written = true
    for (const entry of queue) this.track(entry, false)
    this.trimToCap()
    this.persist()
  }

  private track(entry: OutboxEntry, written: boolean): void {
    const nonce = plainSendNonce(entry.msg)
    if (nonce !== null) this.tracked.set(nonce, { entry: this.withFirstTime(entry), written })
  }

  /** Answers whether any was tracked. */
  private untrack(entries: readonly OutboxEntry[]): boolean {
    const before = this.tracked.size
    for (const { msg } of entries) this.tracked.delete(plainSendNonce(msg) ?? '')
    return this.tracked.size < before
  }

  private withFirstTime(entry: OutboxEntry): OutboxEntry {
    const first = this.tracked.get(plainSendNonce(entry.msg) ?? '')?.entry.queuedAt
    return first !== undefined && first < entry.queuedAt ? { msg: entry.msg, queuedAt: first } : entry
  }

  private writtenEntries(): OutboxEntry[] {
    return oldestFirst([...this.tracked.values()].filter((send) => send.written).map((send) => send.entry))
  }

  private trimToCap(): void {
    const written = this.writtenEntries()
    const excess = written.length + this.queue.length - MAX_UNACKED_SENDS
    const dropped = written.slice(0, Math.max(0, excess))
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
    guarded('saving the queue', () => this.options.save?.(this.heldEntries()))
  }
}
