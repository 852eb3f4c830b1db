// Gives a view everyone's marks and usual weeks for the days that it shows, and asks for what is missing.
import { useMemo } from 'react'
import { todayKey } from '../../../../shared/days.ts'
import type { CommunityRecord, WorkLocationSpan, WorkPatternEntry } from '../../../../shared/frames/index.ts'
import {
  addCalendarDays,
  type DayRange,
  firstDaysOf,
  rangeContaining,
  sharedDays,
} from '../../../../shared/time/calendar-days.ts'
import { MAX_WORK_LOCATION_RANGE_DAYS, SCHEDULE_HORIZON_DEFAULT_DAYS } from '../../../../shared/time/limits.ts'
import { EMPTY_WORK_DAY } from '../../../../shared/time/places/days.ts'
import { workLocationsEnabled } from '../../../../shared/time/places/policy.ts'
import { workLocationOn, workLocationWindow } from '../../../../shared/time/places/spans.ts'
import type { WorkDay, WorkOffice } from '../../../../shared/time/work-location.ts'
import { pruneWhere } from '../../../ground/chat/prune.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useAsking } from '../../../ground/gateway/reask.ts'
import { useSameRecord, useStable } from '../../../ground/state/latest.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import { pick } from '../../../ground/state/source.ts'
import type { Roster } from '../../communities/index.ts'
import { createDrawing } from './drawn.ts'
import type { HeldWorkLocations } from './state.ts'
import { useWorkLocationsApi } from './sync.ts'

type SpansByUser = ByKey<readonly WorkLocationSpan[]>

export interface WorkLocationRead {
  /** The community is a company whose server offers work locations, and it hasn't switched them off. */
  enabled: boolean
  /** The days that can be read and marked. */
  window: DayRange
  /**
   * "failed" is given only while something is still missing; stale records can be on the screen in
   * any state but "off".
   */
  state: 'off' | 'loading' | 'ready' | 'failed'
  /** People's own marks. */
  byUser: SpansByUser
  /** Their marks over their usual weeks, in the wanted days. A person's list is kept until their own rows change. */
  drawn: SpansByUser
  offices: readonly WorkOffice[]
  /** Stale ones too. */
  patternsHeld: boolean
  /** Whether these days can be drawn, be it from stale marks. */
  covers(fromDay: string, toDay: string): boolean
  /** The member's own marks, laid over their usual week. */
  dayOf(userId: string, day: string): WorkDay
  /**
   * Leaves the usual week out, so it shows what the member marked and not what is merely expected.
   */
  ownDayOf(userId: string, day: string): WorkDay
  patternOf(userId: string): readonly WorkPatternEntry[]
  retry(): void
}

/**
 * One shared object, so that memos stay valid and `drawAll` can tell by identity that no weeks are
 * held.
 */
const NOBODY: ByKey<never> = {}
const NONE: readonly never[] = []

/**
 * Finds the first gap in the wanted days, or null if there is none. With 2 March to 12 April held
 * and 31 May as the end, it gives 13 April to 31 May. The ranges must be in order with touching
 * ones merged: one that starts exactly on `first` is passed over by the `>` below.
 */
function firstUncoveredWorkDays(ranges: readonly DayRange[], { fromDay, toDay }: DayRange): DayRange | null {
  const start = rangeContaining(ranges, fromDay)
  const first = start ? addCalendarDays(start.toDay, 1) : fromDay
  const next = ranges.find((range) => range.fromDay > first)
  // A gap ends the day before the next held range. If the held stretch reaches past `toDay`,
  // `first` lies after the end and no shared days remain.
  return sharedDays({ fromDay, toDay }, { fromDay: first, toDay: next ? addCalendarDays(next.fromDay, -1) : toDay })
}

function useMissingReads(
  communityId: string,
  need: DayRange | null,
  held: HeldWorkLocations | undefined,
  patternsMissing: boolean,
) {
  const { requestWorkLocations, requestWorkPatterns } = useWorkLocationsApi(
    pick('requestWorkLocations', 'requestWorkPatterns'),
  )
  // Stale ranges count as nothing held, so after a reconnect the reading starts again from the
  // first wanted day.
  const gap = need && firstUncoveredWorkDays(held && !held.stale ? held.ranges : NONE, need)
  const ask = gap && firstDaysOf(gap, MAX_WORK_LOCATION_RANGE_DAYS)
  // The key names the days. When an answer fills them the gap moves, the key changes and the next
  // step is asked for; a null key asks for nothing.
  const marks = useAsking(
    ask && `${communityId}|${ask.fromDay}|${ask.toDay}`,
    () => ask && requestWorkLocations(communityId, ask.fromDay, ask.toDay),
  )
  const weeks = useAsking(need && patternsMissing ? communityId : null, () => requestWorkPatterns(communityId))

  // Missing data is checked before failure, so an earlier failed ask doesn't spoil a view that has
  // since been filled.
  function stateOf(): WorkLocationRead['state'] {
    if (!need) return 'off'
    if (!gap && !patternsMissing) return 'ready'
    return marks.failed || weeks.failed ? 'failed' : 'loading'
  }
  const retry = useStable(() => {
    marks.retry()
    weeks.retry()
  })
  return { state: stateOf(), retry }
}

