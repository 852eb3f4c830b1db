// The past calls of two friends. Both report each call, and the two reports become one row.
import type { CallEvent, CallLogEntry } from '../../shared/frames/index.ts'
import { type Context, newId } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { orderedIndex } from '../store/indexes.ts'
import { storedTable, updateRow } from '../store/table.ts'

const MAX_SENT_CALLS = 200

/** `roomId` is absent once no further report can be about this call. */
const rows = storedTable<{ event: CallEvent; roomId?: string; weight: number }>('call-events')

const pairOf = (...userIds: [string, string]) => userIds.sort().join('-')

const rowsOf = orderedIndex(
  rows,
  ({ event }) => pairOf(event.callerId, event.calleeId),
  ({ event }) => event.ts,
)

const openRow = (ctx: Context, userId: string, otherId: string, roomId: string) =>
  rowsOf(ctx, pairOf(userId, otherId)).findLast((row) => row.roomId === roomId)

/** The newest ones, oldest first. */
export const callsBetween = (ctx: Context, userId: string, otherId: string): Frozen<CallEvent>[] =>
  rowsOf(ctx, pairOf(userId, otherId))
    .slice(-MAX_SENT_CALLS)
    .map(({ event }) => event)

/** The next report about this room starts a new row. */
export function closeCallRow(ctx: Context, userId: string, otherId: string, roomId: string): void {
  const row = openRow(ctx, userId, otherId, roomId)
  if (row) updateRow(rows(ctx), row.event.id, { roomId: undefined })
}

/** "answered" wins, then the callee's word. Of two equals the first stands: whoever left first knows the length. */
const weightOf = ({ outcome, direction }: CallLogEntry) =>
  outcome === 'answered' ? 2 : Number(direction === 'incoming')

/** Returns the call as it now stands, unless the report changed nothing. */
export function recordCall(ctx: Context, userId: string, report: CallLogEntry): CallEvent | undefined {
  const { withUserId, roomId, direction, kind, outcome } = report
  const held = openRow(ctx, userId, withUserId, roomId)
  const weight = weightOf(report)
  if (held && held.weight >= weight) return undefined
  const [callerId, calleeId] = direction === 'outgoing' ? [userId, withUserId] : [withUserId, userId]
  const call = held?.event ?? { id: newId(ctx, 'k'), ts: ctx.clock.now(), callerId, calleeId, kind }
  const event = {
    ...call,
    outcome,
    durationSec: outcome === 'answered' ? Math.max(0, Math.round(report.durationSec)) : 0,
  }
  rows(ctx).set(event.id, { event, roomId, weight })
  return event
}
