// What each write makes of a calendar. An edit stores nothing: it returns the changed calendar, or a refusal's text.
import type { HolidayRecurrence } from '../../../shared/frames/index.ts'
import { recurrenceRefusal } from '../../../shared/time/holidays/recurrence.ts'
import {
  MAX_HOLIDAY_CALENDARS_PER_COMMUNITY as MAX_CALENDARS,
  MAX_HOLIDAY_CALENDAR_NAME_LEN,
  MAX_HOLIDAY_NAME_LEN,
  MAX_HOLIDAY_RULES_PER_CALENDAR as MAX_RULES,
} from '../../../shared/time/limits.ts'
import { unreachable } from '../../../shared/unreachable.ts'
import { type Asked, nameOf } from '../../communities/actors.ts'
import { type Context, newId } from '../../core/context.ts'
import { badName } from '../checks.ts'
import { companyToday } from '../company.ts'
import { calendars, type HolidayCalendar, type HolidayRule } from '../records.ts'
import type { Colleague } from '../rights.ts'
import { isKnownPlace, templateRules } from './countries.ts'
import { lastYearNeeded, listedRule, shownDay, withYear, writeOut, yearOf, yearsFromTo } from './years.ts'

export const NO_CALENDAR = 'That holiday calendar no longer exists.'
export const NO_PLACE = 'There is no holiday list for that country or region.'
const NO_RULE = 'That holiday no longer exists.'

/**
 * A string is a refusal; callers tell the two apart by `typeof`.
 */
export type Edit<Fields> = (ctx: Context, actor: Colleague, asked: Fields) => HolidayCalendar | string

/**
 * Wraps a change to a stored calendar: finds it, or refuses, and hands over the company's today
 * and a maker of rule ids. The maker is a function, so an id is drawn when a rule is really added.
 */
const editing =
  <Fields>(
    change: (
      calendar: HolidayCalendar,
      asked: Fields,
      made: { today: string; ruleId(): string },
    ) => HolidayCalendar | string,
  ): Edit<Fields & { calendarId?: string }> =>
  (ctx, actor, asked) => {
    const calendar = calendars.find(ctx, actor, asked.calendarId ?? '')
    const made = { today: companyToday(ctx, actor.community), ruleId: () => newId(ctx, 'hd') }
    return calendar ? change(calendar, asked, made) : NO_CALENDAR
  }

/** Without the fields that a client may have added. */
function copyRecurrence(rule: HolidayRecurrence): HolidayRecurrence {
  // A new kind needs a case here and an entry in `FIELDS_OF_KIND`; without that entry its frames
  // are turned away before they get this far.
  switch (rule.kind) {
    case 'every':
    case 'never':
      return { kind: rule.kind }
    case 'everyN':
      return { kind: rule.kind, n: rule.n, fromYear: rule.fromYear }
    case 'fixed':
      return { kind: rule.kind, month: rule.month, day: rule.day }
    case 'nth':
      return { kind: rule.kind, month: rule.month, weekday: rule.weekday, n: rule.n }
    case 'once':
      return { kind: rule.kind, dayKey: rule.dayKey }
    default:
      return unreachable(rule)
  }
}

type CalendarSet = Asked<'holiday-calendar-set'>

/** A new calendar holds the whole of this year. */
const create: Edit<CalendarSet> = (ctx, actor, { country, region, choices = [], ...asked }) => {
  const name = nameOf(asked.name ?? '', MAX_HOLIDAY_CALENDAR_NAME_LEN)
  if (!name) return badName(MAX_HOLIDAY_CALENDAR_NAME_LEN)
  if (calendars.inCompany(ctx, actor).length >= MAX_CALENDARS)
    return `A company can have at most ${MAX_CALENDARS} calendars.`
  // A region without a country is refused as well; neither of them makes a calendar without a
  // country list.
  if (country === undefined ? region !== undefined : !isKnownPlace({ country, region })) return NO_PLACE
  const refusal = choices.map(({ recurrence }) => recurrenceRefusal(recurrence, 'template')).find(Boolean)
  if (refusal) return refusal

  const [thisYear, throughYear] = [yearOf(companyToday(ctx, actor.community)), lastYearNeeded(ctx, actor.community)]
  // `throughYear` may lie beyond next year. Rules that the list words anew for those later years
  // are added by `writeOut`, which first looks for a match by name, so a choice made here carries
  // over.
  const listed = country ? templateRules({ country, region }, yearsFromTo(thisYear, thisYear + 1)) : []
  const ruleId = () => newId(ctx, 'hd')
  const rules = listed.map((each) => {
    // A holiday without a choice gets the default for its type in `listedRule`. A choice whose key
    // isn't listed has no effect.
    const chosen = choices.find(({ templateKey }) => templateKey === each.templateKey)?.recurrence
    return listedRule(ruleId(), each, chosen && copyRecurrence(chosen))
  })
  const calendar = { id: newId(ctx, 'hc'), communityId: actor.communityId, name, country, region, rules, throughYear }
  // Starts on 1 January, where `setRule` and `deleteRule` start today and so leave past days
  // alone.
  return writeOut({ ...calendar, days: [] }, `${thisYear}-01-01`, ruleId)
}

