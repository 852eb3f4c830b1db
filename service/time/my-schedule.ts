// One person's own hours and days off in all their companies, for a tool that acts for them.
import type { DayBlocks } from '../../shared/frames/index.ts'
import { type DayRange, rangeHolds } from '../../shared/time/calendar-days.ts'
import { holidayNameForDay } from '../../shared/time/hours/day-hours.ts'
import { accessesOf } from '../communities/access.ts'
import type { Context } from '../core/context.ts'
import { absencesOf, shownHours } from './absences.ts'
import { daysIn, personOf } from './person.ts'

interface ScheduleDay {
  dayKey: string
  /** The hours to be worked; null when no contract is in force. */
  blocks: DayBlocks | null
  holiday?: string
  /** Never the reason. */
  away?: 'day' | 'part'
}

interface CompanySchedule {
  communityId: string
  communityName: string
  zone: string
  days: ScheduleDay[]
}

/** One for each company in which the person has a contract. Callers bound the range. */
export function scheduleOf(ctx: Context, userId: string, range: DayRange): CompanySchedule[] {
  return accessesOf(ctx, userId).flatMap(({ community }) => {
    const person = personOf(ctx, { communityId: community.id, userId })
    if (person.schedules.length === 0) return []
    const absences = absencesOf(ctx, person)
    const hoursOn = shownHours(ctx, person, absences)
    const days = daysIn(range).map((dayKey): ScheduleDay => {
      const absence = absences.find((span) => rangeHolds(span, dayKey))
      const holiday = holidayNameForDay({ ...person, dayKey }) ?? undefined
      return { dayKey, blocks: hoursOn(dayKey), holiday, away: absence && (absence.startTs ? 'part' : 'day') }
    })
    return { communityId: community.id, communityName: community.name, zone: person.zone, days }
  })
}
