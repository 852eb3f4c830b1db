// A connection proves that it is a listed device, and is then sent what waits for that device.
import { id, text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { on } from '../core/domain.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import { markDelivered } from '../dms/dms.ts'
import { sendWaiting, stopWaiting } from './approval/waiting.ts'
import { claimOf, noteClaim, signedClaim } from './devices.ts'
import { deviceIn, headOf } from './identities.ts'
import { pushSeals } from './keys/seals.ts'
import { secretSeatsOf, sendThreadsIfMissed } from './messages/threads.ts'
import { sendMissedNotices } from './notices.ts'
import { sendStatus } from './status.ts'
import { secretChatsOn } from './switches.ts'

/** The caller has checked the signature. */
export function acceptClaim(ctx: Context, caller: Caller, sdId: string): void {
  // Repeating the same claim sends nothing a second time.
  if (claimOf(caller) === sdId) return
  // Noted before the sends below, several of which get the connection without the sdId.
  noteClaim(ctx, caller, sdId)
  caller.send({ type: 'secret-claimed' })
  // A proven device needs no approval any more, so its hint is withdrawn from the others.
  stopWaiting(ctx, caller)
  sendThreadsIfMissed(ctx, caller)
  // Follows the sending of the threads, so nothing is marked delivered ahead of it.
  for (const seat of secretSeatsOf(ctx, caller.userId)) markDelivered(ctx, seat)
  sendMissedNotices(ctx, caller, sdId)
  pushSeals(ctx, caller)
  sendWaiting(ctx, caller)
  // Their lists of devices say which are online.
  for (const other of callersOf(ctx, caller.userId)) if (other !== caller && claimOf(other)) sendStatus(ctx, other)
}

/**
 * Undefined means accepted. The signature is checked against the key in the account's current
 * roster, not one from the frame, and it covers the session and its nonce, so it doesn't serve
 * another login.
 */
function refusalOf(ctx: Context, caller: Caller, sdId: string, sig: string): string | undefined {
  if (!secretChatsOn(ctx)) return 'disabled'
  if (claimOf(caller)) return 'already'
  const device = deviceIn(headOf(ctx, caller.userId), sdId)
  if (!device) return 'not-listed'
  return signedClaim(caller, device, sig) ? undefined : 'invalid'
}

export const CLAIM_FRAMES = [
  on('secret-device-claim', { sdId: id, sig: text }, (ctx, caller, { sdId, sig }) => {
    // Each claim gets one secret-claimed frame, either the refusal here or the confirmation from
    // acceptClaim.
    const refused = refusalOf(ctx, caller, sdId, sig)
    if (refused) caller.send({ type: 'secret-claimed', refused })
    else acceptClaim(ctx, caller, sdId)
  }),
]
