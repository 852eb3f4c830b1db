// The draft of a usual week, in which every place is the value of a drop-down list.
import type { WorkPatternEntry, WorkPatternLocation } from '../../../../shared/frames/index.ts'
import { addCalendarDays } from '../../../../shared/time/calendar-days.ts'
import { WEEKDAY_NAMES } from '../../../../shared/time/hours/weeks.ts'
import { WORK_LOCATION_PAST_DAYS } from '../../../../shared/time/limits.ts'
import { normalizeWorkPattern, workPatternDay } from '../../../../shared/time/places/patterns.ts'
import { workWeekOf, workWeeksWithMarks } from '../../../../shared/time/places/policy.ts'
import { expandWorkLocationSpans } from '../../../../shared/time/places/spans.ts'
import type { WorkLocation } from '../../../../shared/time/work-location.ts'
import type { WorkLocationRead } from '../work-locations/read.ts'

const NAMED_OFFICE = 'office:'

/** Both halves of a day that isn't split hold the same choice. */
export interface PatternDay {
  am: string
  pm: string
  split: boolean
}

/** From Sunday. */
type WorkPatternDraft = readonly PatternDay[]

/** Empty for "not set". */
export function choiceOf(location: WorkLocation | null): string {
  if (location?.kind === 'office' && location.officeId) return NAMED_OFFICE + location.officeId
  return location?.kind ?? ''
}

function workPatternChoiceLocation(choice: string): WorkPatternLocation | null {
  if (choice === 'home' || choice === 'office') return { kind: choice }
  const officeId = choice.startsWith(NAMED_OFFICE) && choice.slice(NAMED_OFFICE.length)
  return officeId ? { kind: 'office', officeId } : null
}

export const workPatternDraftOf = (pattern: readonly WorkPatternEntry[]): WorkPatternDraft =>
  WEEKDAY_NAMES.map((_, weekday) => {
    const marks = workPatternDay(pattern, weekday)
    const [am, pm] = [choiceOf(marks.day ?? marks.am), choiceOf(marks.day ?? marks.pm)]
    return { am, pm, split: am !== pm }
  })

export const workPatternOfDraft = (draft: WorkPatternDraft): WorkPatternEntry[] =>
  normalizeWorkPattern(
    draft.flatMap((day, weekday) =>
      (['am', 'pm'] as const).flatMap((part) => {
        const location = workPatternChoiceLocation(day[part])
        return location ? { weekday, part, location } : []
      }),
    ),
  )

/** An office that was deleted meanwhile becomes any office. */
export function atLiveOffices(draft: WorkPatternDraft, { offices }: WorkLocationRead): WorkPatternDraft {
  const live = (choice: string) =>
    choice.startsWith(NAMED_OFFICE) && !offices.some(({ id }) => choice === NAMED_OFFICE + id) ? 'office' : choice
  return draft.map(({ am, pm, split }) => ({ am: live(am), pm: live(pm), split }))
}

/** The weeks from this one on that hold the person's own marks, and whose days are all known. */
export function workPatternOwnMarks(read: WorkLocationRead, userId: string) {
  const today = addCalendarDays(read.window.fromDay, WORK_LOCATION_PAST_DAYS)
  const marked = expandWorkLocationSpans(read.byUser[userId] ?? []).map(({ dayKey }) => dayKey)
  const weeks = workWeeksWithMarks(marked, { fromDay: workWeekOf(today)[0] ?? today, toDay: read.window.toDay })
  return {
    weeks: weeks.filter((week) => week.every((day) => read.covers(day, day))),
    own: (day: string) => read.ownDayOf(userId, day),
  }
}
