// A usual week, which fills the days that someone didn't mark.
import type { WorkLocationPart, WorkPatternEntry, WorkPatternLocation } from '../../frames/index.ts'
import { WEEK_DISPLAY_ORDER } from '../hours/weeks.ts'
import { MAX_WORK_PATTERN_ENTRIES } from '../limits.ts'
import { isWholeBetween } from '../numbers.ts'
import type { WorkDay } from '../work-location.ts'
import { atLiveOffice, foldWorkDay, type PartAt, sameWorkDay, workDayParts } from './days.ts'

/** An entry before it is checked: it may name any weekday and any place. */
export type RawPattern = readonly (PartAt & { weekday: number })[]

export const patternLocation = (location: WorkPatternLocation): WorkPatternLocation =>
  location.kind === 'office' && location.officeId
    ? { kind: 'office', officeId: location.officeId }
    : { kind: location.kind }

export const workPatternDay = (pattern: RawPattern, weekday: number): WorkDay =>
  foldWorkDay(pattern.filter((entry) => entry.weekday === weekday))

const homeOrOffice = (entries: RawPattern): WorkPatternEntry[] =>
  entries.flatMap(({ weekday, part, location }) =>
    location.kind === 'away' ? [] : { weekday, part, location: patternLocation(location) },
  )

/** From Monday to Sunday, with equal halves folded and other places than home and the offices dropped. */
export function normalizeWorkPattern(entries: RawPattern): WorkPatternEntry[] {
  const known = homeOrOffice(entries)
  return WEEK_DISPLAY_ORDER.flatMap((weekday) =>
    homeOrOffice(workDayParts(workPatternDay(known, weekday)).map((part) => ({ ...part, weekday }))),
  )
}

export function sameWorkPattern(a: RawPattern, b: RawPattern): boolean {
  const [first, second] = [homeOrOffice(a), homeOrOffice(b)]
  return WEEK_DISPLAY_ORDER.every((day) => sameWorkDay(workPatternDay(first, day), workPatternDay(second, day)))
}

export const withoutDeadPatternOffices = (pattern: RawPattern, live: ReadonlySet<string>): WorkPatternEntry[] =>
  normalizeWorkPattern(pattern.map((entry) => ({ ...entry, location: atLiveOffice(entry.location, live) })))

export function workPatternRefusal(entries: RawPattern): string | null {
  if (entries.length > MAX_WORK_PATTERN_ENTRIES) return `A usual week has at most ${MAX_WORK_PATTERN_ENTRIES} marks.`
  for (const { weekday, location } of entries) {
    if (!isWholeBetween(weekday, 0, 6)) return 'Pick a weekday.'
    if (location.kind === 'away') return 'A usual week can only say home or an office.'
  }
  return null
}

/** Which parts of the effective day come from the usual week. */
export const workPatternParts = (own: WorkDay, effective: WorkDay): Record<WorkLocationPart, boolean> => ({
  day: Boolean(effective.day && !own.day && !own.am && !own.pm),
  am: Boolean(effective.am && !own.day && !own.am),
  pm: Boolean(effective.pm && !own.day && !own.pm),
})
