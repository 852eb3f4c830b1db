import type { ClientFrame } from '../../../shared/frames/index.ts'
import { isRecord } from '../../../shared/json.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { DEDUPE_ON_FLUSH_TYPES } from './frame-fates.ts'

export const MAX_OUTBOX = 50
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

const holdsFrame = (value: unknown): value is { msg: ClientFrame; queuedAt?: unknown } =>
  isRecord(value) && isRecord(value.msg) && typeof value.msg.type === 'string'

/** What holds no frame is left out. A frame without a usable time counts as very old, and so expires. */
export const readStoredOutbox = (stored: readonly unknown[]): OutboxEntry[] =>
  stored.filter(holdsFrame).map(({ msg, queuedAt }) => ({ msg, queuedAt: typeof queuedAt === 'number' ? queuedAt : 0 }))

export function splitExpiredOutbox(entries: readonly OutboxEntry[], now: number, ttlMs = OUTBOX_TTL_MS) {
  const isFresh = ({ queuedAt }: OutboxEntry) => now - queuedAt < ttlMs && now - queuedAt > -MAX_AHEAD_MS
  return { kept: entries.filter(isFresh), dropped: entries.filter((entry) => !isFresh(entry)) }
}

export function dropSupersededTeardown(entries: readonly OutboxEntry[], join: ClientFrame): readonly OutboxEntry[] {
  const rule = SUPERSEDED_TEARDOWN.find((candidate) => candidate.join === join.type)
  if (!rule) return entries
  const target = fieldsOf(join)[rule.target]
  const kept = entries.filter(({ msg }) => msg.type !== rule.leave || fieldsOf(msg)[rule.target] !== target)
  return kept.length === entries.length ? entries : kept
}

/** Equal for frames that ask the same. Fields that are `undefined` don't count: they wouldn't survive being stored. */
export function requestKey(frame: ClientFrame): string {
  const fields = Object.entries(frame).filter(([, value]) => value !== undefined)
  return JSON.stringify(fields.sort(([a], [b]) => (a < b ? -1 : 1)))
}

export function isQueuedRead(entries: readonly OutboxEntry[], frame: ClientFrame): boolean {
  if (!DEDUPE_ON_FLUSH_TYPES.has(frame.type)) return false
  const key = requestKey(frame)
  return entries.some(({ msg }) => msg.type === frame.type && requestKey(msg) === key)
}

export function dedupeOutbox(entries: readonly OutboxEntry[]) {
  const kept: OutboxEntry[] = []
  for (const entry of entries) if (!isQueuedRead(kept, entry.msg)) kept.push(entry)
  return { kept, collapsed: entries.length - kept.length }
}
