// The sign-ins that show an approval code, and the hint that the account's other devices get of them.
import { SECRET_PROVISION_TTL_MS } from '../../../shared/secret/limits.ts'
import { logins } from '../../accounts/logins.ts'
import type { Context } from '../../core/context.ts'
import { type Caller, callersOf } from '../../core/peers.ts'

interface Waiting {
  sdId?: string
  until: number
}

/**
 * Keyed by connection, so an entry can't outlive the connection it belongs to.
 */
const waiting = new WeakMap<Caller, Waiting>()

/**
 * Compares sessions, not connections: another connection of the same login is no sibling either.
 */
export const siblingsOf = (ctx: Context, caller: Caller): Caller[] =>
  callersOf(ctx, caller.userId).filter(({ sessionId }) => sessionId !== caller.sessionId)

/**
 * An entry past its time is treated as absent but stays in the map; at exactly `until` it is over.
 */
export function waitingOf(ctx: Context, caller: Caller): Waiting | undefined {
  const entry = waiting.get(caller)
  return entry && entry.until > ctx.clock.now() ? entry : undefined
}

function hint(ctx: Context, receiver: Caller, { sessionId, platform }: Caller, entry: Waiting) {
  receiver.send({
    type: 'secret-device-waiting',
    fromSession: sessionId,
    label: logins(ctx).get(sessionId)?.label,
    platform: platform === 'android' ? 'android' : 'desktop',
    ...entry,
  })
}

export function startWaiting(ctx: Context, caller: Caller, sdId: string | undefined): void {
  const entry = { sdId, until: ctx.clock.now() + SECRET_PROVISION_TTL_MS }
  // A repeated await replaces the entry and starts the time anew.
  waiting.set(caller, entry)
  for (const sibling of siblingsOf(ctx, caller)) hint(ctx, sibling, caller, entry)
}

/**
 * Reads the map directly, so an expired entry is withdrawn too. Callers needn't know whether
 * anyone was waiting.
 */
export function stopWaiting(ctx: Context, caller: Caller): void {
  const entry = waiting.get(caller)
  if (!entry) return
  waiting.delete(caller)
  // An `until` of 0 lies in the past and so tells the others that the waiting is over.
  for (const sibling of siblingsOf(ctx, caller)) hint(ctx, sibling, caller, { ...entry, until: 0 })
}

/** For a device that connected after the others were told. */
export function sendWaiting(ctx: Context, caller: Caller): void {
  for (const sibling of siblingsOf(ctx, caller)) {
    const entry = waitingOf(ctx, sibling)
    // The roles are swapped here: the caller receives the hint, and the sibling is its subject.
    if (entry) hint(ctx, caller, sibling, entry)
  }
}
