// Writing a calendar's rules out into days, and what that does to the people who follow it.
import type { HolidayCalendarsFrame, HolidayRecurrence } from '../../../shared/frames/index.ts'
import { addCalendarDays } from '../../../shared/time/calendar-days.ts'
import { companyRuleDay, isTemplateRecurrence } from '../../../shared/time/holidays/recurrence.ts'
import { byDay } from '../../../shared/time/hours/deviation-ranges.ts'
import { type Community, membersOf } from '../../communities/records.ts'
import type { Context } from '../../core/context.ts'
import { companyToday, horizonOf, tellEveryone } from '../company.ts'
import { changesPrice, type Repricing, repricingsOf } from '../leave/reprice.ts'
import { holidaysFrom, personOf } from '../person.ts'
import { calendars, type HolidayCalendar, settingsOf } from '../records.ts'
import type { OfCompany } from '../tables.ts'
import { templateRules } from './countries.ts'

export const yearOf = (dayKey: string): number => Number(dayKey.slice(0, 4))

export const yearsFromTo = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, at) => first + at)

/** Next year, or a later one when the company plans that far. */
export function lastYearNeeded(ctx: Context, community: Community): number {
  const today = companyToday(ctx, community)
  return Math.max(yearOf(today) + 1, yearOf(addCalendarDays(today, horizonOf(community))))
}

function fallsIn(recurrence: HolidayRecurrence, year: number): boolean {
  if (recurrence.kind !== 'everyN') return recurrence.kind === 'every'
  return year >= recurrence.fromYear && (year - recurrence.fromYear) % recurrence.n === 0
}

/** Writes the days from `fromDay` on anew. Earlier days stay as they were, and a day that stays keeps its overrides. */
export function writeOut(calendar: HolidayCalendar, fromDay: string): HolidayCalendar {
  const { country, region, rules, throughYear } = calendar
  const years = yearsFromTo(yearOf(fromDay), throughYear)
  const listed = country ? templateRules({ country, region }, years) : []
  const days = new Map(calendar.days.filter(({ dayKey }) => dayKey < fromDay).map((day) => [day.dayKey, day]))
  for (const { name, recurrence, templateKey } of rules) {
    const dayKeys = isTemplateRecurrence(recurrence)
      ? listed
          .find((rule) => rule.templateKey === templateKey)
          ?.dayKeys.filter((day) => fallsIn(recurrence, yearOf(day)))
      : years.flatMap((year) => companyRuleDay(recurrence, year) ?? [])
    for (const dayKey of dayKeys?.filter((day) => day >= fromDay && !days.has(day)) ?? []) {
      const old = calendar.days.find((day) => day.dayKey === dayKey)
      days.set(dayKey, old?.renamed ? old : { ...old, dayKey, name })
    }
  }
  return { ...calendar, days: [...days.values()].sort(byDay) }
}

export const withYear = (calendar: HolidayCalendar, year: number): HolidayCalendar =>
  writeOut({ ...calendar, throughYear: year, heldYear: undefined }, `${year}-01-01`)

/** The approved leave of all members, as it would be with this calendar stored. */
export function repricingsWith(ctx: Context, calendar: HolidayCalendar, defaultCalendarId: string | null): Repricing[] {
  const others = calendars.inCompany(ctx, calendar).filter(({ id }) => id !== calendar.id)
  const holidays = holidaysFrom([...others, calendar], defaultCalendarId)
  return membersOf(ctx, calendar.communityId).flatMap((member) =>
    repricingsOf(ctx, { ...personOf(ctx, member), ...holidays }),
  )
}

export function calendarsFrame(ctx: Context, company: OfCompany): HolidayCalendarsFrame {
  const all = calendars.inCompany(ctx, company)
  return {
    type: 'holiday-calendars',
    communityId: company.communityId,
    calendars: all.map(({ id, name, country, region, reviewYear, heldYear, rules }) => ({
      ...{ id, name, country, region, reviewYear, heldYear },
      rules: rules.map(({ templateKey: _, ...rule }) => rule),
    })),
    days: all.flatMap(({ id, days }) =>
      days.map(({ dayKey, name, removed }) => ({ calendarId: id, dayKey, name, removed })),
    ),
    defaultCalendarId: settingsOf(ctx, company).defaultCalendarId,
  }
}

/** Adds the years that have come into reach, for review. One that would re-price leave is held until someone confirms. */
export function addDueYears(ctx: Context, community: Community): void {
  const company = { communityId: community.id }
  const lastYear = lastYearNeeded(ctx, community)
  const isDue = ({ throughYear, heldYear }: HolidayCalendar) => throughYear < lastYear && heldYear === undefined
  const due = calendars.inCompany(ctx, company).filter(isDue)
  for (let calendar of due) {
    while (isDue(calendar)) {
      const year = calendar.throughYear + 1
      const grown = withYear(calendar, year)
      const isHeld = repricingsWith(ctx, grown, settingsOf(ctx, company).defaultCalendarId).some(changesPrice)
      const reviewYear = grown.days.length > calendar.days.length ? year : calendar.reviewYear
      calendar = isHeld ? { ...calendar, heldYear: year } : { ...grown, reviewYear }
    }
    calendars.set(ctx, calendar.id, calendar)
  }
  if (due.length > 0) tellEveryone(ctx, community.id, calendarsFrame(ctx, company))
}