/**
 * Without a roster everyone is kept. The memo keeps the result's identity, on which the drawing
 * below depends.
 */
const useOfRoster = <Rows>(byUser: ByKey<Rows> | undefined, roster: Roster | undefined): ByKey<Rows> =>
  useMemo(
    () => (byUser && roster ? pruneWhere(byUser, (userId) => userId in roster) : (byUser ?? NOBODY)),
    [byUser, roster],
  )

export function useWorkLocationRead(
  community: CommunityRecord | undefined,
  want: { from: string | undefined; to: string | undefined } | null | undefined,
  roster?: Roster,
): WorkLocationRead {
  const communityId = community?.id ?? ''
  const enabled = useConnectionApi((api) => workLocationsEnabled(community, api.features))
  const patternsOn = useConnectionApi((api) => enabled && api.features.workPatterns === true)
  const { held, weeks, offices } = useWorkLocationsApi((api) => ({
    held: enabled ? api.workLocations[communityId] : undefined,
    weeks: patternsOn ? api.workPatterns[communityId] : undefined,
    offices: (enabled && api.workOffices[communityId]) || NONE,
  }))
  // The window is computed on each render and is a dependency of the memos below, so its identity
  // matters as well as its days.
  const window = useSameRecord(
    workLocationWindow(todayKey(), community?.scheduleHorizonDays ?? SCHEDULE_HORIZON_DEFAULT_DAYS),
  )
  const { from, to } = want ?? {}
  // Null when the feature is off, when either end is missing, or when the wanted days lie wholly
  // outside the window. Nothing is then asked for.
  const need = useMemo(
    () => (enabled && from && to ? sharedDays({ fromDay: from, toDay: to }, window) : null),
    [enabled, from, to, window],
  )
  // `undefined` and `true` both count as missing, so weeks are asked for when none are held and
  // again when they are stale.
  const { state, retry } = useMissingReads(communityId, need, held, patternsOn && weeks?.stale !== false)

  const byUser = useOfRoster(held?.byUser, roster)
  const patterns = useOfRoster(weeks?.byUser, roster)
  const ranges = held?.ranges ?? NONE
  // Draws the held part of the wanted days, so a usual week never appears where marks haven't been
  // read. A new range or need makes a new drawing, and with it an empty cache.
  const draw = useMemo(() => {
    const shown = ranges.flatMap((range) => (need && sharedDays(range, need)) ?? [])
    return shown.length > 0 ? createDrawing(shown) : null
  }, [ranges, need])
  const patternsHeld = weeks !== undefined
  // Where the server offers no usual weeks, marks alone are enough. Where it does, drawing waits
  // for them, though stale ones will do.
  const drawable = enabled && (patternsHeld || !patternsOn)

  // Its own memo, so that a change of `state` alone redraws no row.
  const people = useMemo(() => {
    let drawn: SpansByUser | undefined
    // Someone with neither marks nor a week gets the shared empty day, without any lookup.
    const dayWith = (userId: string, day: string, pattern?: readonly WorkPatternEntry[]) =>
      byUser[userId] || pattern ? workLocationOn(byUser[userId] ?? NONE, day, pattern) : EMPTY_WORK_DAY
    return {
      drawAll() {
        // Worked out at the first request and kept until the memo runs again. With no drawing or
        // no weeks, people's own marks are the result as they stand.
        drawn ??= draw && patterns !== NOBODY ? draw(byUser, patterns) : byUser
        return drawn
      },
      dayOf: (userId: string, day: string) => dayWith(userId, day, patterns[userId]),
      ownDayOf: (userId: string, day: string) => dayWith(userId, day),
      patternOf: (userId: string) => patterns[userId] ?? NONE,
    }
  }, [byUser, patterns, draw])

  return useMemo(() => {
    // `drawAll` is taken out, so callers reach it through the getter alone.
    const { drawAll, ...lookups } = people
    return {
      enabled,
      window,
      state,
      byUser,
      offices,
      patternsHeld,
      retry,
      ...lookups,
      // Only the calendar draws spans; the member list shouldn't pay for them.
      get drawn() {
        // Spreading the result would run this getter and pay for the drawing.
        return drawAll()
      },
      covers(fromDay, toDay) {
        // Days outside the window are ignored. If none are left there is nothing to wait for, and
        // the answer depends on `drawable` alone.
        const days = sharedDays({ fromDay, toDay }, window)
        return drawable && !(days && firstUncoveredWorkDays(ranges, days))
      },
    }
  }, [enabled, window, state, byUser, offices, patternsHeld, retry, people, drawable, ranges])
}
