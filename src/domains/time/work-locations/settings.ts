// What the gateway asks about the person's own marks and usual week that waited for a connection.
import type { ClientFrame, ClientFrameOf, WorkLocationSpan } from '../../../../shared/frames/index.ts'
import type { SettingValues } from '../../../../shared/outbox.ts'
import { calendarDaysOf, rangeHolds } from '../../../../shared/time/calendar-days.ts'
import { MAX_WORK_LOCATION_RANGE_DAYS } from '../../../../shared/time/limits.ts'
import { normalizeWorkPattern } from '../../../../shared/time/places/patterns.ts'
import { workLocationOn } from '../../../../shared/time/places/spans.ts'
import type { Setting } from '../../../ground/gateway/revision.ts'
import { chunksOf } from '../places/clear-run.ts'
import type { HeldWorkLocations, HeldWorkPatterns, WorkLocationState } from './state.ts'

type MarkFrame = ClientFrameOf<'work-location-set'>

/** What the spans say of each half day that the frame sets. */
function halfDaysOf(spans: readonly WorkLocationSpan[], { fromDay, toDay, part }: MarkFrame): SettingValues {
  // A `day` write covers both halves, so for 2026-03-02 it yields the keys `2026-03-02 am` and
  // `2026-03-02 pm`. An `am` write yields one key and so says nothing of the afternoon.
  const halves = part === 'day' ? (['am', 'pm'] as const) : [part]
  const placesOn = (day: string) => {
    const marks = workLocationOn(spans, day)
    // A whole-day mark, where there is one, answers for both halves. Only without it is the half's
    // own mark read.
    return halves.map((half) => [`${day} ${half}`, marks.day ?? marks[half]])
  }
  return Object.fromEntries(calendarDaysOf(fromDay, toDay).flatMap(placesOn))
}

/**
 * `held` stays undefined where the days weren't answered for, so that unknown isn't mistaken for
 * unmarked. A null location passes no spans, which makes every half day of the write read as
 * cleared.
 */
function markSetting(frame: MarkFrame, held: HeldWorkLocations | undefined, selfId: string): Setting {
  const { communityId, fromDay, toDay, part, location } = frame
  // One range has to hold both ends. Held ranges are merged where they touch, so ends in two
  // different ranges have days between them that nobody answered for.
  const isTold = held?.ranges.some((range) => rangeHolds(range, fromDay) && rangeHolds(range, toDay))
  const reads = chunksOf(frame, MAX_WORK_LOCATION_RANGE_DAYS)
  return {
    key: `marks ${communityId}`,
    sets: halfDaysOf(location ? [{ fromDay, toDay, part, location }] : [], frame),
    held: isTold ? halfDaysOf(held?.byUser[selfId] ?? [], frame) : undefined,
    isFresh: isTold === true && !held?.stale,
    reads: reads.map((days) => ({ type: 'work-locations-req', communityId, ...days })),
    labelOf: () => 'Where you work',
  }
}

/**
 * The week is compared as one value under `days`. It's normalized as the reducer does with
 * incoming weeks, so both sides have the same form.
 */
const weekSetting = (
  { communityId, days }: ClientFrameOf<'work-pattern-set'>,
  held: HeldWorkPatterns | undefined,
  selfId: string,
): Setting => ({
  key: `usual week ${communityId}`,
  sets: { days: normalizeWorkPattern(days) },
  held: held && { days: held.byUser[selfId] ?? [] },
  isFresh: held?.stale === false,
  reads: [{ type: 'work-patterns-req', communityId }],
  labelOf: () => 'Your usual week',
})

/**
 * Any other frame, such as an office write, has no setting to compare.
 */
export function workSetting(
  { workLocations, workPatterns }: WorkLocationState,
  selfId: string,
  frame: ClientFrame,
): Setting | undefined {
  if (frame.type === 'work-location-set') return markSetting(frame, workLocations[frame.communityId], selfId)
  if (frame.type === 'work-pattern-set') return weekSetting(frame, workPatterns[frame.communityId], selfId)
  return undefined
}
