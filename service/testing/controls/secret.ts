import { messagesOf } from '../../chat/messages.ts'
import type { Context } from '../../core/context.ts'
import { headOf } from '../../secret/identities.ts'
import { envelopeOf } from '../../secret/messages/envelopes.ts'
import { secretSeatBetween } from '../../secret/messages/threads.ts'
import { pendingResets } from '../../secret/rosters/pending-resets.ts'
import { landReset } from '../../secret/rosters/resets.ts'

export const secretControls = (ctx: Context) => ({
  /** The account's newest roster; undefined while it has no identity. */
  secretHead: (userId: string) => headOf(ctx, userId),
  /** All secret messages between the two, oldest first, each with every wrap. */
  secretThread: (userId: string, otherId: string) =>
    messagesOf(ctx, secretSeatBetween(userId, otherId).threadKey).map((message) => ({
      ...message,
      envelope: envelopeOf(ctx, message.id),
    })),
  pendingReset: (userId: string) => pendingResets(ctx).get(userId),
  /** As if its three days had passed. */
  landPendingReset(userId: string) {
    const reset = pendingResets(ctx).get(userId)
    if (!reset) throw new Error('no reset is pending')
    landReset(ctx, reset)
  },
})
