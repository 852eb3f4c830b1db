import { HOUR_MS } from '../../shared/days.ts'
import { type Context, newId } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import { pushList } from './pushes.ts'
import { activity, activityOf } from './records.ts'

/** Like actions that follow each other within this time are one entry. */
const FOLD_MS = HOUR_MS

export function logActivity(
  ctx: Context,
  by: { userId: string; tokenId: string; tokenName: string },
  kind: string,
  target?: string,
): void {
  const { userId, tokenId, tokenName } = by
  const at = ctx.clock.now()
  const last = activityOf(ctx, userId).findLast((entry) => entry.tokenId === tokenId)
  const folds = last?.kind === kind && last.target === target && at - last.at < FOLD_MS
  const id = folds ? last.id : newId(ctx, 'a')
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
    count: folds ? (last.count ?? 1) + 1 : undefined,
  })
  pushList(ctx, userId, 'activity')
}

export function deleteActivity(ctx: Context, { userId }: Caller, which: { entryId?: string; tokenId?: string }): void {
  for (const { id, tokenId } of activityOf(ctx, userId)) {
    if (id === which.entryId || tokenId === which.tokenId) activity(ctx).delete(id)
  }
  pushList(ctx, userId, 'activity')
}
