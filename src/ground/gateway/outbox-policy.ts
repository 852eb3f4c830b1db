import type { ClientFrame } from '../../../shared/frames/index.ts'
import { queuedFrame } from '../../../shared/frames/queued.ts'
import { orElse, recordOf, time, UNSOUND } from '../../../shared/frames/readers.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { DEDUPE_ON_FLUSH_TYPES } from './frame-fates.ts'

const MAX_OUTBOX = 50
export const OUTBOX_TTL_MS = 24 * 60 * 60_000
const MAX_AHEAD_MS = 5 * 60_000 // further in the future means a clock set back, or a damaged record

/** A join cancels the queued leave of the same call, which would otherwise end the call that was just joined. */
const SUPERSEDED_TEARDOWN = [
  { join: 'dm-call-join', leave: 'dm-call-leave', target: 'withUserId' },
  { join: 'group-call-join', leave: 'group-call-leave', target: 'groupId' },
  { join: 'voice-join', leave: 'voice-leave', target: 'channelId' },
] as const

const fieldsOf = (frame: ClientFrame): Record<string, unknown> => ({ ...frame })

export const oldestFirst = (entries: readonly OutboxEntry[]): OutboxEntry[] =>
  entries.toSorted((a, b) => a.queuedAt - b.queuedAt)

/** The stamp for a new entry behind `held`. Entries are ordered by their stamps, which a clock set back must not upset. */
export const nextStamp = (held: readonly { queuedAt: number }[], now: number): number =>
  Math.max(now, ...held.map(({ queuedAt }) => queuedAt + 1))

/** A frame without a usable time counts as very old, and so expires. */
const storedEntry = recordOf<OutboxEntry>({ msg: queuedFrame, queuedAt: orElse(time, 0) })

/** Leaves out what holds no sound frame. */
export function readStoredOutbox(stored: readonly unknown[]): OutboxEntry[] {
  const sound = stored.map(storedEntry).filter((entry) => entry !== UNSOUND)
  const damaged = stored.length - sound.length
  if (damaged > 0) console.warn(`[gateway] ignored ${damaged} damaged record(s) of the stored queue`)
  return sound
}

export function splitExpiredOutbox(entries: readonly OutboxEntry[], now: number, ttlMs = OUTBOX_TTL_MS) {
  const isFresh = ({ queuedAt }: OutboxEntry) => now - queuedAt < ttlMs && now - queuedAt > -MAX_AHEAD_MS
  return { kept: entries.filter(isFresh), dropped: entries.filter((entry) => !isFresh(entry)) }
}

/** For entries that this run made or adopted. Their stamps can be trusted, so a clock set back expires none. */
export const splitExpiredHeld = (entries: readonly OutboxEntry[], now: number) =>
  splitExpiredOutbox(entries, Math.max(now, ...entries.map(({ queuedAt }) => queuedAt)))

export function dropSupersededTeardown(entries: readonly OutboxEntry[], join: ClientFrame): readonly OutboxEntry[] {
  const rule = SUPERSEDED_TEARDOWN.find((candidate) => candidate.join === join.type)
  if (!rule) return entries
  const target = fieldsOf(join)[rule.target]
  const kept = entries.filter(({ msg }) => msg.type !== rule.leave || fieldsOf(msg)[rule.target] !== target)
  return kept.length === entries.length ? entries : kept
}

/** Equal for frames that ask the same. Fields that are `undefined` don't count: they wouldn't survive being stored. */
function requestKey(frame: ClientFrame): string {
  const fields = Object.entries(frame).filter(([, value]) => value !== undefined)
  return JSON.stringify(fields.sort(([a], [b]) => (a < b ? -1 : 1)))
}

export function isQueuedRead(entries: readonly OutboxEntry[], frame: ClientFrame): boolean {
  if (!DEDUPE_ON_FLUSH_TYPES.has(frame.type)) return false
  const key = requestKey(frame)
  return entries.some(({ msg }) => msg.type === frame.type && requestKey(msg) === key)
}

/** Writes that wait only once, as the reads do. */
const DEDUPED_WRITES: ReadonlySet<ClientFrame['type']> = new Set(['media-remove-server-copy', 'sick-report'])

/** Of too many, the oldest reads go first: a screen can ask again, but what the person did would be lost. */
export function splitOverflow(entries: readonly OutboxEntry[]) {
  const isRead = ({ msg: { type } }: OutboxEntry) => DEDUPE_ON_FLUSH_TYPES.has(type) && !DEDUPED_WRITES.has(type)
  const readsFirst = [...entries.filter(isRead), ...entries.filter((entry) => !isRead(entry))]
  const dropped = readsFirst.slice(0, -MAX_OUTBOX)
  return { kept: entries.filter((entry) => !dropped.includes(entry)), dropped }
}

export function dedupeOutbox(entries: readonly OutboxEntry[]) {
  const kept: OutboxEntry[] = []
  for (const entry of entries) if (!isQueuedRead(kept, entry.msg)) kept.push(entry)
  return { kept, collapsed: entries.length - kept.length }
}
