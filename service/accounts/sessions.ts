// The list of a person's signed-in devices.
import type { SessionRecord } from '../../shared/frames/index.ts'
import { id } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import { deviceKeys } from '../media/keyring.ts'
import { endLogin, hasExpired, isConnected, lockOthersOut, loginsOf } from './logins.ts'

/**
 * Expired logins are left out. A connected device counts as used right now, whatever time its
 * login has stored. Without `currentId`, no record is marked as current.
 */
export const sessionRecords = (ctx: Context, userId: string, currentId?: string): SessionRecord[] =>
  loginsOf(ctx, userId)
    .filter((login) => !hasExpired(ctx, login))
    .map((login) => ({
      id: login.id,
      label: login.label,
      platform: login.platform,
      createdAt: login.createdAt,
      lastUsed: isConnected(ctx, login) ? ctx.clock.now() : login.lastUsed,
      online: isConnected(ctx, login),
      current: login.id === currentId,
      mediaKeysAt: deviceKeys(ctx).get(login.id)?.registeredAt,
    }))

const sendSessions = (ctx: Context, caller: Caller) =>
  caller.send({ type: 'sessions', sessions: sessionRecords(ctx, caller.userId, caller.sessionId) })

/**
 * Called after logins have ended, so that the devices still connected see the shorter list. Each
 * gets a list of its own, because `current` depends on who receives it.
 */
function tellRemaining(ctx: Context, userId: string) {
  for (const remaining of callersOf(ctx, userId)) sendSessions(ctx, remaining)
}

export const sessions: Domain = {
  frames: [
    on('sessions-req', {}, sendSessions),
    on('session-revoke', { sessionId: id }, (ctx, { userId }, { sessionId }) => {
      // The id comes from the client, so it must be among the caller's own logins. Another id ends
      // nothing, and the caller still gets the list.
      if (loginsOf(ctx, userId).some((login) => login.id === sessionId)) endLogin(ctx, sessionId)
      tellRemaining(ctx, userId)
    }),
    on('session-revoke-others', {}, (ctx, { userId, sessionId }) => {
      // The caller's own session is passed along as the one to keep.
      lockOthersOut(ctx, userId, sessionId)
      tellRemaining(ctx, userId)
    }),
  ],
}
