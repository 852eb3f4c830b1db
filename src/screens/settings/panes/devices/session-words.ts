/*
 * Supplies the wording and the order for a list of signed-in devices. The functions are pure: the
 * time comes in as `now`, so one render can give the same moment to all its rows. The two labels
 * that name a day share `dayPhrase`, while last activity is worded by `relativeSince`.
 */
import { DAY_MS, relativeSince, shortDate } from '../../../../../shared/days.ts'
import type { SessionRecord } from '../../../../../shared/frames/index.ts'

export const SIGN_OUT_OTHERS_HINT =
  'Signs out every other phone and computer straight away. Any AI tool you connected stops working too.'

export const BOTS_SURVIVE_SIGN_OUT =
  'Signing out everywhere else and changing your password don’t disconnect bots. That’s on purpose, so your own automations don’t stop mid-run.'

export const otherDevices = (count: number): string => `${count} other ${count === 1 ? 'device' : 'devices'}`

export const signOutOthersConfirm = (count: number, here: string): string =>
  `This signs out ${otherDevices(count)} straight away, and any AI tool you connected stops working. This ${here} stays signed in.`

/**
 * Each later test decides only when the earlier ones tie: current first, then online, then the
 * larger `lastUsed`. An online device with `lastUsed` 0 thus still comes before an offline one
 * used an hour ago. `toSorted` returns a new array, so the caller's list keeps its order.
 */
export const sortSessions = (sessions: readonly SessionRecord[]): SessionRecord[] =>
  sessions.toSorted(
    (a, b) => Number(b.current) - Number(a.current) || Number(b.online) - Number(a.online) || b.lastUsed - a.lastUsed,
  )

/** Counts periods of 24 hours, not calendar days. */
function dayPhrase(time: number, now: number): string {
  // A time ahead of `now`, as when two clocks disagree, is held at 0 and reads "today". Without
  // that it would give -1 and be worded as a date.
  const days = Math.floor(Math.max(0, now - time) / DAY_MS)
  // 23 hours give index 0, "today"; 25 hours give 1, "yesterday"; 48 hours give 2, which is past
  // the end of the array and so falls back to the date.
  return ['today', 'yesterday'][days] ?? `on ${shortDate(time)}`
}

export const sessionActivityLabel = ({ online, lastUsed }: SessionRecord, now: number): string =>
  online ? 'Active now' : relativeSince('Active', lastUsed, now)

export const sessionSignedInLabel = (time: number, now: number): string => `Signed in ${dayPhrase(time, now)}`

/**
 * A missing time gives null, so there is no label at all. The leading "on " is cut because it
 * would read "since on" before a date; "today" and "yesterday" pass unchanged.
 */
export const sessionMediaKeysLabel = ({ mediaKeysAt }: SessionRecord, now: number): string | null =>
  mediaKeysAt === undefined ? null : `Can open your pictures since ${dayPhrase(mediaKeysAt, now).replace(/^on /, '')}`
