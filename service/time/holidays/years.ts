// Writing a calendar's rules out into days, and what that does to the people who follow it.
import type { HolidayCalendarsFrame, HolidayRecurrence, HolidayTemplateRule } from '../../../shared/frames/index.ts'
import { addCalendarDays } from '../../../shared/time/calendar-days.ts'
import {
  companyRuleDay,
  defaultTemplateRecurrence,
  isTemplateRecurrence,
} from '../../../shared/time/holidays/recurrence.ts'
import { byDay } from '../../../shared/time/hours/deviation-ranges.ts'
import { type Community, membersOf } from '../../communities/records.ts'
import { type Context, newId } from '../../core/context.ts'
import { companyToday, horizonOf, tellEveryone } from '../company.ts'
import { changesPrice, type Repricing, repricingsOf } from '../leave/reprice.ts'
import { holidaysFrom, personOf } from '../person.ts'
import { calendars, type HolidayCalendar, type HolidayDay, type HolidayRule, settingsOf } from '../records.ts'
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

export const listedRule = (
  id: string,
  { templateKey, name, type }: HolidayTemplateRule,
  recurrence: HolidayRecurrence = defaultTemplateRecurrence(type),
): HolidayRule => ({ id, name, listedName: name, source: 'template', templateType: type, templateKey, recurrence })

/**
 * The calendar's rule for a holiday of the country's list. Some have another text each year, and an update of the list
 * may change any, so the name counts too. But what has become a public holiday by law is a new one.
 */
const ruleFor = (rules: readonly HolidayRule[], { templateKey, name, type }: HolidayTemplateRule) =>
  rules.find((rule) => rule.templateKey === templateKey) ??
  rules.findLast(
    (rule) =>
      rule.source === 'template' &&
      (rule.listedName ?? rule.name) === name &&
      (type !== 'public' || rule.templateType === type),
  )

/**
 * Writes the days from `fromDay` on anew, with the rules that the country's list has added. Earlier days stay as they
 * were, and a day that stays keeps its overrides.
 */
export function writeOut(calendar: HolidayCalendar, fromDay: string, ruleId: () => string): HolidayCalendar {
  const { country, region, throughYear } = calendar
  const years = yearsFromTo(yearOf(fromDay), throughYear)
  const listed = country ? templateRules({ country, region }, years) : []
  const rules = [...calendar.rules]
  for (const each of listed) if (!ruleFor(rules, each)) rules.push(listedRule(ruleId(), each))

  const listedDays = listed.map((each) => ({ rule: ruleFor(rules, each), dayKeys: each.dayKeys }))
  const before = [...calendar.days]
  const days: HolidayDay[] = []
  for (const rule of rules) {
    const { id, name, recurrence } = rule
    const dayKeys = isTemplateRecurrence(recurrence)
      ? listedDays
          .flatMap((each) => (each.rule === rule ? each.dayKeys : []))
          .filter((day) => fallsIn(recurrence, yearOf(day)))
      : years.flatMap((year) => companyRuleDay(recurrence, year) ?? [])
    for (const dayKey of new Set(dayKeys.filter((day) => day >= fromDay))) {
      const at = before.findIndex((day) => day.dayKey === dayKey && (day.ruleId ?? id) === id)
      const [old] = at < 0 ? [] : before.splice(at, 1)
      days.push({ ...old, dayKey, ruleId: id, name: old?.renamed ? old.name : name })
    }
  }
  const earlier = calendar.days.filter(({ dayKey }) => dayKey < fromDay)
  return { ...calendar, rules, days: [...earlier, ...days].sort(byDay) }
}

export const withYear = (calendar: HolidayCalendar, year: number, ruleId: () => string): HolidayCalendar =>
  writeOut({ ...calendar, throughYear: year, heldYear: undefined }, `${year}-01-01`, ruleId)

/** A day is removed when it is so for all rules that fall on it. */
export const shownDay = (days: readonly HolidayDay[], dayKey: string): HolidayDay | undefined => {
  const rows = days.filter((day) => day.dayKey === dayKey)
  return rows.find(({ removed }) => !removed) ?? rows[0]
}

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
      rules: rules.map(({ templateKey: _, listedName: __, ...rule }) => rule),
    })),
    days: all.flatMap(({ id, days }) =>
      days
        .filter((day) => day === shownDay(days, day.dayKey))
        .map(({ dayKey, name, removed }) => ({ calendarId: id, dayKey, name, removed })),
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
      const grown = withYear(calendar, year, () => newId(ctx, 'hd'))
      const isHeld = repricingsWith(ctx, grown, settingsOf(ctx, company).defaultCalendarId).some(changesPrice)
      const reviewYear = grown.days.length > calendar.days.length ? year : calendar.reviewYear
      calendar = isHeld ? { ...calendar, heldYear: year } : { ...grown, reviewYear }
    }
    calendars.set(ctx, calendar.id, calendar)
  }
  if (due.length > 0) tellEveryone(ctx, community.id, calendarsFrame(ctx, company))
}
