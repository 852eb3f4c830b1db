import { type ByKey, without } from '../state/records.ts'

type LongTextEntry = {
  /** The message's conversation, so that the request can be sent again. */
  ref: string
  /** The version of the message that the entry is for; 0 for one never edited. */
  editedAt: number
} & ({ status: 'loading' | 'failed' } | { status: 'ready'; body: string })

export type LongTextStatus = LongTextEntry['status'] | 'idle'

/** The full texts of messages that arrive as a preview, by message id. */
export interface LongTextCache {
  entries: ByKey<LongTextEntry>
  /** Least recently written first. */
  order: readonly string[]
}

export const EMPTY_LONG_TEXT: LongTextCache = { entries: {}, order: [] }
const LONG_TEXT_CACHE_MAX = 20

function readyEntry(cache: LongTextCache, id: string) {
  const entry = cache.entries[id]
  return entry?.status === 'ready' ? entry : undefined
}

export const cachedVersionOf = (cache: LongTextCache, id: string): number | null =>
  readyEntry(cache, id)?.editedAt ?? null

/** Never the text of an older version than the message's. */
export function fullTextOf(cache: LongTextCache, id: string, editedAt = 0): string | null {
  const entry = readyEntry(cache, id)
  return entry && entry.editedAt >= editedAt ? entry.body : null
}

export function statusOf(cache: LongTextCache, id: string, editedAt = 0): LongTextStatus {
  const entry = cache.entries[id]
  return !entry || (entry.status === 'ready' && entry.editedAt < editedAt) ? 'idle' : entry.status
}

export function needsRequest(cache: LongTextCache, id: string, editedAt = 0): boolean {
  const status = statusOf(cache, id, editedAt)
  return status === 'idle' || status === 'failed'
}

/** Makes room by dropping the least recently written entries, but none that somebody waits for. */
function put(cache: LongTextCache, id: string, entry: LongTextEntry): LongTextCache {
  const others = cache.order.filter((other) => other !== id)
  const written: LongTextCache = { entries: { ...cache.entries, [id]: entry }, order: [...others, id] }
  const surplus = Math.max(0, written.order.length - LONG_TEXT_CACHE_MAX)
  const evictable = others.filter((other) => cache.entries[other]?.status !== 'loading')
  return evictable.slice(0, surplus).reduce(evicted, written)
}

export const evicted = (cache: LongTextCache, id: string): LongTextCache =>
  cache.entries[id]
    ? { entries: without(cache.entries, id), order: cache.order.filter((other) => other !== id) }
    : cache

export const requested = (cache: LongTextCache, ref: string, id: string, editedAt = 0): LongTextCache =>
  put(cache, id, { status: 'loading', ref, editedAt })

/** Takes a full text that is known on this device. */
export function seeded(cache: LongTextCache, ref: string, id: string, editedAt: number, body: string) {
  const holdsNewer = (cachedVersionOf(cache, id) ?? -Infinity) > editedAt
  return holdsNewer ? cache : put(cache, id, { status: 'ready', ref, editedAt, body })
}

/** An answer that nobody asked for is dropped; a late one still mends a failed fetch. */
export function received(cache: LongTextCache, answer: { messageId: string; body: string; editedAt?: number }) {
  const entry = cache.entries[answer.messageId]
  return entry ? seeded(cache, entry.ref, answer.messageId, answer.editedAt ?? 0, answer.body) : cache
}

export function failed(cache: LongTextCache, id: string): LongTextCache {
  const entry = cache.entries[id]
  return entry?.status === 'loading' ? put(cache, id, { ...entry, status: 'failed' }) : cache
}

export function edited(cache: LongTextCache, id: string, editedAt: number): LongTextCache {
  const entry = cache.entries[id]
  if (!entry || (entry.status !== 'failed' && entry.editedAt >= editedAt)) return cache
  return entry.status === 'loading' ? put(cache, id, { ...entry, editedAt }) : evicted(cache, id)
}
