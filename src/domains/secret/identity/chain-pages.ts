import type { PinAsk } from '../../../../shared/secret/pins/types.ts'
import type { Generation, SyncCore } from './core.ts'

/** The most pages of one walk. */
export const MAX_PAGES = 64

/** An epoch means nothing without its key, and epoch 0 is the chain's start. */
export const askFrom = (aikPub?: string, epoch?: number): PinAsk => ({
  ...(aikPub && { aikPub }),
  ...(aikPub && epoch ? { sinceEpoch: epoch } : {}),
})

/**
 * Asks for one page of a chain; null when no answer comes. Pages don't say which request they answer, and one that
 * arrives twice reads as tampering. So for each account only one request may be out, and after one was given up,
 * another question goes first: the server answers in order, so a late page arrives before that answer and is dropped.
 */
export async function askPage(sync: SyncCore, gen: Generation, userId: string, ask: PinAsk) {
  if (gen.overdue.has(userId)) {
    if (!(await sync.replies.awaitReply({ type: 'secret-status-req' }, ['secret-status']))) return null
    gen.overdue.delete(userId)
  }
  if (!sync.live(gen)) return null
  const page = await sync.replies.awaitReply(
    { type: 'secret-roster-req', userId, ...ask },
    ['secret-roster', 'secret-roster-refused'],
    (frame) => frame.userId === userId,
  )
  if (!page) gen.overdue.add(userId)
  return sync.live(gen) ? page : null
}
