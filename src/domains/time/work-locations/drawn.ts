// Lays people's marks over their usual weeks. Worked out for each person, and again only when their own rows change.
import type { WorkLocationSpan, WorkPatternEntry } from '../../../../shared/frames/index.ts'
import { calendarDaysOf, type DayRange } from '../../../../shared/time/calendar-days.ts'
import {
  marksOfWorkDay,
  replaceWorkLocationRange,
  workLocationOn,
  workLocationSpans,
} from '../../../../shared/time/places/spans.ts'
import type { ByKey } from '../../../ground/state/records.ts'

type Spans = readonly WorkLocationSpan[]
type Pattern = readonly WorkPatternEntry[]

function effectiveSpans(own: Spans, pattern: Pattern, range: DayRange, days: readonly string[]): Spans {
  const spans = workLocationSpans(days.flatMap((day) => marksOfWorkDay(day, workLocationOn(own, day, pattern))))
  return own.length === 0 ? spans : replaceWorkLocationRange(own, range.fromDay, range.toDay, spans)
}

/** Make one for each set of ranges. The function that it returns keeps a person's spans while their rows stay. */
export function createDrawing(ranges: readonly DayRange[]) {
  const stretches = ranges.map((range) => ({ range, days: calendarDaysOf(range.fromDay, range.toDay) }))
  const kept = new WeakMap<Pattern, { own: Spans | undefined; drawn: Spans }>()
  // Most people mark no day, and many have the same week.
  const unmarked = new Map<string, Spans>()

  const draw = (own: Spans, pattern: Pattern) =>
    stretches.reduce((spans, { range, days }) => effectiveSpans(spans, pattern, range, days), own)

  function drawUnmarked(pattern: Pattern): Spans {
    const key = JSON.stringify(pattern)
    const spans = unmarked.get(key) ?? draw([], pattern)
    unmarked.set(key, spans)
    return spans
  }

  function drawnOf(own: Spans | undefined, pattern: Pattern): Spans {
    const last = kept.get(pattern)
    if (last && last.own === own) return last.drawn
    const drawn = own ? draw(own, pattern) : drawUnmarked(pattern)
    kept.set(pattern, { own, drawn })
    return drawn
  }

  return (byUser: ByKey<Spans>, patterns: ByKey<Pattern>): ByKey<Spans> => {
    const drawn = { ...byUser }
    for (const [userId, pattern] of Object.entries(patterns)) drawn[userId] = drawnOf(byUser[userId], pattern)
    return drawn
  }
}
