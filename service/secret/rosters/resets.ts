// Anyone with the password can ask for a fresh start. It waits three days, in which the identity key can stop it.
import { SECRET_RESET_DELAY_MS } from '../../../shared/secret/limits.ts'
import { verifyResetCheck, verifyVeto } from '../../../shared/secret/roster/account-signatures.ts'
import type { SignedRoster } from '../../../shared/secret/roster/types.ts'
import { attemptLimit } from '../../core/attempts.ts'
import { id, optional, text } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { json, OK, post, type Reply, refusal } from '../../core/http.ts'
import { type Caller, callersOf } from '../../core/peers.ts'
import { newToken } from '../../core/secrets.ts'
import { perService } from '../../store/table.ts'
import { count } from '../checks.ts'
import { type Head, headOf } from '../identities.ts'
import { notify } from '../notices.ts'
import { sendStatus } from '../status.ts'
import { land } from './landing.ts'
import { type PendingReset, pendingResets } from './pending-resets.ts'

/**
 * How far the client's `ts` may lie from the server's clock, in either direction.
 */
const CHECK_WINDOW_MS = 5 * 60_000
const NO = json({ ok: false })

/**
 * One holder for each service, with the cancel function of the single timer that waits for the
 * next reset.
 */
const timer = perService<{ cancel?(): void }>(() => ({}))
const failedProofs = attemptLimit(20)

/**
 * Call it after the pending table has changed: `sendStatus` reads that table, so an earlier call
 * would send out the old state.
 */
function announce(ctx: Context, userId: string, kind: 'reset-requested' | 'reset-cancelled', cause?: Caller) {
  notify(ctx, userId, { kind }, cause)
  for (const caller of callersOf(ctx, userId)) sendStatus(ctx, caller)
}

/**
 * No writer and no keys are passed: the connection that asked may be long gone, so `land` treats
 * no connection as the author and moves no seals.
 */
export const landReset = (ctx: Context, { head, signed }: PendingReset): void =>
  land(ctx, { head, signed, notices: [{ kind: 'reset-landed', how: 'delayed' }] })

/** Lands what is due, also after a restart, and sets the timer for the next. */
export function landDueResets(ctx: Context): void {
  const now = ctx.clock.now()
  // Loops over a copy, because `land` deletes from the same table.
  for (const reset of [...pendingResets(ctx).values()]) if (reset.landsAt <= now) landReset(ctx, reset)
  // With nothing pending, `Math.min()` of no values gives Infinity, and no timer is set.
  const nextAt = Math.min(...[...pendingResets(ctx).values()].map(({ landsAt }) => landsAt))
  // The old timer goes first, so at most one is running however often this function is called.
  timer(ctx).cancel?.()
  timer(ctx).cancel = nextAt < Infinity ? ctx.clock.after(nextAt - now, () => landDueResets(ctx)) : undefined
}

/**
 * Keeps a fresh start for later instead of landing it. An account has at most one waiting. Asking
 * again with the same head returns the first `landsAt`, so a retry doesn't prolong the wait;
 * another head is answered with "pending".
 */
export function holdReset(ctx: Context, caller: Caller, head: Head, { roster, sig }: SignedRoster) {
  const { userId, sessionId } = caller
  const earlier = pendingResets(ctx).get(userId)
  if (earlier) return earlier.head.hash === head.hash ? { landsAt: earlier.landsAt } : 'pending'
  const landsAt = ctx.clock.now() + SECRET_RESET_DELAY_MS
  pendingResets(ctx).set(userId, { resetId: newToken(), landsAt, sessionId, head, signed: { roster, sig } })
  // The new entry is already in the table, so this call includes it when it sets the timer.
  landDueResets(ctx)
  announce(ctx, userId, 'reset-requested', caller)
  return { landsAt }
}

/** Only failures are counted, and only they are refused: whoever wants the reset must not be able to jam the veto. */
function withProof(
  ctx: Context,
  { token, userId }: { token?: string; userId: string },
  isSignedBy: (aikPub: string) => boolean,
  answer: (reset: PendingReset | undefined) => Reply,
): Reply {
  const { joinToken } = ctx.settings
  if (joinToken && token !== joinToken) return refusal(401, 'unauthorized')
  // Due resets land before the key is looked up. A veto that comes after the time is therefore
  // checked against the new identity key, and the old key no longer counts.
  landDueResets(ctx)
  const head = headOf(ctx, userId)
  if (head && isSignedBy(head.aikPub)) return answer(pendingResets(ctx).get(userId))
  // An account without an identity gets the same answer as a wrong signature, and both use up
  // attempts for that user id.
  return failedProofs.allows(ctx, userId) ? NO : refusal(429, 'rate-limited')
}

const PROOF = { token: optional(text), userId: id, sig: text }

export const RESET_ROUTES = [
  post('/secret/reset-veto', { ...PROOF, resetId: id }, (ctx, body) => {
    const { userId, resetId, sig } = body
    return withProof(
      ctx,
      body,
      (aikPub) => verifyVeto(sig, aikPub, userId, resetId),
      (reset) => {
        // The key that signed is still the account's, so that reset didn't land: this veto is a repeat.
        if (reset?.resetId !== resetId) return reset ? NO : OK
        // The order matters: once the entry is gone, `landDueResets` sets the timer for what
        // remains, and the status in `announce` no longer shows the reset.
        pendingResets(ctx).delete(userId)
        landDueResets(ctx)
        announce(ctx, userId, 'reset-cancelled')
        return OK
      },
    )
  }),
  post('/secret/reset-check', { ...PROOF, ts: count }, (ctx, body) => {
    const { userId, ts, sig } = body
    return withProof(
      ctx,
      body,
      (aikPub) => verifyResetCheck(sig, aikPub, userId, ts),
      (reset) => {
        const serverTime = ctx.clock.now()
        // The signature covers `ts`, so an old check can't be repeated for long. A client whose
        // clock is 6 minutes off is 360,000 ms away, beyond the 300,000 allowed, and gets the
        // server's time to sign anew.
        if (Math.abs(serverTime - ts) > CHECK_WINDOW_MS) return json({ ok: false, serverTime })
        return json({ ok: true, pending: reset && { resetId: reset.resetId, landsAt: reset.landsAt } })
      },
    )
  }),
]
