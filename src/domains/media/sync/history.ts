import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import type { MediaLink } from './link.ts'
import { createWaiters } from './waiters.ts'

type MediaHistoryPage = Omit<ServerFrameOf<'media-history'>, 'type' | 'conversationRef'>

/** The pages of a conversation's attachments. */
export function createMediaHistory({ send, clock }: MediaLink) {
  const waiters = createWaiters<MediaHistoryPage | null>(clock, null)
  /** By conversation: the `before` that the awaited page repeats. */
  const cursors = new Map<string, number | undefined>()

  return {
    /** An older page is named by the time and id of the oldest message held. Null: no answer, or a newer request. */
    requestMediaHistory(conversationRef: string, before?: number, beforeId?: string) {
      const answer = waiters.waitAlone(conversationRef)
      cursors.set(conversationRef, beforeId ? before : undefined)
      const cursor = { ...(before !== undefined && { before }), ...(beforeId && { beforeId }) }
      send({ type: 'media-history-req', conversationRef, ...cursor })
      return answer
    },
    onPage({ type, conversationRef, ...page }: ServerFrameOf<'media-history'>) {
      if (page.before === cursors.get(conversationRef)) waiters.settle(conversationRef, page)
    },
    reset() {
      waiters.giveUpAll()
      cursors.clear()
    },
  }
}
