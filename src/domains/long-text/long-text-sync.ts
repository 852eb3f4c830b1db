import type { Clock } from '../../../shared/clock.ts'
import type { ServerFrame } from '../../../shared/frames/index.ts'
import {
  cachedVersionOf,
  edited,
  fullTextOf,
  type LongTextCache,
  type LongTextStatus,
  statusOf,
} from '../../ground/chat/long-text.ts'
import { type ByKey, withKey, without } from '../../ground/state/records.ts'
import { derived } from '../../ground/state/source.ts'
import { createStore } from '../../ground/state/store.ts'
import { restoreLastSubmits } from '../drafts/index.ts'
import { createFetches, type FetchLink } from './fetches.ts'

/** These are new functions after every change of the cache. `editedAt` is the message's own. */
interface CacheReaders {
  /** Never the text of an older version. */
  fullText(messageId: string, editedAt?: number): string | null
  status(messageId: string, editedAt?: number): LongTextStatus
  /** The `editedAt` of the cached text; 0 for a message that was never edited. */
  cachedVersion(messageId: string): number | null
}

/** `ref` names the message's conversation: "dm:<userId>", "group:<groupId>" or "chan:<channelId>". */
export interface LongTextApi extends CacheReaders {
  /** Starts a fetch, unless the text is cached or on its way. */
  request(ref: string, messageId: string, editedAt?: number): void
  /** Null when the fetch fails. */
  fetchFull(ref: string, messageId: string, editedAt?: number): Promise<string | null>
  /** Stores a full text that the caller already has. */
  seed(ref: string, messageId: string, editedAt: number, body: string): void
  /** Why the server refused an edit, by message id, until the row has shown it. */
  editRejections: ByKey<string>
  clearEditRejection(messageId: string): void
}

const NO_REJECTIONS: ByKey<string> = {}

const readersOf = (cache: LongTextCache): CacheReaders => ({
  fullText: (messageId, editedAt) => fullTextOf(cache, messageId, editedAt),
  status: (messageId, editedAt) => statusOf(cache, messageId, editedAt),
  cachedVersion: (messageId) => cachedVersionOf(cache, messageId),
})

/** The full texts of messages that arrive as a preview, and the edits that the server refused. */
export function createLongTextSync(link: () => FetchLink, clock: Clock) {
  const fetches = createFetches(link, clock)
  const { cache, request, fetchFull, seed } = fetches
  const rejections = createStore(NO_REJECTIONS)
  const readers = derived([cache], () => readersOf(cache.get()))

  const clearEditRejection = (messageId: string) => rejections.set(without(rejections.get(), messageId))

  function handle(frame: ServerFrame) {
    switch (frame.type) {
      case 'message-full':
        fetches.onAnswer(frame)
        break
      case 'message-full-unavailable':
        fetches.onUnavailable(frame)
        break
      case 'message-edit-rejected':
        rejections.set(withKey(rejections.get(), frame.messageId, frame.reason))
        break
      case 'dm-edited':
      case 'group-edited':
      case 'channel-edited':
        cache.set(edited(cache.get(), frame.messageId, frame.editedAt))
        break
      case 'dm-deleted':
      case 'group-deleted':
      case 'channel-deleted':
        fetches.onDeleted(frame.messageId)
        clearEditRejection(frame.messageId)
    }
  }

  return {
    state: derived([readers, rejections], () => ({ ...readers.get(), editRejections: rejections.get() })),
    actions: { request, fetchFull, seed, clearEditRejection },
    start: () => fetches.reset,
    handle,
    restoreOutbox: restoreLastSubmits,
    reset() {
      fetches.reset()
      rejections.set(NO_REJECTIONS)
    },
  }
}
