// The controls of communities act as the owner, who may do everything.
import { type Access, accessOf } from '../../communities/access.ts'
import { type Action, actorOf } from '../../communities/actors.ts'
import { communities } from '../../communities/records.ts'
import type { Context } from '../../core/context.ts'

export function must<Value>(value: Value | undefined, what: string): Value {
  if (value === undefined) throw new Error(`no such ${what}`)
  return value
}

export const ownerOf = (ctx: Context, communityId: string): Access =>
  must(accessOf(ctx, communityId, communities(ctx).get(communityId)?.ownerId ?? ''), 'community')

/** Throws where the owner's frame would be refused. */
export function asOwner<Fields>(ctx: Context, communityId: string, action: Action<Fields>, asked: Fields): void {
  const refusal = action(
    ctx,
    actorOf(ctx, ownerOf(ctx, communityId), () => {}),
    asked,
  )
  if (refusal) throw new Error(`refused as ${refusal}`)
}
