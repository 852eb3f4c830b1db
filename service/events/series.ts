// Makes a series' sittings, and keeps them on its schedule.
import { DAY_MS } from '../../shared/days.ts'
import { calendarDayFromDayNumber, dayNumberFromKey } from '../../shared/time/calendar-days.ts'
import { type WeeklyOccurrenceRule, weeklySlots } from '../../shared/time/occurrences.ts'
import { calendarDayTs } from '../../shared/time/wall-clock.ts'
import { type Context, newId } from '../core/context.ts'
import { updateRow } from '../store/table.ts'
import { allSeries, type Event, events, type Series, sittingsOf } from './records.ts'

/**
 * A series starts with this much schedule made, and each roll sets the end this far past the
 * current time again.
 */
const MADE_AHEAD_MS = 366 * DAY_MS
const KEPT_BACK_MS = 92 * DAY_MS

/**
 * Puts a stored series into the shape that `weeklySlots` reads. The first day loses its dashes, so
 * '2030-03-05' becomes '20300305'.
 */
const weeklyRule = ({ repeat, firstDay }: Series): WeeklyOccurrenceRule => ({
  ...repeat,
  daysMask: repeat.daysOfWeek,
  firstDayKey: firstDay.replaceAll('-', ''),
})

const firstMoment = ({ firstDay, repeat }: Series) => calendarDayTs(firstDay, 0, repeat.zone)

/**
 * The fields a sitting takes from its series. `detached` is listed as undefined so that spreading
 * these fields over a changed sitting clears its mark. The end counts elapsed time: a
 * `durationSec` of 5400 puts it 5,400,000 ms after the start.
 */
const following = ({ details, repeat }: Series, startsAt: number) => ({
  ...details,
  repeat,
  startsAt,
  endsAt: startsAt + repeat.durationSec * 1000,
  detached: undefined,
})

/** The fields of this sitting when it follows the series. Undefined if the series no longer meets on its day. */
export function onSchedule(series: Series, { seriesSlot = '' }: Event) {
  const { startMinute, zone } = series.repeat
  // The slot names the day and the rule gives the time, so a new start minute moves a sitting
  // while its slot stays the same.
  const startsAt = calendarDayTs(calendarDayFromDayNumber(dayNumberFromKey(seriesSlot)), startMinute, zone)
  const meets = weeklySlots(weeklyRule(series), startsAt, startsAt).some(({ slot }) => slot === seriesSlot)
  return meets ? following(series, startsAt) : undefined
}

/**
 * Can run again over a range that is already filled: slots that have a sitting, even a detached
 * one, and cancelled slots are skipped.
 */
function makeSittings(ctx: Context, series: Series, from: number) {
  const { id: seriesId, communityId, createdBy } = series
  const taken = new Set([...series.cancelledSlots, ...sittingsOf(ctx, seriesId).map(({ seriesSlot }) => seriesSlot)])
  const slots = weeklySlots(weeklyRule(series), Math.max(from, firstMoment(series)), series.madeUntil)
  for (const { slot: seriesSlot, start: startsAt } of slots) {
    if (taken.has(seriesSlot)) continue
    const id = newId(ctx, 'e')
    const own = { id, communityId, createdBy, seriesId, seriesSlot, visibility: 'channel', attendees: [] } as const
    events(ctx).set(id, { ...own, ...following(series, startsAt) })
  }
}

export function addSeries(ctx: Context, fields: Omit<Series, 'id' | 'madeUntil' | 'cancelledSlots'>): void {
  const now = ctx.clock.now()
  const begins = calendarDayTs(fields.firstDay, 0, fields.repeat.zone)
  // Counting from the later of the two moments gives a series that begins far ahead its full 366
  // days of sittings too.
  const series = {
    ...fields,
    id: newId(ctx, 's'),
    madeUntil: Math.max(now, begins) + MADE_AHEAD_MS,
    cancelledSlots: [],
  }
  allSeries(ctx).set(series.id, series)
  // A series that began 200 days ago gets sittings from the last 92 days, not from its first day.
  makeSittings(ctx, series, now - KEPT_BACK_MS)
}

/** Sittings that have begun, and those that were changed on their own, only learn the new rule. */
export function changeSeries(ctx: Context, seriesId: string, changes: Pick<Series, 'details' | 'repeat'>): void {
  const now = ctx.clock.now()
  const series = updateRow(allSeries(ctx), seriesId, changes)
  // The series row is already updated here, so `onSchedule` judges by the new rule. After a move
  // from Monday to Tuesday, coming Mondays are deleted, and `makeSittings` then adds the Tuesdays.
  for (const sitting of sittingsOf(ctx, seriesId)) {
    const fields = sitting.detached || sitting.startsAt <= now ? { repeat: series.repeat } : onSchedule(series, sitting)
    if (fields) updateRow(events(ctx), sitting.id, fields)
    else events(ctx).delete(sitting.id)
  }
  makeSittings(ctx, series, now)
}

/**
 * True once less than 365 days are left. A roll sets 366, so a series needs the next one after
 * more than a day.
 */
export const needsRolling = (ctx: Context, { madeUntil }: Series): boolean =>
  madeUntil < ctx.clock.now() + MADE_AHEAD_MS - DAY_MS

/** Makes the sittings that have come into view, and forgets those that are long past. */
export function rollSeries(ctx: Context, { id, madeUntil }: Series): void {
  const now = ctx.clock.now()
  for (const sitting of sittingsOf(ctx, id)) if (sitting.endsAt < now - KEPT_BACK_MS) events(ctx).delete(sitting.id)
  const series = updateRow(allSeries(ctx), id, { madeUntil: now + MADE_AHEAD_MS })
  // `madeUntil` is still the old end here, so making resumes one millisecond after it. After a
  // long pause, the second bound leaves out days that would be forgotten again.
  makeSittings(ctx, series, Math.max(madeUntil + 1, now - KEPT_BACK_MS))
}
