import type { Clock } from '../../../shared/clock.ts'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { fateOf } from './frame-fates.ts'
import { guarded } from './guarded.ts'
import {
  dedupeOutbox,
  dropSupersededTeardown,
  isQueuedOnce,
  nextStamp,
  oldestFirst,
  replaces,
  splitExpiredHeld,
  splitExpiredOutbox,
  splitOverflow,
} from './outbox-policy.ts'
import { revised, type SubjectOf } from './revision.ts'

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
  private readonly subjectOf: SubjectOf
  private entries: readonly OutboxEntry[] = []

  constructor(clock: Clock, subjectOf: SubjectOf, store?: OutboxStore, onDrop?: OnOutboxDrop) {
    this.clock = clock
    this.subjectOf = subjectOf
    this.store = store
    this.onDrop = onDrop
  }

  get size(): number {
    return this.entries.length
  }

  /** False when the same waits already, and once is enough. */
  add(frame: ClientFrame): boolean {
    if (isQueuedOnce(this.entries, frame)) return false
    const queuedAt = nextStamp([...(this.store?.alsoHeld?.() ?? []), ...this.entries], this.clock.now())
    const before = fateOf(frame).isRevised ? this.subjectOf(frame, false) : undefined
    const others = this.entries.filter(({ msg }) => !replaces(frame, msg))
    this.replace([...others, { msg: frame, queuedAt, ...(before && { before }) }])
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

  /** Takes out and returns the frames that are still worth writing. A setting stays until it can be revised. */
  takeForReplay(): ClientFrame[] {
    const fresh = splitExpiredHeld(this.entries, this.clock.now())
    const { kept, collapsed } = dedupeOutbox(fresh.kept)
    const judged = kept.map((entry) => ({ entry, frame: this.asOfNow(entry) }))
    const staying = judged.filter(({ frame }) => frame === undefined).map(({ entry }) => entry)
    if (staying.length === this.entries.length) return []

    const overtaken = judged.filter(({ frame }) => frame === null)
    this.replace(staying)
    this.report([...fresh.dropped, ...overtaken.map(({ entry }) => ({ ...entry, overtaken: true }))])
    const frames = judged.flatMap(({ frame }) => frame ?? [])
    const duplicates = collapsed > 0 ? ` (${collapsed} duplicate request(s) collapsed)` : ''
    if (frames.length > 0) console.info(`[gateway] flushing ${frames.length} queued message(s)${duplicates}`)
    return frames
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

  /** Undefined while the server hasn't told what the frame changes; null when someone else has changed it. */
  private asOfNow({ msg, before }: OutboxEntry): ClientFrame | null | undefined {
    if (!before) return msg
    const now = this.subjectOf(msg, true)
    return now && revised(msg, before, now)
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
