// The frames about sickness. Only the person and those who handle leave are ever sent one.
import type {
  ServerFrameOf,
  SickAllowanceDefault,
  SickBalance,
  SickReportRecord,
} from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { addCalendarDays } from '../../../shared/time/calendar-days.ts'
import { dayBlockMinutes } from '../../../shared/time/hours/blocks.ts'
import { leaveYearOfDay } from '../../../shared/time/leave/window.ts'
import { sumOf } from '../../../shared/time/numbers.ts'
import { POORTWACHTER_STEPS } from '../../../shared/time/sick.ts'
import { memberOf } from '../../communities/records.ts'
import type { Context } from '../../core/context.ts'
import { compareDays, daysIn, type Person, personOf, plannedHours, sickDaysOf, sickRange } from '../person.ts'
import { type SickReport, settingsOf, sickAllowances, sickReports } from '../records.ts'
import { keyOf, type OfCompany, type Who, whoOf } from '../tables.ts'

/** Either bit admits to the list of open reports. */
export const HANDLES_LEAVE = PERM.APPROVE_LEAVE | PERM.MANAGE_LEAVE

function recordOf(report: SickReport): SickReportRecord {
  const { id, userId, fromDay, expectedBackDay, recoveredDay, reportedBy, ackedBy } = report
  return { id, userId, fromDay, expectedBackDay, recoveredDay, reportedBy, ackedBy }
}

const newestFirst = (reports: SickReport[]) => reports.sort((a, b) => compareDays(b.fromDay, a.fromDay))

const minutesOn = (person: Person, days: string[]) =>
  sumOf(days, (day) => dayBlockMinutes(plannedHours(person, day) ?? []))

/** They are for a long sickness: none until the first is due, and none once the person is back. */
function stepsOf({ fromDay, recoveredDay, doneWeeks }: SickReport, today: string) {
  const steps = POORTWACHTER_STEPS.map(({ week }) => ({
    week,
    dueDay: addCalendarDays(fromDay, 7 * week),
    done: doneWeeks.includes(week),
  }))
  return !recoveredDay && steps.some(({ dueDay }) => dueDay <= today) ? steps : undefined
}

export const ownSickFrame = (ctx: Context, who: Who): ServerFrameOf<'sick-reports'> => ({
  type: 'sick-reports',
  communityId: who.communityId,
  scope: 'mine',
  reports: newestFirst(sickReports.of(ctx, who)).map(recordOf),
})

/** Those who are off sick today, the reader aside. */
export function openSickFrame(ctx: Context, { communityId, userId }: Who): ServerFrameOf<'sick-reports'> {
  const reports = newestFirst(sickReports.inCompany(ctx, { communityId })).flatMap((report) => {
    if (report.userId === userId || !memberOf(ctx, communityId, report.userId)) return []
    const { today } = personOf(ctx, report)
    return sickRange(report, today).toDay < today ? [] : { ...recordOf(report), steps: stepsOf(report, today) }
  })
  return { type: 'sick-reports', communityId, scope: 'open', reports }
}

export const sickHistoryFrame = (ctx: Context, person: Person): ServerFrameOf<'sick-member-reports'> => ({
  type: 'sick-member-reports',
  ...whoOf(person),
  reports: newestFirst(sickReports.of(ctx, person)).map((report) => ({
    ...recordOf(report),
    minutes: minutesOn(person, daysIn(sickRange(report, person.today))),
  })),
})

/** A year without a figure of its own keeps that of the latest year before it. */
export function sickDefaultOf(ctx: Context, company: OfCompany, leaveYear: string): SickAllowanceDefault {
  const [fromYear, minutes = null] =
    Object.entries(settingsOf(ctx, company).sickDefaults).findLast(([year]) => year <= leaveYear) ?? []
  return { minutes, fromYear }
}

export function sickBalanceOf(ctx: Context, person: Person, leaveYear: string): SickBalance {
  const own = sickAllowances.find(ctx, person, keyOf(person, leaveYear))
  const days = sickDaysOf(ctx, person).filter((day) => leaveYearOfDay(day) === leaveYear)
  return {
    usedMinutes: minutesOn(person, days),
    allowanceMinutes: (own ?? sickDefaultOf(ctx, person, leaveYear)).minutes,
    allowanceFrom: own ? 'member' : 'default',
  }
}
