import type { ChatMessage } from '../../../shared/frames/index.ts'
import { type ByKey, patched, withKey, without } from '../state/records.ts'
import {
  type HistoryPage,
  isNewestPage,
  type Messages,
  mergeHistoryPage,
  newestHeld,
  pushResyncCut,
  withCut,
} from './history.ts'
import { filterKept, reconciled } from './identity.ts'
import {
  applyPinnedDelta,
  applyPinsListDelta,
  applyReaction,
  changeMessage,
  findMessage,
  type ReactionChange,
} from './message-changes.ts'
import { pruneWhere } from './prune.ts'
import { requestStillPending, WAITER_TIMEOUT_MS } from './timing.ts'

/** What a chat slice holds of its conversations' messages, each map by conversation key. */
export interface Threads {
  messages: ByKey<Messages>
  /** A key is there once a history page has landed. */
  hasMore: ByKey<boolean>
  hasMoreNewer: ByKey<boolean>
  /** A key is there once the server has listed the conversation's pins. */
  pins: ByKey<Messages>
  /** The message that a screen asked to land on. */
  jumpTarget: ByKey<string>
  cuts: ByKey<readonly number[]>
  staleUpTo: ByKey<number>
  replacedUpTo: ByKey<number>
  /** The time of the last live message that was not added because of a jumped window. */
  passedUpTo: ByKey<number>
  /** `onward`: the page is to lengthen the jumped window, not to replace it. */
  jumps: ByKey<{ id: string; at: number; onward?: boolean }>
  olderRequests: ByKey<{ before: number; at: number }>
}

export const NO_THREADS: Threads = {
  messages: {},
  hasMore: {},
  hasMoreNewer: {},
  pins: {},
  jumpTarget: {},
  cuts: {},
  staleUpTo: {},
  replacedUpTo: {},
  passedUpTo: {},
  jumps: {},
  olderRequests: {},
}

const PAGE_LENGTH = 50 // as many messages as the server sends at once

const BEFORE_ALL_MESSAGES: readonly number[] = [0]

/** The thread shows a jumped window, to which live messages are not added. */
export const isParked = (threads: Threads, key: string): boolean => threads.hasMoreNewer[key] === true

/** The newest messages may be as they were before an outage. */
export const isStale = (threads: Threads, key: string): boolean => key in threads.staleUpTo && !isParked(threads, key)

export function isNewMessage(threads: Threads, key: string, { id, ts }: ChatMessage): boolean {
  if (isParked(threads, key) && ts <= (threads.passedUpTo[key] ?? -Infinity)) return false
  const held = threads.messages[key] ?? []
  const [first, last] = [held[0], held.at(-1)]
  if (!first || !last || ts > last.ts) return true
  // A resent message is answered with its first echo, which may be older than everything loaded.
  const belongsToOlderPage = ts < first.ts && threads.hasMore[key] === true
  return !belongsToOlderPage && !findMessage(held, id)
}

export function withNewMessage(threads: Threads, key: string, message: ChatMessage): Threads {
  if (isParked(threads, key)) return { ...threads, passedUpTo: withKey(threads.passedUpTo, key, message.ts) }
  const held = threads.messages[key] ?? []
  const place = held.findLastIndex(({ ts }) => ts <= message.ts) + 1
  return { ...threads, messages: withKey(threads.messages, key, held.toSpliced(place, 0, message)) }
}

/** A page that is no longer awaited was asked for another list; merging it would leave a gap. */
export function awaitsPage(threads: Threads, key: string, page: HistoryPage, now: number): boolean {
  if (page.before !== undefined) return threads.olderRequests[key]?.before === page.before
  if (page.aroundId === undefined) return true
  const jump = threads.jumps[key]
  if (jump?.onward && !isParked(threads, key)) return false
  return jump?.id === page.aroundId && requestStillPending(jump.at, now, WAITER_TIMEOUT_MS)
}

/** An outsider is answered with an empty page too, and once let in may find a history before the live messages. */
const cutsAfter = (page: HistoryPage, cuts: Threads['cuts'], key: string) =>
  page.messages.length === 0 ? withKey(cuts, key, BEFORE_ALL_MESSAGES) : without(cuts, key)

