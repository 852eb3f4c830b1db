import type { ChatMessage } from '../../../shared/frames/index.ts'
import type { ByKey } from '../state/records.ts'
import { filterKept, reconciled } from './identity.ts'

/** One unbroken run of a conversation, oldest first, each id once. */
export type Messages = readonly ChatMessage[]

/** With `before` a backward page, with `aroundId` a jump page, with neither the conversation's newest page. */
export interface HistoryPage {
  messages: Messages
  hasMore?: boolean
  hasMoreNewer?: boolean
  before?: number
  aroundId?: string
}

interface LoadedHistory {
  messages: Messages
  hasMore: boolean
  /** The list is a jumped window that stops short of the newest message. */
  hasMoreNewer: boolean
}

export interface HeldHistory extends Partial<LoadedHistory> {
  /** Times after which the server may hold messages that this client never saw. */
  cuts?: readonly number[]
  /** Messages up to this time were held before the connection came back; what became of them since is unknown. */
  staleUpTo?: number
  /** Messages up to this time stay only if the newest page holds them: an outage may have outdated the others. */
  replacedUpTo?: number
  /** The awaited jump page continues these messages. */
  onward?: boolean
}

const MAX_RESYNC_CUTS = 32

export const isNewestPage = (page: HistoryPage): boolean => page.before === undefined && page.aroundId === undefined

const oldestTs = (messages: Messages): number => messages.reduce((min, { ts }) => Math.min(min, ts), Infinity)
export const newestTs = (messages: Messages): number => messages.reduce((max, { ts }) => Math.max(max, ts), -Infinity)

const sortedByTs = (messages: Messages) => messages.toSorted((a, b) => a.ts - b.ts)

/** Of two copies of a message the second list's wins; among equal times the first list's order does. */
const mergedById = (first: Messages, second: Messages) =>
  sortedByTs([...new Map([...first, ...second].map((message) => [message.id, message])).values()])

/** What a newest page may be joined to. */
function withoutReplaced(held: HeldHistory, page: HistoryPage): HeldHistory {
  const { messages = [], replacedUpTo = -Infinity } = held
  const oldest = oldestTs(page.messages)
  const kept = filterKept(messages, ({ ts }) => ts > replacedUpTo || ts >= oldest)
  // With the oldest messages goes what was known of the older end.
  return { ...held, messages: kept, hasMore: kept === messages ? held.hasMore : undefined }
}

export function mergeHistoryPage(held: HeldHistory, page: HistoryPage): LoadedHistory {
  const merged = joined(isNewestPage(page) ? withoutReplaced(held, page) : held, page)
  return { ...merged, messages: reconciled(held.messages, merged.messages, (message) => message.id) }
}

function joined(held: HeldHistory, page: HistoryPage): LoadedHistory {
  const hasMore = page.hasMore ?? false
  if (page.aroundId !== undefined) {
    const oldest = oldestTs(page.messages)
    const continues = held.onward && oldest <= newestTs(held.messages ?? [])
    const earlier = (continues && held.messages?.filter(({ ts }) => ts < oldest)) || []
    return {
      messages: mergedById(earlier, page.messages),
      hasMore: earlier.length > 0 ? (held.hasMore ?? hasMore) : hasMore,
      hasMoreNewer: page.hasMoreNewer ?? false,
    }
  }
  if (page.before !== undefined) {
    const messages = mergedById(held.messages ?? [], page.messages)
    return { messages, hasMore, hasMoreNewer: held.hasMoreNewer ?? false }
  }

  const cut = gapCut(held.messages, page, held.cuts)
  if (cut !== null) return { messages: joinedAfterCut(held, page, cut), hasMore, hasMoreNewer: false }
  if (held.hasMoreNewer) return { messages: sortedByTs(page.messages), hasMore, hasMoreNewer: false }

  const alive = withoutDeleted(held, page)
  // With an outage before the first held message, what was known of the older end no longer holds.
  const startsAfterOutage = Math.min(...(held.cuts ?? [])) < oldestTs(alive)
  return {
    messages: mergedById(alive, page.messages),
    hasMore: nextHasMore(alive, page, startsAfterOutage ? undefined : held.hasMore),
    hasMoreNewer: false,
  }
}

