// Deletes channel messages that are older than their community keeps them: at once when the period is shortened,
// before a member's connection is sent anything of them, and every hour while it stays open.
import { DAY_MS, HOUR_MS } from '../../shared/days.ts'
import { deleteMessagesBefore } from '../chat/messages.ts'
import { countsOf } from '../chat/sides.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { presentIn, sees } from './access.ts'
import { seatIn } from './chat.ts'
import { channelsOf, communities, membershipsOf } from './records.ts'

const sweeps = new WeakMap<Caller, () => void>()

export function prune(ctx: Context, communityId: string): void {
  const days = communities(ctx).get(communityId)?.channelRetentionDays
  if (!days) return
  const before = ctx.clock.now() - days * DAY_MS
  for (const channel of channelsOf(ctx, communityId)) {
    if (deleteMessagesBefore(ctx, channel.id, before) === 0) continue
    for (const reader of presentIn(ctx, communityId).filter((each) => sees(each, channel))) {
      const counts = countsOf(ctx, seatIn(reader, channel))
      sendTo(ctx, reader.userId, { type: 'channel-pruned', communityId, channelId: channel.id, before, ...counts })
    }
  }
}

export const retention: Domain = {
  greet(ctx, caller) {
    const sweep = () => {
      for (const { communityId } of membershipsOf(ctx, caller.userId)) prune(ctx, communityId)
    }
    sweep()
    sweeps.set(caller, ctx.clock.every(HOUR_MS, sweep))
  },
  farewell: (_, caller) => sweeps.get(caller)?.(),
}
