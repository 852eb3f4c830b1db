// Contracts, and what changing one would do, in words.
import { isolate } from '../../../../shared/bidi.ts'
import type { HolidayCalendarsFrame, ScheduleBody, ScheduleImpactFrame } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import { weekBlockMinutes, weekMinutesRemaining } from '../../../../shared/time/hours/weeks.ts'
import { balanceChangeText } from '../../../../shared/time/leave/balance.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { namesList } from '../../../../shared/time/phrases.ts'
import { TIME_REFUSALS } from '../../../../shared/time/refusals.ts'

/**
 * `isolate` keeps a name written from right to left from reordering the words around it.
 */
export const companyDefault = (name: string): string => `${isolate(name)} (company default)`

/** Without an id, of the company's default. Undefined when the calendar can't be named. */
export function calendarLabel(frame: HolidayCalendarsFrame | undefined, calendarId?: string | null) {
  // Null and undefined both fall back to the default's id. Without a frame the whole chain stops,
  // so `frame.defaultCalendarId` isn't read.
  const name = frame?.calendars.find(({ id }) => id === (calendarId ?? frame.defaultCalendarId))?.name
  // The suffix tells how the calendar was reached, not which it is: the default asked for by its
  // own id is shown by name alone.
  return name && (calendarId ? isolate(name) : companyDefault(name))
}

export function contractSummary({ contractedWeeklyMinutes, blocks, zone }: ScheduleBody, holidays?: string): string {
  // `blocks` has one list for each day, and a day counts once however many blocks it holds: a
  // morning and an afternoon block on one day make one working day.
  const days = blocks.filter((day) => day.length > 0).length
  const placed = days === 0 ? 'nothing placed' : plural(days, 'working day')
  const summary = `${formatMinutes(contractedWeeklyMinutes)} a week · ${placed} · ${zone}`
  return holidays ? `${summary} · holidays: ${holidays}` : summary
}

export function weekTally({ blocks, contractedWeeklyMinutes }: ScheduleBody) {
  // Positive while hours are left to place, negative when too many are placed. With 40 hours
  // contracted and 38 placed, 120 minutes remain. Only exactly zero balances.
  const remaining = weekMinutesRemaining(blocks, contractedWeeklyMinutes)
  if (remaining === 0)
    return { balances: true, text: `${formatMinutes(weekBlockMinutes(blocks))} placed — the week balances.` }
  const what = remaining > 0 ? 'still to place' : 'over the contracted hours'
  return { balances: false, text: `${formatMinutes(remaining)} ${what}.` }
}

/**
 * Meant for at least one request; an empty list would read "0 approved leave requests".
 */
export function repriceSummary({ requests, years }: Pick<ScheduleImpactFrame, 'requests' | 'years'>): string {
  const what = requests.length === 1 ? 'an approved leave request' : `${requests.length} approved leave requests`
  return `This changes ${what}: ${balanceChangeText(years)}.`
}

/**
 * `needsLeave` may be absent, which counts as no. Without a request to re-price, the flag alone
 * asks for nobody.
 */
export const needsLeaveManager = ({ needsLeave, requests }: ScheduleImpactFrame): boolean =>
  needsLeave === true && requests.length > 0

export function needsLeaveText({ requests, applierIds = [] }: ScheduleImpactFrame, nameOf: (userId: string) => string) {
  const refusal = TIME_REFUSALS.contractRepriceNeedsLeave(requests.length)
  // An absent `applierIds` is treated as an empty list, and the refusal then stands without the
  // sentence on who can apply the change.
  return applierIds.length > 0 ? `${refusal} Who can: ${namesList(applierIds, nameOf)}.` : refusal
}

/** "2 days Ada planned themselves" */
export const resetDaysText = (count: number, name: string): string =>
  `${plural(count, 'day')} ${isolate(name)} planned themselves`