function joinedAfterCut(held: HeldHistory, page: HistoryPage, cut: number): Messages {
  const { cuts = [] } = held
  // A list of cuts that is at its limit may have dropped some, so their gaps are unknown.
  const unbrokenAfter = cuts.length < MAX_RESYNC_CUTS ? cut : oldestTs(page.messages)
  // Only a copy from after every cut is as current as the page's: the others may have been changed during an outage.
  const currentAfter = Math.max(...cuts)
  const onPage = new Set(page.messages.map((message) => message.id))
  const kept = withoutDeleted(held, page).filter(({ id, ts }) => ts > (onPage.has(id) ? currentAfter : unbrokenAfter))
  return mergedById(page.messages, kept)
}

/** A newest page is complete, so a held message in its range that it lacks was deleted during an outage. */
function withoutDeleted({ messages = [], staleUpTo = -Infinity }: HeldHistory, page: HistoryPage): Messages {
  const onPage = new Set(page.messages.map((message) => message.id))
  const oldest = oldestTs(page.messages)
  const newest = newestTs(page.messages)
  const reachesBackTo = (ts: number) => ts > oldest || page.hasMore === false
  const insideSpan = (ts: number) => ts > oldest && ts < newest
  // Beyond the page's newest, only a stale message is surely gone: a live one may have overtaken the page.
  const shouldBeListed = (ts: number) => insideSpan(ts) || (ts <= staleUpTo && reachesBackTo(ts))
  return filterKept(messages, ({ id, ts }) => onPage.has(id) || !shouldBeListed(ts))
}

function nextHasMore(held: Messages | undefined, page: HistoryPage, current: boolean | undefined): boolean {
  const pageSays = page.hasMore ?? false
  const first = held?.[0]
  if (page.before !== undefined || !first) return pageSays
  const reachesOlderEnd = oldestTs(page.messages) <= first.ts
  return reachesOlderEnd ? pageSays : (current ?? pageSays)
}

/** The time up to which held messages can't be joined to a newest page without risking a hole. */
function gapCut(held: Messages | undefined, page: HistoryPage, cuts: readonly number[] = []): number | null {
  if (page.before !== undefined || page.messages.length === 0) return null
  const oldest = oldestTs(page.messages)
  const cut = Math.max(...cuts.filter((ts) => ts < oldest))
  return held?.some(({ ts }) => ts <= cut) ? cut : null
}

export function withCut(cuts: readonly number[] | undefined, ts: number): readonly number[] {
  if (cuts?.at(-1) === ts) return cuts
  const all = [...(cuts ?? []), ts]
  return all.length > MAX_RESYNC_CUTS ? all.toSpliced(1, all.length - MAX_RESYNC_CUTS) : all
}

/** Notes for every conversation where its held history ends: for an empty one, before all messages. */
export const pushResyncCut = (cuts: ByKey<readonly number[]>, held: ByKey<Messages>): ByKey<readonly number[]> =>
  Object.fromEntries(
    Object.entries(held).map(([key, messages]) => [key, withCut(cuts[key], Math.max(0, newestTs(messages)))]),
  )

export const newestHeld = (held: ByKey<Messages>): ByKey<number> =>
  Object.fromEntries(Object.entries(held).map(([key, messages]) => [key, Math.max(0, newestTs(messages))]))

/** The side items of a thread (calls, transfers) that belong between its loaded messages. */
export function inLoadedWindow<Item extends { ts: number }>(
  items: readonly Item[],
  oldest: number | null,
  hasMore: boolean,
  keep?: (item: Item) => boolean,
  newest?: number | null,
): readonly Item[] {
  const from = hasMore && oldest !== null ? oldest : -Infinity
  const to = newest ?? Infinity
  return filterKept(items, (item) => (item.ts >= from && item.ts <= to) || keep?.(item) === true)
}
