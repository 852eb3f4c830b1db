/*
 * Folds one member's changed absences into the team's absences held for a range of days, returning
 * the held object itself when the two ranges don't meet.
 */
import type { AbsenceSpan } from '../../../shared/frames/index.ts'
import { type DayRange, rangesOverlap } from '../../../shared/time/calendar-days.ts'
import { type ByKey, patched, withKey, without } from '../../ground/state/records.ts'

/** Who is away in these days. A member who isn't has no entry. */
export interface TeamAbsences extends DayRange {
  byUser: ByKey<readonly AbsenceSpan[]>
}

interface AbsenceUpdate extends DayRange {
  userId: string
  spans: readonly AbsenceSpan[]
}

export function withAbsenceUpdate(held: TeamAbsences, update: AbsenceUpdate): TeamAbsences {
  if (!rangesOverlap(held, update)) return held
  const { userId } = update
  // With May held and an update for 10–20 May, a held span of 18–25 May goes, because it touches
  // the update, and 2–3 May stays. So the update has to bring touching spans whole.
  const spans = [
    ...(held.byUser[userId] ?? []).filter((span) => !rangesOverlap(span, update)),
    ...update.spans.filter((span) => rangesOverlap(span, held)),
  ].sort((a, b) => a.fromDay.localeCompare(b.fromDay))
  return patched(held, {
    byUser: spans.length > 0 ? withKey(held.byUser, userId, spans) : without(held.byUser, userId),
  })
}
