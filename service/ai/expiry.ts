import { DAY_MS } from '../../shared/days.ts'
import type { Context } from '../core/context.ts'
import { connectedIds } from '../core/peers.ts'
import { dropOldest, perService } from '../store/table.ts'
import { mayMessage, withdrawHeld } from './held.ts'
import { pushList } from './pushes.ts'
import { activity, consents, tokens } from './records.ts'

const ACTIVITY_LIFE_MS = 30 * DAY_MS

const timer = perService(() => ({ stop() {} }))

/**
 * Removes the tokens, held messages and activity whose time is up, and waits for what ends next. No timer runs while
 * nobody is connected, so this also runs at every greeting and before every request of a tool.
 */
export function dropExpired(ctx: Context): void {
  const now = ctx.clock.now()
  let next = Infinity
  const isOver = (end = Infinity) => {
    if (end > now) next = Math.min(next, end)
    return end <= now
  }

  for (const [id, token] of tokens(ctx)) {
    if (!isOver(token.expiresAt)) continue
    // What it could still send was written in time, and waits on.
    withdrawHeld(ctx, token.userId, (words, toUserId) => words.tokenId === id && !mayMessage(token, toUserId))
    tokens(ctx).delete(id)
    pushList(ctx, token.userId, 'tokens')
  }
  for (const [key, consent] of consents(ctx)) {
    if (!isOver(consent.dropsAt)) continue
    consents(ctx).set(key, { ...consent, waiting: [], dropsAt: undefined })
    pushList(ctx, consent.toUserId, 'permissions')
  }
  dropOldest(activity(ctx), ({ at }) => isOver(at + ACTIVITY_LIFE_MS))

  timer(ctx).stop()
  if (next === Infinity || connectedIds(ctx).size === 0) return
  timer(ctx).stop = ctx.clock.after(Math.min(next - now, DAY_MS), () => dropExpired(ctx))
}
