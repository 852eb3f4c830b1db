// What happened to an account's secret chats. Each device hears of it once, at once or at its next claim.
import type { SecretNotice, SecretNoticeKind } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import type { Frozen } from '../store/frozen.ts'
import { storedTable } from '../store/table.ts'
import { activityOf, claimOf, updateActivity } from './devices.ts'

const NOTICES_KEPT = 20 // as many as a client shows

export type Notice = SecretNotice & { kind: SecretNoticeKind }

type Entry = Frozen<{ notice: SecretNotice; at: number }>

const notices = storedTable<Entry[]>('secret-notices')
/** Of a connection without a claim: the times of the notices that it was sent or has caused. */
const heardUnclaimed = new WeakMap<Caller, number[]>()

export const lastNoticeAt = (ctx: Context, userId: string): number => notices(ctx).get(userId)?.at(-1)?.at ?? 0

/** To every connection of the account but the one that caused it. */
export function notify(ctx: Context, userId: string, notice: Notice, cause?: Caller): void {
  const entry = { notice, at: Math.max(ctx.clock.now(), lastNoticeAt(ctx, userId) + 1) }
  notices(ctx).set(userId, [...(notices(ctx).get(userId) ?? []), entry].slice(-NOTICES_KEPT))
  for (const caller of callersOf(ctx, userId)) {
    const sdId = claimOf(caller)
    if (sdId) updateActivity(ctx, userId, sdId, { noticedUpTo: entry.at })
    else heardUnclaimed.set(caller, [...(heardUnclaimed.get(caller) ?? []), entry.at].slice(-NOTICES_KEPT))
    if (caller !== cause) caller.send({ type: 'secret-notice', ...entry })
  }
}

export function sendMissedNotices(ctx: Context, caller: Caller, sdId: string): void {
  const { userId } = caller
  const { noticedUpTo } = activityOf(ctx, userId, sdId)
  const heard = heardUnclaimed.get(caller) ?? []
  const missed = (notices(ctx).get(userId) ?? []).filter(({ at }) => at > noticedUpTo && !heard.includes(at))
  for (const entry of missed) caller.send({ type: 'secret-notice', ...entry })
  updateActivity(ctx, userId, sdId, { noticedUpTo: lastNoticeAt(ctx, userId) })
}
