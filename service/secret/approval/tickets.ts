// The ticket in a pairing code tells the approving device which login scanned it, and whether a second one did.
import { randomBytes } from 'node:crypto'
import { SECRET_PROVISION_TTL_MS, SECRET_SDID_BYTES } from '../../../shared/secret/limits.ts'
import { attemptLimit } from '../../core/attempts.ts'
import { id } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import type { Caller } from '../../core/peers.ts'
import { dropOldest, transientTable } from '../../store/table.ts'
import { claimOf } from '../devices.ts'
import { secretChatsOn } from '../switches.ts'

const tickets = transientTable<{ approver: Caller; expiresAt: number; redeemedBy?: string }>()
const requests = attemptLimit(10)

/**
 * All tickets live equally long, so the oldest are the first to expire.
 */
const dropExpired = (ctx: Context) => dropOldest(tickets(ctx), ({ expiresAt }) => expiresAt <= ctx.clock.now())

function issue(ctx: Context, caller: Caller) {
  const refuse = (refused: string) => caller.send({ type: 'secret-pair-ticket', refused })
  if (!secretChatsOn(ctx)) return refuse('disabled')
  if (!claimOf(caller)) return refuse('not-claimed')
  // Comes last, so requests refused for another reason don't use up the session's allowance.
  if (!requests.allows(ctx, caller.sessionId)) return refuse('rate-limited')
  dropExpired(ctx)
  const ticket = `p_${randomBytes(SECRET_SDID_BYTES).toString('base64url')}`
  tickets(ctx).set(ticket, { approver: caller, expiresAt: ctx.clock.now() + SECRET_PROVISION_TTL_MS })
  caller.send({ type: 'secret-pair-ticket', ticket })
}

/** The first login may redeem it again: its answer may have been lost. */
function redeem(ctx: Context, { userId, sessionId, send }: Caller, { ticket }: { ticket: string }) {
  const answer = (refused?: string) => send({ type: 'secret-pair-redeem-result', ticket, ok: !refused, refused })
  if (!secretChatsOn(ctx)) return answer('disabled')
  dropExpired(ctx)
  const entry = tickets(ctx).get(ticket)
  // An unknown ticket, one of another account and the approver's own login get the same answer,
  // which doesn't reveal whether the ticket exists.
  if (entry?.approver.userId !== userId || entry.approver.sessionId === sessionId) return answer('expired')
  // Returns before the notice, so a repeat doesn't tell the approver twice.
  if (entry.redeemedBy === sessionId) return answer()
  // Must be read before the next line, after which redeemedBy is set in any case. The first login
  // stays recorded: a second one gets 'used' and is reported as a conflict.
  const conflict = entry.redeemedBy !== undefined
  entry.redeemedBy ??= sessionId
  // The approver may have lost its claim since the ticket was issued. It then hears nothing, but
  // the redeemer is still answered.
  if (claimOf(entry.approver)) entry.approver.send({ type: 'secret-pair-redeemed', ticket, sessionId, conflict })
  answer(conflict ? 'used' : undefined)
}

export const TICKET_FRAMES = [on('secret-pair-ticket-req', {}, issue), on('secret-pair-redeem', { ticket: id }, redeem)]
