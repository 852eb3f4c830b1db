/*
 * Turns a profile into up to three lines about work: leave, today's place and working hours. The
 * profile first has to belong to the community at hand. Two clocks then feed the lines:
 * `useWorkingHoursNow` decides on leave and working hours, and `useWallClock` keeps the person's
 * local time moving.
 */
import { useEffect, useMemo, useReducer } from 'react'
import { MINUTE_MS } from '../../../../shared/days.ts'
import type { ProfileRecord, WorkingHoursProjection } from '../../../../shared/frames/index.ts'
import { WORK_LOCATION_GLYPH, workPresenceLabel } from '../../../../shared/time/work-location.ts'
import {
  absenceAt,
  absenceUntilPhrase,
  memberLocalTime,
  workingHoursAt,
  workingHoursDetail,
  workingHoursLabel,
} from '../../../../shared/time/working-hours.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { useWorkingHoursNow, useWorkToday } from '../../../domains/time/index.ts'

export interface WorkLines {
  absenceLine?: { label: string; detail: string }
  /** Where they work today. */
  workLine?: { glyph: string; label: string }
  workingHoursLine?: { working: boolean; label: string; detail: string | null; localTime: string }
}

/** What a person is doing at work. Empty unless the profile describes the community that the card was opened from. */
export function useWorkLines(profile: ProfileRecord | undefined, communityId: string | undefined): WorkLines {
  // The check of `communityId` comes first because two undefined ids would also be equal.
  // Everything below hangs on `colleague`, so a mismatch empties all three lines.
  const colleague = communityId && profile?.workingHoursCommunityId === communityId ? profile : undefined
  const hours = colleague?.workingHours
  const absence = colleague?.absentUntil
  const community = useCommunitiesApi(({ communities }) =>
    colleague && communityId ? communities[communityId] : undefined,
  )
  const { markOf, offices } = useWorkToday(community)
  // The memos keep each array the same between renders until its value changes. A fresh array each
  // time would look like new input to the hook.
  const now = useWorkingHoursNow(
    useMemo(() => [hours], [hours]),
    useMemo(() => [absence], [absence]),
  )
  // Without working hours no local time is shown, so no timer runs.
  const wallTime = useWallClock(hours !== undefined)

  const onLeave = absence && absenceAt(absence, now)
  // Leave hides the place of work, but not the working hours.
  const place = colleague && !onLeave && markOf(colleague.userId, hours?.zone)
  return {
    absenceLine: onLeave ? { label: 'On leave', detail: absenceUntilPhrase(absence) } : undefined,
    workLine: place ? { glyph: WORK_LOCATION_GLYPH[place.kind], label: workPresenceLabel(place, offices) } : undefined,
    workingHoursLine: hours && hoursLine(hours, now, wallTime),
  }
}

function hoursLine(hours: WorkingHoursProjection, now: number, wallTime: number): WorkLines['workingHoursLine'] {
  const working = workingHoursAt(hours, now)
  // Null means no answer about working or not, as opposed to `false`. The whole line goes then,
  // local time included.
  if (working === null) return undefined
  return {
    working,
    label: workingHoursLabel(working),
    detail: workingHoursDetail(hours, now),
    localTime: memberLocalTime(hours.zone, wallTime),
  }
}

/** The other clock stands still between two changes of the working hours. This one redraws every minute. */
function useWallClock(running: boolean): number {
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  useEffect(() => {
    if (!running) return
    const timer = setInterval(redraw, MINUTE_MS)
    return () => clearInterval(timer)
  }, [running])
  // Read on each render, so a redraw for another reason brings the time up to date too. The timer
  // only ensures that a render comes.
  return Date.now()
}
