// Who is online. It follows from a person's open connections; only the time last seen is stored.
import { MAX_TIMER_MS } from '../../shared/clock.ts'
import { activeCustomStatus } from '../../shared/custom-status.ts'
import type { AdvertisedPresence, Presence } from '../../shared/frames/index.ts'
import { accountOf, updateAccount } from '../accounts/accounts.ts'
import { oneOf, optional, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { contactsOf } from './contacts.ts'

/** When a person's connections differ, the status that comes first here is shown. */
const PRECEDENCE = ['busy', 'online', 'away'] as const
const PHONES = ['android', 'ios']

/** A connection that has sent no status is online. */
const advertised = new WeakMap<Caller, { status: AdvertisedPresence; cancelEnd?: () => void }>()

/** For a viewer who may not see it. */
export const HIDDEN_PRESENCE: Presence = { status: 'offline' }

/**
 * Lets a new connection count as online before it has sent a frame.
 */
const statusOf = (caller: Caller) => advertised.get(caller)?.status ?? 'online'

export function presenceOf(ctx: Context, userId: string, viewerId: string): Presence {
  const account = accountOf(ctx, userId)
  const customStatus = activeCustomStatus(account.customStatus, ctx.clock.now())
  // Connections in the background count as absent, so a person with no others is shown as offline.
  const present = callersOf(ctx, userId).filter((caller) => statusOf(caller) !== 'background')
  // With a laptop that is away and a phone that is busy, the result is 'busy'.
  const status = PRECEDENCE.find((candidate) => present.some((caller) => statusOf(caller) === candidate))
  // Also true when nobody is present, but then there is no status and the value goes unused.
  const onlyOnPhones = present.every((caller) => PHONES.includes(caller.platform))
  if (status) return { status, mobile: onlyOnPhones || undefined, customStatus }
  // Whoever hides their own time last seen doesn't get anyone else's.
  const shared = account.shareLastSeen && accountOf(ctx, viewerId).shareLastSeen
  return { status: 'offline', lastSeen: shared ? account.lastSeen : undefined, customStatus }
}

export function announcePresence(ctx: Context, userId: string): void {
  // Worked out anew for each viewer, because the time last seen depends on the viewer's own
  // setting.
  for (const viewerId of contactsOf(ctx, userId)) {
    sendTo(ctx, viewerId, { type: 'presence', userId, ...presenceOf(ctx, userId, viewerId) })
  }
}

export function advertise(ctx: Context, caller: Caller, status: AdvertisedPresence, busyUntil?: number): void {
  // Infinity stands for no end. An end 1000 ms ahead starts a timer that returns the connection to
  // online; one already past gives zero or less, so online is stored at once. From `MAX_TIMER_MS`
  // on, no timer is set.
  const leftMs = status === 'busy' && busyUntil ? busyUntil - ctx.clock.now() : Infinity
  const endsInTime = leftMs > 0 && leftMs < MAX_TIMER_MS
  const cancelEnd = endsInTime ? ctx.clock.after(leftMs, () => advertise(ctx, caller, 'online')) : undefined
  // Otherwise the end of an earlier busy spell would cut short the status being set now.
  advertised.get(caller)?.cancelEnd?.()
  advertised.set(caller, { status: leftMs > 0 ? status : 'online', cancelEnd })
  announcePresence(ctx, caller.userId)
}

export const presence: Domain = {
  frames: [
    on(
      'set-presence',
      { status: oneOf(...PRECEDENCE, 'background'), busyUntil: optional(time) },
      (ctx, caller, frame) => advertise(ctx, caller, frame.status, frame.busyUntil),
    ),
  ],
  greet: (ctx, caller) => announcePresence(ctx, caller.userId),
  farewell(ctx, caller) {
    // Stops the timer from advertising a status for a connection that has closed.
    advertised.get(caller)?.cancelEnd?.()
    // Stored before the announcement, which reads it for viewers who may see it. Every closing
    // connection updates it, even while others stay open.
    updateAccount(ctx, caller.userId, { lastSeen: ctx.clock.now() })
    announcePresence(ctx, caller.userId)
  },
}
