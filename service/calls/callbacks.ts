// A friend's wish to be called back. It waits until it is dismissed or fulfilled.
import { id } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import { areFriends } from '../friends/relations.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable, transientTable, updateRow } from '../store/table.ts'

const requests = storedTable<{ toUserId: string; fromUserId: string; at: number; told: boolean }>('callback-requests')
const requestsTo = groupIndex(requests, ({ toUserId }) => toUserId)

/** Those whose list has got shorter: a device that was away must hear even of an empty one. */
const shortened = transientTable<true>()

const keyOf = (toUserId: string, fromUserId: string) => `${toUserId}:${fromUserId}`

/** A request is fresh the first time that any device hears of it. */
function tell(ctx: Context, userId: string, devices = callersOf(ctx, userId)) {
  if (devices.length === 0) return
  const waiting = requestsTo(ctx, userId).filter(({ fromUserId }) => areFriends(ctx, userId, fromUserId))
  const fresh = waiting.flatMap(({ fromUserId, told }) => (told ? [] : fromUserId))
  for (const fromUserId of fresh) updateRow(requests(ctx), keyOf(userId, fromUserId), { told: true })
  const listed = waiting.map(({ fromUserId, at }) => ({ fromUserId, at }))
  for (const device of devices) device.send({ type: 'callback-requests', requests: listed, fresh })
}

export function dropCallbackRequest(ctx: Context, toUserId: string, fromUserId: string): void {
  if (!requests(ctx).has(keyOf(toUserId, fromUserId))) return
  requests(ctx).delete(keyOf(toUserId, fromUserId))
  shortened(ctx).set(toUserId, true)
  tell(ctx, toUserId)
}

/** Asking again renews the time, and doesn't alert the friend again. */
function ask(ctx: Context, { userId: fromUserId, send }: Caller, { toUserId }: { toUserId: string }) {
  if (!areFriends(ctx, fromUserId, toUserId)) return
  const key = keyOf(toUserId, fromUserId)
  requests(ctx).set(key, { toUserId, fromUserId, at: ctx.clock.now(), told: requests(ctx).get(key)?.told ?? false })
  send({ type: 'callback-request-sent', toUserId })
  tell(ctx, toUserId)
}

export const callbacks: Domain = {
  features: { callbackRequests: true },
  frames: [
    on('callback-request', { toUserId: id }, ask),
    on('callback-dismiss', { fromUserId: id }, (ctx, { userId }, { fromUserId }) =>
      dropCallbackRequest(ctx, userId, fromUserId),
    ),
  ],
  greet(ctx, caller) {
    const { userId } = caller
    if (requestsTo(ctx, userId).length > 0 || shortened(ctx).has(userId)) tell(ctx, userId, [caller])
  },
}
