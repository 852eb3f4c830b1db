// The draft of where someone works on some days: what it starts from, what it writes, and what that would change.
import type {
  WorkLimit,
  WorkLocationPart,
  WorkLocationSpan,
  WorkLocationWrite,
} from '../../../../shared/frames/index.ts'
import { calendarDaysOf, type DayRange, rangeHolds, weekdayOfDayKey } from '../../../../shared/time/calendar-days.ts'
import {
  applyWorkLocationToDay,
  overlayWorkDay,
  sameWorkDay,
  workDayParts,
} from '../../../../shared/time/places/days.ts'
import { workPatternDay, workPatternParts } from '../../../../shared/time/places/patterns.ts'
import { workLimitIssues, workWeekOf } from '../../../../shared/time/places/policy.ts'
import { workLocationRefusal } from '../../../../shared/time/places/spans.ts'
import type { WorkLocation } from '../../../../shared/time/work-location.ts'
import type { WorkLocationRead } from '../work-locations/read.ts'

export interface WorkDayMark {
  part: WorkLocationPart
  loc: WorkLocation
  /** The person's own span that holds the mark. */
  span: WorkLocationSpan | undefined
  /** It comes from the usual week. */
  usual: boolean
}

export function workDayMarks(read: WorkLocationRead, userId: string, day: string): WorkDayMark[] {
  const effective = read.dayOf(userId, day)
  const usual = workPatternParts(read.ownDayOf(userId, day), effective)
  return workDayParts(effective).map(({ part, location }) => ({
    part,
    loc: location,
    usual: usual[part],
    span: usual[part] ? undefined : read.byUser[userId]?.find((span) => span.part === part && rangeHolds(span, day)),
  }))
}

/** The fields of every kind at once, so that switching the kind keeps what was entered. Empty means not given. */
interface PlaceFields {
  kind: WorkLocation['kind']
  officeId: string
  place: string
  zone: string
}

export interface WorkDraft extends PlaceFields, DayRange {
  /** Counts only while the range is one day. */
  part: WorkLocationPart
}

export const workPlaceFields = (location?: WorkLocation): PlaceFields => ({
  kind: location?.kind ?? 'home',
  officeId: (location?.kind === 'office' && location.officeId) || '',
  place: location?.kind === 'away' ? location.place : '',
  zone: (location?.kind === 'away' && location.zone) || '',
})

const samePlace = (a: PlaceFields, b: PlaceFields) =>
  a.kind === b.kind && a.officeId === b.officeId && a.place === b.place && a.zone === b.zone

const sameDays = (a: DayRange, b: DayRange) => a.fromDay === b.fromDay && a.toDay === b.toDay

export const sameWorkDraft = (a: WorkDraft, b: WorkDraft): boolean =>
  samePlace(a, b) && sameDays(a, b) && a.part === b.part

export const workSeedDraft = ([first]: readonly WorkDayMark[], day: string): WorkDraft => ({
  ...workPlaceFields(first?.loc),
  fromDay: day,
  toDay: day,
  part: first?.part ?? 'day',
})

/** A whole day's mark stands for both halves. */
const workMarkOn = (seed: readonly WorkDayMark[], part: WorkLocationPart) =>
  seed.find((mark) => mark.part === part || mark.part === 'day')?.loc

/** A place that the member hasn't chosen follows the part. */
export function pickWorkPart(draft: WorkDraft, part: WorkLocationPart, seed: readonly WorkDayMark[]): WorkDraft {
  const untouched = samePlace(draft, workPlaceFields(workMarkOn(seed, draft.part)))
  const marked = workMarkOn(seed, part)
  return { ...draft, ...(untouched && marked && workPlaceFields(marked)), part }
}

function workDraftLocation({ kind, officeId, place, zone }: WorkDraft): WorkLocation {
  if (kind === 'away') return { kind, place: place.trim(), ...(zone.trim() && { zone: zone.trim() }) }
  return kind === 'office' && officeId ? { kind, officeId } : { kind }
}

export const workDraftWrite = (draft: WorkDraft): WorkLocationWrite => ({
  fromDay: draft.fromDay,
  toDay: draft.toDay,
  part: draft.fromDay === draft.toDay ? draft.part : 'day',
  location: workDraftLocation(draft),
})

/** The days of the whole-day mark, while the draft doesn't name exactly those. */
export function workStretchOf(seed: readonly WorkDayMark[], draft: WorkDraft): DayRange | null {
  const span = seed.find(({ part }) => part === 'day')?.span
  if (!span || span.fromDay === span.toDay || sameDays(span, draft)) return null
  return { fromDay: span.fromDay, toDay: span.toDay }
}

interface WriteCheck {
  refusal: string | null
  changesNothing: boolean
  replacesHalves: boolean
  limitIssues: readonly string[]
}

/** Says no more than the refusal of a write that is refused, or whose days aren't held yet. */
export function checkWorkWrite(
  write: WorkLocationWrite,
  read: WorkLocationRead,
  userId: string,
  limit: WorkLimit | null | undefined,
): WriteCheck {
  const refusal = workLocationRefusal(write, read.window)
  if (refusal || !read.covers(write.fromDay, write.toDay))
    return { refusal, changesNothing: false, replacesHalves: false, limitIssues: [] }
  const own = calendarDaysOf(write.fromDay, write.toDay).map((day) => read.ownDayOf(userId, day))
  return {
    refusal,
    changesNothing: own.every((day) => sameWorkDay(day, applyWorkLocationToDay(day, write.part, write.location))),
    replacesHalves: own.length > 1 && own.some(({ am, pm }) => am || pm),
    limitIssues: limit ? workFormLimitIssues(write, read, userId, limit) : [],
  }
}

function workFormLimitIssues(write: WorkLocationWrite, read: WorkLocationRead, userId: string, limit: WorkLimit) {
  const { fromDay, toDay, part, location } = write
  const weeksHeld = read.covers(workWeekOf(fromDay)[0] ?? fromDay, workWeekOf(toDay)[6] ?? toDay)
  const usual = (day: string) => workPatternDay(read.patternOf(userId), weekdayOfDayKey(day))
  const before = (day: string) => read.dayOf(userId, day)
  const after = (day: string) =>
    rangeHolds(write, day)
      ? overlayWorkDay(usual(day), applyWorkLocationToDay(read.ownDayOf(userId, day), part, location))
      : before(day)
  return workLimitIssues(
    weeksHeld ? limit : { ...limit, maxRemoteDays: null },
    calendarDaysOf(fromDay, toDay),
    before,
    after,
    location ? undefined : usual,
  )
}
