import type { ChatMessage, EditedFields, ReadMark, ServerFeatures } from '../../../shared/frames/index.ts'
import { type ByKey, withKey } from '../state/records.ts'
import { createStore } from '../state/store.ts'
import { type ChatKind, type ChatLink, createChat } from './chat.ts'
import { mentionsRecounted } from './counters.ts'
import type { HistoryPage } from './history.ts'
import { keptIfEqual } from './identity.ts'
import { editPingsMe, isMentionOf } from './mentions.ts'
import { findMessage } from './message-changes.ts'
import type { ChatEnvironment } from './pending-sends.ts'
import { pruneWhere } from './prune.ts'
import { createMemberTyping } from './typing.ts'

export interface MultiPartyLink extends ChatLink {
  blockedIdsRef: { readonly current: ReadonlySet<string> }
}

export interface MultiPartyKind extends ChatKind {
  /** A message, or an edit that adds a mention of oneself, that isn't seen and isn't from a blocked person. */
  notify(key: string, message: ChatMessage, mentionsMe: boolean): void
}

/** By conversation and then by member: the message time up to which that member has read. */
export type MemberReads = ByKey<ByKey<number>>

const NO_READS: MemberReads = {}

/**
 * What groups and channels add to a chat: typing marks and read marks for each member, and authors whom the person
 * has blocked, whose messages count as unread but never as a mention, and never notify.
 */
export function createMultiPartyChat(kind: MultiPartyKind, link: () => MultiPartyLink, environment: ChatEnvironment) {
  const chat = createChat(kind, link, environment)
  const typing = createMemberTyping(environment.clock)
  const reads = createStore(NO_READS)

  const isBlocked = ({ fromUserId }: ChatMessage) => link().blockedIdsRef.current.has(fromUserId)

  return {
    ...chat,
    typing,
    reads,

    onAuthOk: (features: ServerFeatures = {}) =>
      chat.onAuthOk({ echoesNonces: features.chatSendNonce === true, canJump: features.jumpToMessage === true }),

    onMessage(key: string, message: ChatMessage) {
      const mentionsMe = !isBlocked(message) && isMentionOf(message, link().selfIdRef.current)
      const isNews = chat.onMessage(key, message, mentionsMe)
      if (isNews && !isBlocked(message) && !chat.isViewed(key)) kind.notify(key, message, mentionsMe)
    },

    onPage(key: string, page: HistoryPage & { reads?: readonly ReadMark[] }) {
      chat.onPage(key, page)
      if (page.before !== undefined || !page.reads) return
      const marks = Object.fromEntries(page.reads.map(({ userId, upToTs }) => [userId, upToTs]))
      reads.update((held) => withKey(held, key, keptIfEqual(held[key], marks)))
    },

    onEdited(key: string, edit: EditedFields) {
      const { messageId, mentionUnread } = edit
      if (mentionUnread !== undefined) chat.reading.badges.update((held) => mentionsRecounted(held, key, mentionUnread))
      chat.onEdited(messageId, edit)
      const edited = findMessage(chat.threads.get().messages[key], messageId)
      if (!edited || isBlocked(edited) || chat.isViewed(key)) return
      if (editPingsMe(edit, edited.fromUserId, link().selfIdRef.current)) kind.notify(key, edited, true)
    },

    onReceipt(key: string, { userId, upToTs }: ReadMark) {
      const marks = reads.get()[key] ?? {}
      if (upToTs > (marks[userId] ?? 0)) reads.set(withKey(reads.get(), key, withKey(marks, userId, upToTs)))
    },

    /** Waiting sends stay, so that the person sees what became of them. */
    keepOnly(keep: (key: string) => boolean) {
      chat.keepOnly(keep)
      chat.reading.keepOnly(keep)
      typing.keepOnly(keep)
      reads.set(pruneWhere(reads.get(), keep))
    },

    /** Starts the timers; returns the function that stops them. */
    start() {
      const stop = chat.start()
      return () => {
        stop()
        typing.reset()
      }
    },

    reset() {
      chat.reset()
      typing.reset()
      reads.set(NO_READS)
    },
  }
}

export type MultiPartyChat = ReturnType<typeof createMultiPartyChat>
