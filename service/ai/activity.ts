import { HOUR_MS } from '../../shared/days.ts'
import { type Context, newId } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import { pushList } from './pushes.ts'
import { activity, activityOf } from './records.ts'

/** Like actions within this time are one entry, whatever lies between: look-ups can't push a message out of the list. */
const FOLD_MS = HOUR_MS

export function logActivity(
  ctx: Context,
  by: { userId: string; tokenId: string; tokenName: string },
  kind: string,
  target?: string,
): void {
  const { userId, tokenId, tokenName } = by
  const at = ctx.clock.now()
  const like = activityOf(ctx, userId).findLast(
    (entry) => entry.tokenId === tokenId && entry.kind === kind && entry.target === target && at - entry.at < FOLD_MS,
  )
  const id = like?.id ?? newId(ctx, 'a')
  // Added anew, so that the table stays in the order of time.
  activity(ctx).delete(id)
  activity(ctx).set(id, {
    id,
    userId,
    tokenId,
    tokenName,
    kind,
    target,
    at,
    count: like && (like.count ?? 1) + 1,
  })
  pushList(ctx, userId, 'activity')
}

export function deleteActivity(ctx: Context, { userId }: Caller, which: { entryId?: string; tokenId?: string }): void {
  for (const { id, tokenId } of activityOf(ctx, userId)) {
    if (id === which.entryId || tokenId === which.tokenId) activity(ctx).delete(id)
  }
  pushList(ctx, userId, 'activity')
}
