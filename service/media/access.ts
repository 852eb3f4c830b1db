// Who may have an item: whoever may read its conversation now.
import { chatKinds, type Seat } from '../chat/kinds.ts'
import type { Context } from '../core/context.ts'
import { type Item, items } from './items.ts'
import { type DeviceKey, deviceKeysOf } from './keyring.ts'

/** `ref` may come from a client. */
export function seatByRef(ctx: Context, userId: string, ref: string): Seat | undefined {
  // For `dm:u2` the kind with the prefix `dm:` is found and asked for a seat at `u2`. An unknown
  // prefix gives undefined.
  const kind = chatKinds(ctx).find(({ refPrefix }) => ref.startsWith(refPrefix))
  return kind?.seatAt(ctx, userId, ref.slice(kind.refPrefix.length))
}

/**
 * Tries every kind, since the kind isn't passed in. Comparing the thread key at the end rejects a
 * seat that a kind found by misreading a key that isn't its own.
 */
export const seatInThread = (ctx: Context, userId: string, threadKey: string): Seat | undefined =>
  chatKinds(ctx)
    .map((kind) => kind.seatAt(ctx, userId, kind.convoIdOf(threadKey, userId)))
    .find((seat) => seat?.threadKey === threadKey)

export const mayAttach = ({ rights }: Seat): boolean => rights.includes('post') && rights.includes('attach')

export const readersAt = (ctx: Context, seat: Seat): string[] =>
  seat.kind.audienceOf(ctx, seat).map(({ userId }) => userId)

export const devicesAt = (ctx: Context, seat: Seat): DeviceKey[] =>
  readersAt(ctx, seat).flatMap((userId) => deviceKeysOf(ctx, userId))

export interface Reached {
  item: Item
  seat: Seat
}

/** An outsider can't tell an item from an id that doesn't exist. */
export function reach(ctx: Context, userId: string, mediaId: string): Reached | 'not-allowed' | 'deleted' {
  const item = items(ctx).get(mediaId)
  // An item that no message has claimed yet has no `messageId`, so nobody reaches it, not even its
  // sender.
  const seat = item?.messageId ? seatInThread(ctx, userId, item.threadKey) : undefined
  // Has to come before the check for deletion: only someone with a seat may learn that the item
  // existed.
  if (!item || !seat) return 'not-allowed'
  return item.deletedAt === undefined ? { item, seat } : 'deleted'
}
