// A roster that was judged becomes the head: everything that hangs on the head follows, and everyone is told.
import type { RosterKeys } from '../../../shared/frames/index.ts'
import type { SignedRoster } from '../../../shared/secret/roster/types.ts'
import { endLogin } from '../../accounts/logins.ts'
import type { Context } from '../../core/context.ts'
import { type Caller, callersOf, sendTo } from '../../core/peers.ts'
import { related } from '../../friends/relations.ts'
import { activityOf, claimOf, forgetDevice, updateActivity } from '../devices.ts'
import { devicesOnlyIn, type Head, headOf, storeHead } from '../identities.ts'
import { moveBundles } from '../keys/bundles.ts'
import { moveBlob } from '../keys/recovery.ts'
import { moveSeals, pushSeals } from '../keys/seals.ts'
import { lastNoticeAt, type Notice, notify } from '../notices.ts'
import { sendStatus } from '../status.ts'
import { pendingResets } from './pending-resets.ts'

/**
 * Everything that one landing needs, already judged by the caller. `land` stores `head` and
 * `signed` together. `link`, `keys` and `blob` are absent when the write brought none.
 */
export interface Landing {
  head: Head
  signed: SignedRoster
  notices: Notice[]
  /** The connection and the device that wrote it; absent for a reset whose time has come. */
  writer?: { caller: Caller; sdId: string }
  link?: string
  keys?: RosterKeys
  blob?: string
  /** Removed devices whose logins end too. */
  revokeSdIds?: string[]
}

/**
 * Compares the two heads and forgets each device that only the old one lists. The session id is
 * read first, so the login to end is still known after the device is forgotten. A login ends only
 * if the writer named its device in `revokeSdIds` and it isn't the writer's own.
 */
function dropDevices(ctx: Context, before: Head | undefined, { head, revokeSdIds = [], writer }: Landing) {
  for (const { sdId } of devicesOnlyIn(before, head)) {
    const { sessionId } = activityOf(ctx, head.userId, sdId)
    forgetDevice(ctx, head.userId, sdId)
    if (sessionId && sessionId !== writer?.caller.sessionId && revokeSdIds.includes(sdId)) endLogin(ctx, sessionId)
  }
}

export function land(ctx: Context, landing: Landing): void {
  const { head, signed, link, keys, blob, writer } = landing
  const { userId, aikPub, epoch } = head
  // Must be read before `storeHead`: all later steps compare the old head with the new one, and
  // would see no difference afterwards.
  const before = headOf(ctx, userId)
  storeHead(ctx, head, signed, link)
  dropDevices(ctx, before, landing)
  moveSeals(ctx, before, head, keys?.seals ?? [])
  moveBundles(ctx, before, head, writer && keys && { ...keys, sdId: writer.sdId })
  moveBlob(ctx, head, blob)

  for (const told of [userId, ...related(ctx, userId, 'friend')]) {
    sendTo(ctx, told, { type: 'secret-roster-changed', userId, aikPub, epoch })
  }
  for (const notice of landing.notices) notify(ctx, userId, notice, writer?.caller)
  // Runs after the notices of this landing went out, so a device that was just added starts with
  // them, and all older ones, counted as noticed.
  for (const { sdId } of devicesOnlyIn(head, before)) {
    updateActivity(ctx, userId, sdId, { noticedUpTo: lastNoticeAt(ctx, userId) })
  }

  // A reset was asked of the identity that has just ended.
  const endsReset = epoch === 1 && pendingResets(ctx).has(userId)
  // Any landing at epoch 1 clears the waiting reset, whether it is that reset or another fresh
  // start. A later epoch leaves it waiting.
  if (endsReset) pendingResets(ctx).delete(userId)
  for (const caller of callersOf(ctx, userId)) {
    if (keys?.seals.some(({ sdId }) => sdId === claimOf(caller))) pushSeals(ctx, caller)
    // When a reset ends, every connection of the account gets a new status, the writer too. For a
    // first identity the writer is left out.
    if (endsReset || (!before && caller !== writer?.caller)) sendStatus(ctx, caller)
  }
}
