import { refusalRef } from '../../../shared/communities/refusals.ts'
import type { ClientFrame, ClientFrameOf, ServerFrame, ServerFrameOf } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { fateOf } from './frame-fates.ts'
import { guarded } from './guarded.ts'
import { nextStamp, oldestFirst, replaces, splitExpiredHeld, splitOverflow } from './outbox-policy.ts'
import type { OnOutboxDrop, OutboxStore } from './send-queue.ts'
import type { Send } from './slice.ts'

/** A message is tracked under its nonce. Anything else has none, and is tracked under the frame object. */
type Key = string | ClientFrame

const isMessage = (frame: ClientFrame): frame is ClientFrameOf<'dm-send' | 'group-send' | 'channel-send'> =>
  frame.type === 'dm-send' || frame.type === 'group-send' || frame.type === 'channel-send'

const plainSendNonce = (frame: ClientFrame): string | null => (isMessage(frame) && frame.clientNonce) || null

const keyOf = (frame: ClientFrame): Key => plainSendNonce(frame) ?? frame

/** Kept until the server answers it or is known to have read it. Without a nonce, a message could be shown twice. */
function isTracked(frame: ClientFrame): boolean {
  const { action, once } = fateOf(frame)
  return isMessage(frame) ? plainSendNonce(frame) !== null : (action ?? once) !== undefined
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
  /** It went to more than one socket, so the server may have done it before it refuses it. */
  isRepeat: boolean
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
  /** The reads, as a refusal names them, and whether the page asked on the strength of what an earlier socket said. */
  private readonly reads = new Map<string, boolean>()
  /** Whether this socket has said which communities there still are. */
  private isListed = false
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
    return this.heldEntries().some(({ msg }) => fateOf(msg).action !== undefined)
  }

  has(nonce: string): boolean {
    return this.tracked.has(nonce)
  }

  /** A frame that the writer queues instead comes back through `queueStore`. */
  send(frame: ClientFrame, write: Send): boolean {
    const written = write(frame)
    if (fateOf(frame).isRead) this.noteRead(frame)
    if (!written || this.closed || !isTracked(frame)) return written
    for (const [key, { entry }] of this.tracked) if (replaces(frame, entry.msg)) this.tracked.delete(key)
    this.track({ msg: frame, queuedAt: nextStamp(this.heldEntries(), this.now()) }, true)
    this.trimToCap()
    this.persist()
    return true
  }

  onFrame(frame: ServerFrame): void {
    if (frame.type === 'community-list') this.isListed = true
    const nonce = plainSettledNonce(frame)
    if (nonce) this.forget(nonce)
  }

  settleDelivered(): void {
    this.settle([...this.tracked].filter(([, send]) => send.isDelivered?.()).map(([key]) => key))
  }

  /** Whether the page sent that read by itself after a reconnect. */
  isReread({ for: type, ref }: ServerFrameOf<'community-error'>): boolean {
    return type !== undefined && this.reads.get(ref === undefined ? type : `${type}|${ref}`) === true
  }

  /** Whether the server refuses something that was written again, and that `isDone` already. It counts as settled then. */
  settleRepeat(isDone: (frame: ClientFrame) => boolean): boolean {
    const repeat = [...this.tracked].find(([, { isRepeat, entry }]) => isRepeat && isDone(entry.msg))
    if (repeat) this.settle([repeat[0]])
    return repeat !== undefined
  }

  socketLost(): void {
    this.isListed = false
    for (const read of this.reads.keys()) this.reads.set(read, true)
    const unconfirmed = new Set<string>()
    for (const [key, { entry, written }] of this.tracked) {
      const what = written ? fateOf(entry.msg).once : undefined
      if (what === undefined) continue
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
    const queuedKeys = new Set(queue.map(({ msg }) => keyOf(msg)))
    for (const [key, { entry, written }] of this.tracked) {
      if (queuedKeys.has(key)) continue
      if (queue.some(({ msg }) => replaces(msg, entry.msg))) this.tracked.delete(key)
      // What left the queue was written, unless the client reports it dropped.
      else if (!written) this.track(entry, true)
    }
    for (const entry of queue) this.track(entry, false)
    this.trimToCap()
    this.persist()
  }

  private noteRead(frame: ClientFrame): void {
    for (const name of [frame.type, `${frame.type}|${refusalRef(frame)}`]) {
      if (!this.isListed || !this.reads.has(name)) this.reads.set(name, !this.isListed)
    }
  }

  private track(entry: OutboxEntry, written: boolean): void {
    const key = keyOf(entry.msg)
    if (!isTracked(entry.msg)) return
    const isDelivered = written && key === entry.msg ? this.options.watchDelivery?.() : undefined
    if (isDelivered?.()) {
      this.tracked.delete(key)
      return
    }
    const first = this.asFirstMade(entry)
    const isRepeat = written && first.written === true
    this.tracked.set(key, { entry: written ? { ...first, written } : first, written, isRepeat, isDelivered })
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

  /** With the time of the first try, and whether there was one. */
  private asFirstMade(entry: OutboxEntry): OutboxEntry {
    const first = this.tracked.get(keyOf(entry.msg))?.entry
    if (!first) return entry
    const queuedAt = Math.min(first.queuedAt, entry.queuedAt)
    return { ...entry, queuedAt, ...(first.written && { written: true }) }
  }

  /** Those that can be written again. */
  private writtenEntries(): OutboxEntry[] {
    const written = [...this.tracked.values()].filter((send) => send.written).map((send) => send.entry)
    return oldestFirst(written.filter(({ msg }) => fateOf(msg).once === undefined))
  }

  /** Unanswered messages share the queue's limit. Its reads give way first, by being left out of the stored copy. */
  private trimToCap(): void {
    const messages = this.writtenEntries().filter(({ msg }) => isMessage(msg))
    const dropped = splitOverflow([...messages, ...this.queue]).dropped.filter((entry) => messages.includes(entry))
    if (this.untrack(dropped)) this.options.onDrop?.(dropped)
  }

  private persist(): void {
    if (this.closed) return
    if (this.persistReady) this.writeHost()
    else this.dirty = true
  }

  private heldEntries(): OutboxEntry[] {
    const queued = this.queue.map((entry) => this.asFirstMade(entry))
    const written = this.writtenEntries()
    // Of the same millisecond, the one that was written already is the older.
    return written.length > 0 ? oldestFirst([...written, ...queued]) : queued
  }

  private writeHost(): void {
    this.dirty = false
    const hasProbablyArrived = ({ msg, written = false }: OutboxEntry) => written && !isMessage(msg)
    guarded('saving the queue', () => this.options.save?.(splitOverflow(this.heldEntries(), hasProbablyArrived).kept))
  }
}