/**
 * A country, region or choices sent for an existing calendar are not used.
 */
const update = editing<CalendarSet>((calendar, { markReviewed, writeHeldYear, ...asked }, { ruleId }) => {
  const name = nameOf(asked.name ?? calendar.name, MAX_HOLIDAY_CALENDAR_NAME_LEN)
  if (!name) return badName(MAX_HOLIDAY_CALENDAR_NAME_LEN)
  // Without `markReviewed` the year stays up for review.
  const next = { ...calendar, name, reviewYear: markReviewed ? undefined : calendar.reviewYear }
  // With 2029 held, this writes the days from 2029-01-01 and clears `heldYear`; earlier days stay.
  // If none is held, the flag does nothing.
  return writeHeldYear && calendar.heldYear ? withYear(next, calendar.heldYear, ruleId) : next
})

/**
 * An unknown id goes to `update` and is refused there, rather than making a new calendar.
 */
export const setCalendar: Edit<CalendarSet> = (ctx, actor, asked) =>
  (asked.calendarId === undefined ? create : update)(ctx, actor, asked)

export const overrideDay = editing<Asked<'holiday-day-override'>>((calendar, { dayKey, action, ...asked }) => {
  const day = shownDay(calendar.days, dayKey)
  if (!day) return NO_RULE
  const name = action === 'rename' ? nameOf(asked.name ?? '', MAX_HOLIDAY_NAME_LEN) : day.name
  if (!name) return badName(MAX_HOLIDAY_NAME_LEN)
  // Restoring sets the mark to `undefined`, not `false`.
  const removed = action === 'remove' || undefined
  // Several rules can fall on one day. A rename changes the row that is shown, and `renamed` makes
  // `writeOut` keep that name. Removing and restoring change all rows of the day, since one row
  // left unremoved would still make it a holiday.
  const days = calendar.days.map((each) => {
    if (action === 'rename') return each === day ? { ...each, name, renamed: true } : each
    return each.dayKey === dayKey ? { ...each, removed } : each
  })
  return { ...calendar, days }
})

export const setRule = editing<Asked<'holiday-rule-set'>>((calendar, asked, { today, ruleId }) => {
  const old = calendar.rules.find((rule) => rule.id === asked.ruleId)
  const name = nameOf(asked.name, MAX_HOLIDAY_NAME_LEN)
  // No id means a new rule, while an id that isn't found is a refusal.
  if (asked.ruleId !== undefined && !old) return NO_RULE
  if (!name) return badName(MAX_HOLIDAY_NAME_LEN)
  // A full calendar still lets its existing rules be changed.
  if (!old && calendar.rules.length >= MAX_RULES) return `A calendar can hold at most ${MAX_RULES} holidays.`
  const refusal = recurrenceRefusal(asked.recurrence, old?.source ?? 'company')
  if (refusal) return refusal

  // Keeps the old id, by which days keep their overrides, and the old `listedName`, by which a
  // renamed holiday is still matched to the country's list.
  const rule: HolidayRule = {
    ...(old ?? { id: ruleId(), source: 'company' }),
    name,
    recurrence: copyRecurrence(asked.recurrence),
  }
  const rules = old ? calendar.rules.map((each) => (each === old ? rule : each)) : [...calendar.rules, rule]
  return writeOut({ ...calendar, rules }, today, ruleId)
})

export const deleteRule = editing<Asked<'holiday-rule-delete'>>((calendar, asked, { today, ruleId }) => {
  const rule = calendar.rules.find(({ id }) => id === asked.ruleId)
  if (!rule) return NO_RULE
  // It would come back: `writeOut` adds a rule for every listed holiday that has none.
  if (rule.source === 'template') return 'A day from the country list cannot be deleted. Set it to “Never” instead.'
  // The rule's days before today stay, though their rule is gone.
  return writeOut({ ...calendar, rules: calendar.rules.filter((each) => each !== rule) }, today, ruleId)
})
