// Which connection speaks for which listed device. A login alone proves nothing here: a password can be stolen.
import { verifyClaim } from '../../shared/secret/roster/account-signatures.ts'
import type { RosterDevice } from '../../shared/secret/roster/types.ts'
import type { Context } from '../core/context.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import type { Frozen } from '../store/frozen.ts'
import { storedTable } from '../store/table.ts'

type DeviceActivity = Frozen<{
  lastClaimAt?: number
  /** The login of its last claim. */
  sessionId?: string
  speaksV2?: boolean
  /** The time of the newest notice that it needn't be sent. */
  noticedUpTo: number
}>

const activities = storedTable<DeviceActivity>('secret-device-activities')
const claims = new WeakMap<Caller, string>()

const keyOf = (userId: string, sdId: string) => `${userId}:${sdId}`

export const activityOf = (ctx: Context, userId: string, sdId: string): DeviceActivity =>
  activities(ctx).get(keyOf(userId, sdId)) ?? { noticedUpTo: 0 }

export const updateActivity = (ctx: Context, userId: string, sdId: string, fields: Partial<DeviceActivity>): void =>
  activities(ctx).set(keyOf(userId, sdId), { ...activityOf(ctx, userId, sdId), ...fields })

/** Always a device of the account's head: a removal ends the claim. */
export const claimOf = (caller: Caller): string | undefined => claims.get(caller)

export const callersOfDevice = (ctx: Context, userId: string, sdId: string): Caller[] =>
  callersOf(ctx, userId).filter((caller) => claimOf(caller) === sdId)

export const signedClaim = ({ userId, sessionId, secretNonce = '' }: Caller, device: RosterDevice, sig: string) =>
  verifyClaim(sig, device.edPub, userId, sessionId, device.sdId, secretNonce)

export function noteClaim(ctx: Context, caller: Caller, sdId: string): void {
  const { userId, sessionId, speaksSecretV2: speaksV2 } = caller
  claims.set(caller, sdId)
  updateActivity(ctx, userId, sdId, { lastClaimAt: ctx.clock.now(), sessionId, speaksV2 })
}

/** Its connections are told, or they would never claim the device that they become next. */
export function forgetDevice(ctx: Context, userId: string, sdId: string): void {
  activities(ctx).delete(keyOf(userId, sdId))
  for (const caller of callersOfDevice(ctx, userId, sdId)) {
    claims.delete(caller)
    caller.send({ type: 'secret-claimed', refused: 'not-listed' })
  }
}
