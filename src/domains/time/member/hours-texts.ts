/*
 * Turns the state of an hours change into the sentences and button labels that the member reads.
 * The functions keep no state and judge nothing about the plan itself: totals, windows and rest
 * gaps arrive already worked out. Where several conditions can hold at once, the first matching
 * test decides the text.
 */
import { plural } from '../../../../shared/text.ts'
import type { RestViolation } from '../../../../shared/time/hours/changes.ts'
import { MIN_DAILY_REST_MINUTES } from '../../../../shared/time/limits.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'

export const HOURS_NOT_CONFIRMED =
  'The server has not confirmed that change yet, and it may still arrive. Check what you have asked for before sending it again.'
export const SAME_DAY_ASK_WARNING = 'This is for today and still needs approval — nobody may see it before you leave.'

export function hoursTallyText(hasRealChange: boolean, net: number, moved: { days: number; movedMinutes: number }) {
  // Must come first: an untouched plan also has a net of 0 and would otherwise read as hours
  // placed differently.
  if (!hasRealChange) return 'Change the hours above, then send.'
  if (net < 0) return `${formatMinutes(net)} still to place.`
  if (net > 0) return `${formatMinutes(net)} more than you have taken from another day.`
  // Reached only with a real change and a net of 0, so what differs is where the hours sit, not
  // how many there are.
  if (moved.movedMinutes === 0) return 'The same hours, placed differently.'
  return `Balanced — ${formatMinutes(moved.movedMinutes)} moved across ${plural(moved.days, 'day')}.`
}

export const hoursLandedText = (direct: boolean): string =>
  direct ? 'Your hours are changed.' : 'Sent for approval. My time shows what becomes of it.'

export function hoursEditHint(member: { hasFlexDays: boolean; canManageOwnSchedule: boolean }): string {
  // Flexible days win over the right to manage one's own schedule, so a member with both reads the
  // flexible text.
  if (member.hasFlexDays)
    return 'Your hours are flexible: move them within a day yourself, inside your working rules. Moving hours to another day is asked for — every hour you take off one day has to land on another.'
  return member.canManageOwnSchedule
    ? 'Move hours between days. Every hour you take off one day has to land on another.'
    : 'Move hours between days, then send it for approval. Every hour you take off one day has to land on another — time you do not mean to work at all is leave, not a schedule change.'
}

/** Why the day that the editor was opened on can't be changed. */
export function startDayWhy(day: string, window: { firstDay: string; lastDay: string }, hasHours: boolean) {
  // Day keys compare as text, and both ends of the window are allowed. The window is tested before
  // the hours, so a day outside it gets that reason even if it has no schedule either.
  if (day < window.firstDay) return 'That day is before this week, so its hours can no longer be changed here.'
  if (day > window.lastDay) return 'That day is further ahead than hours can be planned yet.'
  return hasHours ? null : 'You have no working schedule on that day.'
}

export function hoursSubmitLabel({ pending, direct }: { pending: boolean; direct: boolean }): string {
  // While sending, the label is the same for both ways of changing hours.
  if (pending) return 'Sending…'
  return direct ? 'Apply the change' : 'Send for approval'
}

/**
 * Only a warning: judgeHours lists rest gaps apart from its errors and leaves them out of
 * `sendable`, which is why the text says that it can still be sent.
 */
export const restWarningText = ({ restMinutes, fromDay, toDay }: RestViolation, labelFor: (day: string) => string) =>
  `Only ${formatMinutes(restMinutes)} between ${labelFor(fromDay)} and ${labelFor(toDay)} — the usual minimum is ${MIN_DAILY_REST_MINUTES / 60} hours of rest. You can still send it.`
