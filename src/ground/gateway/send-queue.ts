import type { Clock } from '../../../shared/clock.ts'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { guarded } from './guarded.ts'
import {
  dedupeOutbox,
  dropSupersededTeardown,
  isQueuedRead,
  nextStamp,
  oldestFirst,
  splitExpiredHeld,
  splitExpiredOutbox,
  splitOverflow,
} from './outbox-policy.ts'

export interface OutboxStore {
  /** Given the whole queue after every change; never waited for. */
  save(entries: readonly OutboxEntry[]): void
  /** The entries that the store keeps beside the queue; a new one is stamped later than these too. */
  alsoHeld?(): readonly OutboxEntry[]
}

export type OnOutboxDrop = (entries: readonly OutboxEntry[]) => void

/** The frames that wait for a live connection, oldest first. Its stored copy follows every change. */
export class SendQueue {
  private readonly clock: Clock
  private readonly store: OutboxStore | undefined
  private readonly onDrop: OnOutboxDrop | undefined
  private entries: readonly OutboxEntry[] = []

  constructor(clock: Clock, store?: OutboxStore, onDrop?: OnOutboxDrop) {
    this.clock = clock
    this.store = store
    this.onDrop = onDrop
  }

  get size(): number {
    return this.entries.length
  }

  /** False when the same read waits already. */
  add(frame: ClientFrame): boolean {
    if (isQueuedRead(this.entries, frame)) return false
    const queuedAt = nextStamp([...(this.store?.alsoHeld?.() ?? []), ...this.entries], this.clock.now())
    this.replace([...this.entries, { msg: frame, queuedAt }])
    return true
  }

  dropLeaveSupersededBy(frame: ClientFrame): void {
    const kept = dropSupersededTeardown(this.entries, frame)
    if (kept !== this.entries) this.replace(kept)
  }

  /** Merges by time, since frames may have been queued while the store was read. Returns the entries adopted. */
  restore(stored: readonly OutboxEntry[]): OutboxEntry[] {
    if (stored.length === 0) return []
    const { kept, dropped } = splitExpiredOutbox(stored, this.clock.now())
    this.report(dropped)
    this.replace(oldestFirst([...this.entries, ...kept]))
    return kept.filter((entry) => this.entries.includes(entry))
  }

  /** Empties the queue, and returns the frames that are still worth writing. */
  takeForReplay(): ClientFrame[] {
    if (this.entries.length === 0) return []
    const fresh = splitExpiredHeld(this.entries, this.clock.now())
    this.replace([])
    this.report(fresh.dropped)
    const { kept, collapsed } = dedupeOutbox(fresh.kept)
    const duplicates = collapsed > 0 ? ` (${collapsed} duplicate request(s) collapsed)` : ''
    if (kept.length > 0) console.info(`[gateway] flushing ${kept.length} queued message(s)${duplicates}`)
    return kept.map(({ msg }) => msg)
  }

  abandon(): void {
    const abandoned = this.entries
    this.replace([])
    this.report(abandoned)
  }

  /** Empties the queue in memory only: the store keeps its copy for the next client. */
  release(): void {
    this.entries = []
  }

  private replace(entries: readonly OutboxEntry[]): void {
    const { kept, dropped } = splitOverflow(entries)
    this.entries = kept
    this.report(dropped)
    guarded('saving the queue', () => this.store?.save(this.entries))
  }

  private report(dropped: readonly OutboxEntry[]): void {
    if (dropped.length > 0) guarded('reporting dropped frames', () => this.onDrop?.(dropped))
  }
}
