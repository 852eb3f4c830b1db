// Holiday calendars: their rules, and the days that the server writes out from them.
import { isRecord } from '../json.ts'
import {
  amount,
  type FramesOf,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Reader,
  recordOf,
  text,
  UNSOUND,
  uniqueListOf,
} from './readers.ts'
import { calendarDay, type InCompany, signed } from './time-readers.ts'
import { yearImpacts } from './time-schedules.ts'

/** In which years a day of the country's list is a holiday. */
export type TemplateRecurrence = { kind: 'every' } | { kind: 'everyN'; n: number; fromYear: number } | { kind: 'never' }

/** When a company's own day falls. Months count from 1, weekdays from Sunday as 0, and an `n` of -1 is the last. */
export type CompanyRecurrence =
  | { kind: 'fixed'; month: number; day: number }
  | { kind: 'nth'; month: number; weekday: number; n: number }
  | { kind: 'once'; dayKey: string }

export type HolidayRecurrence = TemplateRecurrence | CompanyRecurrence

const RECURRENCES = new Map<unknown, Reader<HolidayRecurrence>>([
  ['every', recordOf({ kind: oneOf('every') })],
  ['everyN', recordOf({ kind: oneOf('everyN'), n: amount, fromYear: amount })],
  ['never', recordOf({ kind: oneOf('never') })],
  ['fixed', recordOf({ kind: oneOf('fixed'), month: amount, day: amount })],
  ['nth', recordOf({ kind: oneOf('nth'), month: amount, weekday: amount, n: signed })],
  ['once', recordOf({ kind: oneOf('once'), dayKey: calendarDay })],
])

const recurrence: Reader<HolidayRecurrence> = (value) =>
  (isRecord(value) ? RECURRENCES.get(value.kind)?.(value) : undefined) ?? UNSOUND

export type HolidayRuleSource = 'template' | 'company'

export interface HolidayRuleRecord {
  id: string
  name: string
  source: HolidayRuleSource
  /** "public" is a holiday by law; "observance" is folded away until asked for. */
  templateType?: string
  recurrence: HolidayRecurrence
}

const holidayRule = recordOf<HolidayRuleRecord>({
  id,
  name: text,
  source: orElse(oneOf('template'), 'company'),
  templateType: optional(text),
  recurrence,
})

export interface HolidayCalendarRecord {
  id: string
  name: string
  /** Absent for a calendar of company days only. */
  country?: string
  region?: string
  /** A year that the server added by itself, and that nobody has confirmed yet. */
  reviewYear?: number
  /** A year that isn't written out yet, because it falls on approved leave. */
  heldYear?: number
  rules?: readonly HolidayRuleRecord[]
}

const holidayCalendar = recordOf<HolidayCalendarRecord>({
  id,
  name: text,
  country: optional(id),
  region: optional(id),
  reviewYear: optional(amount),
  heldYear: optional(amount),
  rules: optional(uniqueListOf(holidayRule, 'id')),
})

export interface HolidayDayRecord {
  calendarId: string
  dayKey: string
  name: string
  /** No holiday, but listed so that it can be restored. */
  removed?: boolean
}

const holidayDay = recordOf<HolidayDayRecord>({
  calendarId: id,
  dayKey: calendarDay,
  name: text,
  removed: optional(flag),
})

/** A country or a region. */
export interface HolidayPlace {
  code: string
  name: string
}

const places = uniqueListOf(recordOf<HolidayPlace>({ code: id, name: text }), 'code')

/** One day of a country's list. */
export interface HolidayTemplateRule {
  templateKey: string
  name: string
  type: string
  dayKeys: readonly string[]
}

const templateRule = recordOf<HolidayTemplateRule>({
  templateKey: id,
  name: text,
  type: orElse(text, ''),
  dayKeys: orElse(listOf(calendarDay), []),
})

export interface HolidayChoice {
  templateKey: string
  recurrence: HolidayRecurrence
}

/** Without the company, the nonce and the fingerprint, which the write's tracker adds. */
export type HolidayWrite =
  /** Without `calendarId` it adds a calendar. A day of the list without a choice gets the default of its type. */
  | {
      type: 'holiday-calendar-set'
      calendarId?: string
      name?: string
      country?: string
      region?: string
      choices?: readonly HolidayChoice[]
      makeDefault?: boolean
      markReviewed?: boolean
      writeHeldYear?: boolean
    }
  | { type: 'holiday-calendar-delete'; calendarId: string }
  | {
      type: 'holiday-day-override'
      calendarId: string
      dayKey: string
      action: 'rename' | 'remove' | 'restore'
      name?: string
    }
  /** Without `ruleId` it adds a company day. */
  | { type: 'holiday-rule-set'; calendarId: string; ruleId?: string; name: string; recurrence: HolidayRecurrence }
  | { type: 'holiday-rule-delete'; calendarId: string; ruleId: string }

/** `impactFingerprint` confirms a "holiday-impact". The deletion of a calendar never carries one. */
export type HolidayWriteFrame = InCompany<HolidayWrite & { nonce: string; impactFingerprint?: string }>

export type HolidayClientFrame =
  | HolidayWriteFrame
  | InCompany<
      | { type: 'holiday-calendars-req' }
      | { type: 'holiday-template-preview-req'; nonce: string; country?: string; region?: string }
    >

export const HOLIDAY_FRAMES = {
  'holiday-calendars': {
    communityId: id,
    calendars: uniqueListOf(holidayCalendar, 'id'),
    days: listOf(holidayDay),
    defaultCalendarId: orElse(id, null),
    appliedNonce: optional(text),
  },
  /** `countries` when no country was asked for, else the other fields. */
  'holiday-template-preview': {
    communityId: id,
    nonce: text,
    countries: optional(places),
    country: optional(id),
    region: optional(id),
    regions: optional(places),
    rules: optional(uniqueListOf(templateRule, 'templateKey')),
  },
  /** The write wasn't applied, since it would re-price approved leave. `requests` and `people` are counts. */
  'holiday-impact': {
    communityId: id,
    nonce: text,
    requests: orElse(amount, 0),
    people: orElse(amount, 0),
    years: orElse(yearImpacts, []),
    refusal: optional(text),
    fingerprint: optional(text),
  },
} satisfies FrameTable

type HolidayServerFrame = FramesOf<typeof HOLIDAY_FRAMES>
export type HolidayCalendarsFrame = Extract<HolidayServerFrame, { type: 'holiday-calendars' }>
export type HolidayTemplateFrame = Extract<HolidayServerFrame, { type: 'holiday-template-preview' }>
export type HolidayImpactFrame = Extract<HolidayServerFrame, { type: 'holiday-impact' }>
