/*
 * Tells one connection how its account stands: the devices of the head with their activity, a
 * waiting reset, and whether recovery is set up. It only reads, so whoever changes this state
 * calls `sendStatus` afterwards for each connection concerned. Clients can also ask for it.
 */
import type { Context } from '../core/context.ts'
import { on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { activityOf, callersOfDevice } from './devices.ts'
import { headOf } from './identities.ts'
import { pendingResets } from './rosters/pending-resets.ts'

export function sendStatus(ctx: Context, caller: Caller): void {
  const { userId, sessionId } = caller
  const head = headOf(ctx, userId)
  const reset = pendingResets(ctx).get(userId)
  const devices = (head?.devices ?? []).map(({ sdId, addedEpoch }) => {
    const { lastClaimAt, speaksV2 = false } = activityOf(ctx, userId, sdId)
    return { sdId, addedEpoch, lastClaimAt, online: callersOfDevice(ctx, userId, sdId).length > 0, v2: speaksV2 }
  })
  // `mine` depends on the login that receives it, so a status can't be built once and sent to all.
  caller.send({
    type: 'secret-status',
    hasIdentity: head !== undefined,
    devices,
    pendingReset: reset && { resetId: reset.resetId, landsAt: reset.landsAt, mine: reset.sessionId === sessionId },
    recovery: head && { present: head.recovery !== null },
  })
}

export const STATUS_FRAMES = [on('secret-status-req', {}, sendStatus)]
