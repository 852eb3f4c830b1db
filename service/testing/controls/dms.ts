import type { ConversationSummary } from '../../../shared/frames/index.ts'
import { conversationList } from '../../chat/conversations.ts'
import type { Context } from '../../core/context.ts'
import { seatBetween } from '../../dms/dms.ts'
import { asSent } from './as-sent.ts'
import { type Extra, postAt, postManyAt, threadAt } from './seats.ts'

export const dmControls = (ctx: Context) => ({
  /** As if that person had sent it: whoever is connected receives it. */
  post: (fromId: string, toId: string, body: string, extra: Extra = {}) =>
    postAt(ctx, seatBetween(fromId, toId), { body, ...extra }),
  /** "message 1", "message 2" … unless `bodyOf` says otherwise. */
  postMany: (fromId: string, toId: string, count: number, bodyOf?: (number: number) => string) =>
    postManyAt(ctx, seatBetween(fromId, toId), count, bodyOf),
  /** All messages between the two, oldest first, as the viewer would receive them. */
  thread: (viewerId: string, otherId: string) => threadAt(ctx, seatBetween(viewerId, otherId)),
  conversations: (userId: string) => asSent<ConversationSummary[]>(conversationList(ctx, userId).conversations),
})
