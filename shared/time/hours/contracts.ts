// The contract editor's draft, and its comparisons of contracts.
import type { CoreOverrides, DayBlocks, ScheduleBody, ScheduleMode, WeekBlocks } from '../../frames/index.ts'
import { isCalendarDay } from '../calendar-days.ts'
import { minutesToHours } from '../minutes.ts'
import { sameZone } from '../zones.ts'
import { sameDayBlocks } from './blocks.ts'
import { emptyWeekBlocks, sameWeekBlocks, WEEK_DISPLAY_ORDER } from './weeks.ts'

export const HOURS_STEP = 0.25

export interface ContractDraft {
  /** Empty for the company's default. */
  calendar: string
  /** The calendar follows the contract before this one. */
  inherit: boolean
  /** Empty for the company's default. */
  rules: string
  core: CoreOverrides
  /** Rules and core times follow the contract before this one. */
  rulesInherit: boolean
  effectiveFrom: string
  mode: ScheduleMode
  /** The text of the weekly hours field. */
  hours: string
  zone: string
  blocks: WeekBlocks
}

export const NO_OVERRIDES = (): (DayBlocks | null)[] => Array.from({ length: 7 }, () => null)

export const firstContractDefault = (startDate: string | null | undefined, today: string): string =>
  startDate && isCalendarDay(startDate) ? startDate : `${today.slice(0, 4)}-01-01`

/** Shares nothing with the record. Without one, the draft of a new contract. */
export const draftFrom = (record: ScheduleBody | null | undefined, zone: string, firstDay = ''): ContractDraft => ({
  calendar: record?.holidayCalendarId ?? '',
  inherit: !record,
  rules: record?.workingRulesId ?? '',
  core: structuredClone(record?.coreOverrides) ?? NO_OVERRIDES(),
  rulesInherit: !record,
  effectiveFrom: record?.effectiveFrom ?? firstDay,
  mode: record?.mode ?? 'fullDays',
  hours: record ? minutesToHours(record.contractedWeeklyMinutes) : '40',
  zone: record?.zone ?? zone,
  blocks: structuredClone(record?.blocks) ?? emptyWeekBlocks(),
})

/** No list is the same as seven nulls. */
const sameOverrides = (a: CoreOverrides | null | undefined, b: CoreOverrides | null | undefined): boolean =>
  WEEK_DISPLAY_ORDER.every((weekday) => {
    const [x, y] = [a?.[weekday], b?.[weekday]]
    return x && y ? sameDayBlocks(x, y) : !x && !y
  })

export const sameRecord = (a: ScheduleBody, b: ScheduleBody): boolean =>
  a.effectiveFrom === b.effectiveFrom &&
  a.mode === b.mode &&
  a.contractedWeeklyMinutes === b.contractedWeeklyMinutes &&
  a.zone === b.zone &&
  sameWeekBlocks(a.blocks, b.blocks) &&
  (a.holidayCalendarId ?? null) === (b.holidayCalendarId ?? null) &&
  (a.workingRulesId ?? null) === (b.workingRulesId ?? null) &&
  sameOverrides(a.coreOverrides, b.coreOverrides)

/** A field that wasn't sent isn't waited for, and the server may store the zone under another of its names. */
export function confirmsSave(stored: ScheduleBody, sent: ScheduleBody): boolean {
  const {
    holidayCalendarId = stored.holidayCalendarId,
    workingRulesId = stored.workingRulesId,
    coreOverrides = stored.coreOverrides,
  } = sent
  const expected = { ...sent, zone: stored.zone, holidayCalendarId, workingRulesId, coreOverrides }
  return sameZone(stored.zone, sent.zone) && sameRecord(stored, expected)
}
