// Why an invite can't be used, in words, and the lockout after a timed kick.
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../days.ts'
import type { InviteInfo } from '../frames/index.ts'
import { plural } from '../text.ts'

/**
 * Each `ms` is a length of time, while the `until` and `lockedUntil` below are points in time
 * comparable with Date.now().
 */
export const KICK_LOCKOUT_PRESETS = [
  { label: '1 hour', ms: HOUR_MS },
  { label: '1 day', ms: DAY_MS },
  { label: '1 week', ms: 7 * DAY_MS },
  { label: '30 days', ms: 30 * DAY_MS },
] as const

/** For the card under a message. */
const INVITE_REJECT_TEXT = {
  invalid: 'Invalid invite',
  expired: 'This invite has expired',
  revoked: 'This invite was revoked',
  maxed: 'This invite has reached its use limit',
  full: 'This community is full',
  'already-member': "You're already a member",
  paused: 'Invites are paused',
  banned: "You're banned from this community",
  'locked-out': "You can't rejoin this community yet",
}

/**
 * Derived from the card texts. The sentences are a Record over it, so a reason can't be added to
 * one table and forgotten in the other.
 */
export type InviteRejectReason = keyof typeof INVITE_REJECT_TEXT

/** For the join dialog. */
const INVITE_REJECT_SENTENCE: Record<InviteRejectReason, string> = {
  invalid: 'This invite is invalid.',
  expired: 'This invite has expired.',
  revoked: 'This invite has been revoked.',
  maxed: 'This invite has reached its use limit.',
  full: 'This community is full.',
  'already-member': "You're already a member of this community.",
  paused: 'This community has paused its invites.',
  banned: "You're banned from this community.",
  'locked-out': "You were removed from this community and can't rejoin yet.",
}

/**
 * hasOwn rather than `in`, since 'toString' would otherwise pass as a reason through the object's
 * prototype.
 */
const isKnown = (reason: string): reason is InviteRejectReason => Object.hasOwn(INVITE_REJECT_TEXT, reason)
/**
 * A missing or unknown reason becomes 'invalid', so both text lookups find an entry.
 */
const knownReason = (reason = ''): InviteRejectReason => (isKnown(reason) ? reason : 'invalid')

/** Rounds up, so that it never promises less time than is left. */
export function lockoutRemainingText(until: number, now = Date.now()): string {
  // At least 1, even when `until` has already passed.
  const left = (unitMs: number) => Math.max(1, Math.ceil((until - now) / unitMs))
  // Compares the rounded count, so 59.5 minutes becomes 60 and moves on to "1 hour" instead of
  // reading "60 minutes".
  if (left(MINUTE_MS) < 60) return plural(left(MINUTE_MS), 'minute')
  // The same step up: 23.5 hours rounds to 24 and reads "1 day", and 25 hours reads "2 days".
  return left(HOUR_MS) < 24 ? plural(left(HOUR_MS), 'hour') : plural(left(DAY_MS), 'day')
}

/**
 * A lockout without an end time falls back to the fixed text.
 */
export const inviteRejectText = (reason?: string, lockedUntil?: number, now = Date.now()): string =>
  reason === 'locked-out' && lockedUntil !== undefined
    ? `You can rejoin in ${lockoutRemainingText(lockedUntil, now)}`
    : INVITE_REJECT_TEXT[knownReason(reason)]

export const inviteRejectSentence = (reason?: string, lockedUntil?: number, now = Date.now()): string =>
  reason === 'locked-out' && lockedUntil !== undefined
    ? `You were removed from this community. You can rejoin in ${lockoutRemainingText(lockedUntil, now)}.`
    : INVITE_REJECT_SENTENCE[knownReason(reason)]

/**
 * True from the very instant the lockout ends, when the texts above would still say "1 minute".
 * Without an end time it stays false.
 */
export const lockoutAnswerExpired = ({ reason, lockedUntil }: InviteInfo, now: number): boolean =>
  reason === 'locked-out' && lockedUntil !== undefined && now >= lockedUntil
