import type { ClientFrame } from '../../../shared/frames/index.ts'
import { queuedFrame } from '../../../shared/frames/queued.ts'
import { flag, optional, orElse, recordOf, time, UNSOUND } from '../../../shared/frames/readers.ts'
import { isRecord } from '../../../shared/json.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { DEDUPE_ON_FLUSH_TYPES, fateOf } from './frame-fates.ts'
import { namedIn } from './revision.ts'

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

/** The stamp for a new entry behind `held`. Entries are ordered by their stamps, which a clock set back must not upset. */
export const nextStamp = (held: readonly { queuedAt: number }[], now: number): number =>
  Math.max(now, ...held.map(({ queuedAt }) => queuedAt + 1))

/** A frame without a usable time counts as very old, and so expires. */
const storedEntry = recordOf<Omit<OutboxEntry, 'lost'>>({
  msg: queuedFrame,
  queuedAt: orElse(time, 0),
  written: optional(flag),
  // Earlier versions stored one record in place of the list.
  before: optional((value) => (value === undefined ? UNSOUND : [value].flat().filter(isRecord))),
})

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

/** Of those that this run made or adopted. A clock that is put right expires none: `now` is a `steadyTime`. */
export const expiredHeld = (entries: readonly OutboxEntry[], now: number): OutboxEntry[] =>
  entries.filter(({ queuedAt }) => now - queuedAt >= OUTBOX_TTL_MS)

/** Whether `older` is the leave that this join supersedes. */
export const isSupersededTeardown = (older: ClientFrame, join: ClientFrame): boolean =>
  SUPERSEDED_TEARDOWN.some(
    (rule) =>
      rule.join === join.type &&
      rule.leave === older.type &&
      fieldsOf(older)[rule.target] === fieldsOf(join)[rule.target],
  )

/** Equal for frames that ask the same. */
const requestKey = (frame: ClientFrame): string =>
  JSON.stringify(Object.entries(namedIn(fieldsOf(frame))).sort(([a], [b]) => (a < b ? -1 : 1)))

export function isQueuedOnce(entries: readonly OutboxEntry[], frame: ClientFrame): boolean {
  if (!DEDUPE_ON_FLUSH_TYPES.has(frame.type)) return false
  const key = requestKey(frame)
  return entries.some(({ msg }) => msg.type === frame.type && requestKey(msg) === key)
}

/** Whether `frame` makes up for an older one, as a second edit of a message does for the first. */
export function replaces(frame: ClientFrame, older: ClientFrame): boolean {
  const { newestOf, undoes } = fateOf(frame)
  if (newestOf === undefined || (older.type !== frame.type && older.type !== undoes)) return false
  const value = fieldsOf(frame)[newestOf]
  return value !== undefined && fieldsOf(older)[newestOf] === value
}

/** Whether `frame` says something to the readers that `decision` chooses. */
export function isMeantFor(decision: ClientFrame, frame: ClientFrame): boolean {
  const { action } = fateOf(frame)
  const [place, words] = [fieldsOf(decision), fieldsOf(frame)]
  if ((action !== 'messages' && action !== 'edits') || place.communityId !== words.communityId) return false
  return place.channelId === undefined || place.channelId === words.channelId
}

/** Of too many, reads, read marks, mutes and what `isSpare` accepts go first, and then the oldest. */
export function splitOverflow(entries: readonly OutboxEntry[], isSpare = (_entry: OutboxEntry) => false) {
  const givesWay = (entry: OutboxEntry) => fateOf(entry.msg).givesWay === true || isSpare(entry)
  const inOrder = [...entries.filter(givesWay), ...entries.filter((entry) => !givesWay(entry))]
  const dropped = new Set(inOrder.slice(0, -MAX_OUTBOX))
  return { kept: entries.filter((entry) => !dropped.has(entry)), dropped: [...dropped] }
}

export function dedupeOutbox(entries: readonly OutboxEntry[]) {
  const kept: OutboxEntry[] = []
  for (const entry of entries) if (!isQueuedOnce(kept, entry.msg)) kept.push(entry)
  return { kept, collapsed: entries.length - kept.length }
}
