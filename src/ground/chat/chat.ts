import type { ChatMessage } from '../../../shared/frames/index.ts'
import { type ByKey, without } from '../state/records.ts'
import { createStore } from '../state/store.ts'
import { oneMoreUnread, prunedBadges, type ServerCounts } from './counters.ts'
import { type HistoryPage, type Messages, newestHeld } from './history.ts'
import { applyDeletion, applyEdit, findMessage, type MessageEdit } from './message-changes.ts'
import { createPaging, type PageCursor } from './paging.ts'
import type { SendKind } from './pending-outbox.ts'
import { type ChatEnvironment, createPendingSends, type SendLink } from './pending-sends.ts'
import { createReading } from './reading.ts'
import { hearServerTime } from './server-time.ts'
import {
  awaitsPage,
  isNewMessage,
  isParked,
  isStale,
  NO_THREADS,
  prunedThreads,
  reconnected,
  type Threads,
  withCutAt,
  withMessagesChanged,
  withNewMessage,
  withPage,
  withReplaceable,
  withResyncCuts,
} from './threads.ts'
import { createTypingMarks } from './typing.ts'

export interface ChatLink extends SendLink {
  selfIdRef: { readonly current: string | null }
  /** Whether the window has the focus; when absent it counts as focused. */
  isFocused?(): boolean
}

/** The frames in which one kind of conversation differs from the others. */
export interface ChatKind {
  sendType: SendKind
  requestPage(key: string, cursor?: PageCursor): void
  reportRead(key: string, upToTs: number): void
}

/**
 * What direct messages, groups and channels do alike: threads, waiting sends, counters and typing marks, each by
 * conversation key. A slice makes one and translates its own frames into these calls.
 */
export function createChat(kind: ChatKind, link: () => ChatLink, environment: ChatEnvironment) {
  const { clock } = environment
  const threads = createStore(NO_THREADS)
  const paging = createPaging(threads, clock, kind.requestPage)
  const pending = createPendingSends(kind.sendType, link, environment)
  const reading = createReading({
    isFocused: () => link().isFocused?.() ?? true,
    isParked: (key) => isParked(threads.get(), key),
    isLoaded: (key) => key in threads.get().messages && !isStale(threads.get(), key),
    reportRead: kind.reportRead,
  })
  const typing = createTypingMarks(clock)

  /** Up to when an outage may have outdated a conversation's messages. Without those that were opened since. */
  let heldOverOutage: ByKey<number> = {}

  /** Every conversation is looked through: one may quote a message without holding it. */
  function changeEverywhere(change: (messages: Messages) => Messages) {
    const { messages, pins } = threads.get()
    const changeIn = (held: Threads, key: string) => withMessagesChanged(held, key, change)
    threads.set(Object.keys({ ...messages, ...pins }).reduce(changeIn, threads.get()))
  }

  return {
    threads,
    paging,
    pending,
    reading,
    typing,
    isViewed: reading.isViewed,

    onAuthOk({ echoesNonces, canJump }: { echoesNonces: boolean; canJump: boolean }) {
      pending.onAuthOk(echoesNonces)
      threads.set(reconnected(threads.get(), canJump))
      heldOverOutage = newestHeld(threads.get().messages)
      const open = reading.openKey()
      // The newest page would take away the old messages that someone is reading after a jump.
      if (open !== null && !isParked(threads.get(), open)) paging.requestHistory(open)
    },

    /** Asks for the newest page. Older messages that an outage may have outdated go, unless someone is reading them. */
    openHistory(key: string) {
      const upTo = heldOverOutage[key]
      if (upTo !== undefined && link().isLive() && !reading.isActive(key)) {
        heldOverOutage = without(heldOverOutage, key)
        threads.update((held) => withReplaceable(held, key, upTo))
      }
      paging.requestHistory(key)
    },

    onServerCounts(listed: readonly ServerCounts[]) {
      threads.update(withResyncCuts)
      reading.onServerCounts(listed)
    },

    /** Returns whether the message is news: someone else's message that wasn't here before. */
    onMessage(key: string, message: ChatMessage, mentionsMe: boolean): boolean {
      const parked = isParked(threads.get(), key)
      const mayPrecedeGap = pending.predatesConnection(key, message.clientNonce)
      if (!mayPrecedeGap) hearServerTime(message.ts, clock.now())
      pending.onEcho(key, message, parked)
      if (!isNewMessage(threads.get(), key, message)) return false

      const appended = withNewMessage(threads.get(), key, message)
      threads.set(mayPrecedeGap ? withCutAt(appended, key, message.ts) : appended)
      if (message.fromUserId === link().selfIdRef.current) {
        if (parked) paging.returnToPresent(key)
        return false
      }
      if (!reading.isReadAlong(key)) reading.badges.update((badges) => oneMoreUnread(badges, key, mentionsMe))
      return true
    },

    onPage(key: string, page: HistoryPage) {
      if (!awaitsPage(threads.get(), key, page, clock.monotonic())) return
      threads.set(withPage(threads.get(), key, page))
      pending.onHistory(key, threads.get().messages[key] ?? [], page)
      // Reading on has led to the present from messages that were held over an outage.
      if (page.aroundId !== undefined && isStale(threads.get(), key)) paging.requestHistory(key)
    },

    messageOf: (messageId: string) =>
      Object.values(threads.get().messages).flatMap((held) => findMessage(held, messageId) ?? [])[0],

    onEdited: (messageId: string, edit: MessageEdit) => changeEverywhere((list) => applyEdit(list, messageId, edit)),

    onDeleted(messageId: string) {
      pending.onDeleted(messageId)
      changeEverywhere((list) => applyDeletion(list, messageId))
    },

    /** Waiting sends stay, so that the person sees what became of them. */
    keepOnly(keep: (key: string) => boolean) {
      threads.set(prunedThreads(threads.get(), keep))
      reading.badges.update((badges) => prunedBadges(badges, keep))
    },

    /** Starts the timers; returns the function that stops them. */
    start() {
      const stopSweep = pending.start()
      return () => {
        stopSweep()
        typing.reset()
      }
    },

    reset() {
      threads.set(NO_THREADS)
      heldOverOutage = {}
      pending.reset()
      reading.reset()
      typing.reset()
    },
  }
}

export type Chat = ReturnType<typeof createChat>