export function withPage(threads: Threads, key: string, page: HistoryPage): Threads {
  const merged = mergeHistoryPage(
    {
      messages: threads.messages[key],
      hasMore: threads.hasMore[key],
      hasMoreNewer: threads.hasMoreNewer[key],
      cuts: threads.cuts[key],
      staleUpTo: threads.staleUpTo[key],
      replacedUpTo: threads.replacedUpTo[key],
      onward: threads.jumps[key]?.onward,
    },
    page,
  )
  const isBackward = page.before !== undefined
  const isOnward = page.aroundId !== undefined && threads.jumps[key]?.onward === true
  // An older page on its way fits only while the list still starts where that page ends.
  const olderStillFits = !isBackward && threads.olderRequests[key]?.before === merged.messages[0]?.ts
  return patched(threads, {
    messages: withKey(threads.messages, key, merged.messages),
    hasMore: withKey(threads.hasMore, key, merged.hasMore),
    hasMoreNewer: withKey(threads.hasMoreNewer, key, merged.hasMoreNewer),
    cuts: isBackward ? threads.cuts : cutsAfter(page, threads.cuts, key),
    staleUpTo: isBackward || isOnward ? threads.staleUpTo : without(threads.staleUpTo, key),
    replacedUpTo: isNewestPage(page) ? without(threads.replacedUpTo, key) : threads.replacedUpTo,
    jumps: page.aroundId === undefined ? threads.jumps : without(threads.jumps, key),
    olderRequests: olderStillFits ? threads.olderRequests : without(threads.olderRequests, key),
  })
}

export const withResyncCuts = (threads: Threads): Threads => ({
  ...threads,
  cuts: pushResyncCut(threads.cuts, threads.messages),
})

export const withCutAt = (threads: Threads, key: string, ts: number): Threads =>
  patched(threads, { cuts: withKey(threads.cuts, key, withCut(threads.cuts[key], ts)) })

/**
 * The newest page is to take the place of what was held up to a time. Until it comes, the newest of that are shown; the
 * rest goes at once. What has come since then is current, and all of it stays.
 */
export function withReplaceable(threads: Threads, key: string, upTo: number): Threads {
  const { messages, hasMore, replacedUpTo, olderRequests } = threads
  const held = messages[key]
  if (!held) return threads
  const shownFrom = held.at(-PAGE_LENGTH)?.ts ?? -Infinity
  const shown = filterKept(held, ({ ts }) => ts > upTo || ts >= shownFrom)
  return patched(threads, {
    messages: withKey(messages, key, shown),
    hasMore: shown.length < held.length ? withKey(hasMore, key, true) : hasMore,
    replacedUpTo: withKey(replacedUpTo, key, upTo),
    olderRequests: without(olderRequests, key),
  })
}

export const reconnected = (threads: Threads, canJump: boolean): Threads => ({
  ...withResyncCuts(threads),
  staleUpTo: newestHeld(threads.messages),
  olderRequests: NO_THREADS.olderRequests,
  ...(!canJump && { hasMoreNewer: NO_THREADS.hasMoreNewer, jumps: NO_THREADS.jumps }),
})

export const prunedThreads = (threads: Threads, keep: (key: string) => boolean): Threads =>
  patched(threads, {
    messages: pruneWhere(threads.messages, keep),
    hasMore: pruneWhere(threads.hasMore, keep),
    hasMoreNewer: pruneWhere(threads.hasMoreNewer, keep),
    pins: pruneWhere(threads.pins, keep),
    jumpTarget: pruneWhere(threads.jumpTarget, keep),
    cuts: pruneWhere(threads.cuts, keep),
    staleUpTo: pruneWhere(threads.staleUpTo, keep),
    replacedUpTo: pruneWhere(threads.replacedUpTo, keep),
    passedUpTo: pruneWhere(threads.passedUpTo, keep),
    jumps: pruneWhere(threads.jumps, keep),
    olderRequests: pruneWhere(threads.olderRequests, keep),
  } satisfies Threads)

/** Changes a conversation's messages and their copies among its pins alike. */
export function withMessagesChanged(threads: Threads, key: string, change: (messages: Messages) => Messages): Threads {
  const changed = (lists: ByKey<Messages>) => (lists[key] ? withKey(lists, key, change(lists[key])) : lists)
  return patched(threads, { messages: changed(threads.messages), pins: changed(threads.pins) })
}

export const withReaction = (threads: Threads, key: string, change: ReactionChange & { messageId: string }): Threads =>
  withMessagesChanged(threads, key, (list) =>
    changeMessage(list, change.messageId, (message) => applyReaction(message, change)),
  )

interface PinChange {
  messageId: string
  userId: string
  pinned: boolean
  pinnedAt?: number
}

export function withPinChange(threads: Threads, key: string, { messageId, userId, pinned, pinnedAt }: PinChange) {
  const held = applyPinnedDelta(threads.messages[key], messageId, pinned, pinnedAt, userId)
  const listed = threads.pins[key]
  const pins = listed && applyPinsListDelta(listed, messageId, pinned, findMessage(held, messageId))
  return patched(threads, {
    messages: held ? withKey(threads.messages, key, held) : threads.messages,
    pins: pins ? withKey(threads.pins, key, pins) : threads.pins,
  })
}

export function withPins(threads: Threads, key: string, listed: Messages): Threads {
  const pins = reconciled(threads.pins[key], listed, (message) => message.id)
  return patched(threads, { pins: withKey(threads.pins, key, pins) })
}
