// What an approver reads about a request for leave before deciding it.
import { isolate } from '../../../../shared/bidi.ts'
import type { LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import {
  calendarDaysOf,
  type DayRange,
  firstDaysOf,
  rangeHolds,
  rangesOverlap,
} from '../../../../shared/time/calendar-days.ts'
import { leaveTakenBlocks } from '../../../../shared/time/leave/pricing.ts'
import { MAX_LEAVE_REQUEST_DAYS } from '../../../../shared/time/limits.ts'
import { formatDayBlocks, formatMinutes } from '../../../../shared/time/minutes.ts'
import type { Roster } from '../../../domains/communities/index.ts'
import { leaveRequestSize, workedLeaveDays } from '../../../domains/time/index.ts'

export const LEAVE_COSTS_NOTHING = 'This request costs nothing — no worked day falls inside it.'

export function leaveDecideSummary(request: LeaveRequestRecord, typeName: string): string {
  const size = request.span
    ? `· ${leaveRequestSize(request)}`
    : `across ${plural(workedLeaveDays(request).length, 'day')}`
  return `${isolate(typeName)} · ${formatMinutes(request.minutes)} ${size}`
}

export const leaveDecideDays = (request: LeaveRequestRecord) =>
  workedLeaveDays(request).map((day) => ({
    dayKey: day.dayKey,
    text: `${formatDayBlocks(leaveTakenBlocks(day))} · ${formatMinutes(day.minutes)}`,
  }))

export function balanceAfterLine({ balanceAfter: years = [] }: LeaveRequestRecord): string | null {
  if (years.length === 0) return null
  const amounts = years.map(({ leaveYear, remainingMinutes }) => {
    const amount = remainingMinutes === null ? 'not set up' : formatMinutes(remainingMinutes)
    return years.length > 1 ? `${amount} (${leaveYear})` : amount
  })
  const over = years.some(({ remainingMinutes }) => (remainingMinutes ?? 0) < 0)
  return `Balance after this request: ${amounts.join(', ')}${over ? ' — more than they have' : ''}`
}

type Away = DayRange & { userId: string }

/** The first day on which most of the asker's department would be out; null when nobody else of it is. */
function departmentCoverage(request: Away, others: readonly Away[], roster: Roster) {
  const departmentOf = (userId: string) => roster[userId]?.position?.department
  const department = departmentOf(request.userId)
  if (!department) return null
  const colleagues = others.filter(({ userId }) => departmentOf(userId) === department)
  const { fromDay, toDay } = firstDaysOf(request, MAX_LEAVE_REQUEST_DAYS + 1)
  let worst = { day: fromDay, out: 0 }
  for (const day of calendarDaysOf(fromDay, toDay)) {
    const out = new Set(colleagues.filter((span) => rangeHolds(span, day)).map(({ userId }) => userId)).size
    if (out > worst.out) worst = { day, out }
  }
  const size = Object.keys(roster).filter((userId) => departmentOf(userId) === department).length
  return worst.out > 0 ? { department, size, outWithThis: worst.out + 1, day: worst.day } : null
}

interface OutFacts {
  request: Away
  out: readonly Away[]
  /** Whether `out` is complete for the request's days. Otherwise nothing is claimed. */
  covered: boolean
  roster?: Roster
  nameOf(userId: string): string
  labelFor(day: string): string
}

export function approverOutLines({ request, out, covered, roster, nameOf, labelFor }: OutFacts): string[] {
  if (!covered) return []
  const others = out.filter((span) => span.userId !== request.userId && rangesOverlap(span, request))
  const names = [...new Set(others.map(({ userId }) => isolate(nameOf(userId))))]
  const alsoOut = names.length > 0 ? `Also out then: ${names.join(', ')}.` : 'Nobody else is out then.'
  const coverage = roster && departmentCoverage(request, others, roster)
  if (!coverage) return [alsoOut]
  const { department, size, outWithThis, day } = coverage
  const who = outWithThis === size ? 'everyone' : `${outWithThis} of the ${size}`
  return [alsoOut, `With this, ${who} in ${isolate(department)} would be out on ${labelFor(day)}.`]
}
