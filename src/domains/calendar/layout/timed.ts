// Places events and working hours in a day, in minutes on this device's wall clock.
import { MINUTE_MS } from '../../../../shared/days.ts'
import type { DayBlock, DayBlocks } from '../../../../shared/frames/index.ts'
import { addCalendarDays } from '../../../../shared/time/calendar-days.ts'
import { calendarDayTs } from '../../../../shared/time/wall-clock.ts'
import { isValidTimeZone } from '../../../../shared/time/zones.ts'
import { allDayInstants } from '../event-days.ts'
import type { TimedEventItem } from './items.ts'

export const GRID_MINUTES = 1440

interface Extent {
  top: number
  height: number
}

export interface TimedPlacement extends Extent {
  item: TimedEventItem
  dayKey: string
  continuesBefore: boolean
  continuesAfter: boolean
  /** Its column among the events that overlap, and how many columns those take. */
  col: number
  cols: number
}

export interface HoursBand extends Extent, DayBlock {
  /** The contract's day, which for a night shift or in another zone may not be the day it is drawn on. */
  scheduleDay: string
  zone: string
}

interface Instants {
  startsAt: number
  endsAt: number
}

export function wallMinutes(ts: number): number {
  const date = new Date(ts)
  return date.getHours() * 60 + date.getMinutes()
}

export const overlaps = (a: Instants, b: Instants): boolean => a.startsAt < b.endsAt && a.endsAt > b.startsAt

function extentIn(day: Instants, { startsAt, endsAt }: Instants): Extent {
  const top = startsAt <= day.startsAt ? 0 : wallMinutes(startsAt)
  return { top, height: (endsAt >= day.endsAt ? GRID_MINUTES : wallMinutes(endsAt)) - top }
}

/** Takes entries that are sorted by `top`. */
function sideBySide(entries: readonly Omit<TimedPlacement, 'col' | 'cols'>[]): TimedPlacement[] {
  const placed: { entry: (typeof entries)[number]; col: number; columnEnds: number[] }[] = []
  let columnEnds: number[] = []
  for (const entry of entries) {
    if (columnEnds.every((end) => end <= entry.top)) columnEnds = []
    const free = columnEnds.findIndex((end) => end <= entry.top)
    const col = free < 0 ? columnEnds.length : free
    columnEnds[col] = entry.top + entry.height
    placed.push({ entry, col, columnEnds })
  }
  return placed.map(({ entry, col, columnEnds }) => ({ ...entry, col, cols: columnEnds.length }))
}

export const layoutTimed = (items: readonly TimedEventItem[], days: readonly string[], minMinutes = 20) =>
  days.flatMap((dayKey) => {
    const day = allDayInstants(dayKey, dayKey)
    const entries = items
      .filter((item) => overlaps(item, day) && item.endsAt > item.startsAt)
      .map((item) => {
        const { top, height } = extentIn(day, item)
        const continues = { continuesBefore: item.startsAt < day.startsAt, continuesAfter: item.endsAt > day.endsAt }
        return { item, dayKey, top, height: Math.max(minMinutes, height), ...continues }
      })
    return sideBySide(entries.sort((a, b) => a.top - b.top || b.height - a.height))
  })

/** Between the farthest zones, a night shift ends two dates after its own. */
const DAYS_AROUND = [-2, -1, 0, 1, 2]

/** A day whose hours or zone aren't known gets no bands, rather than wrong ones. */
export function hoursBands(
  viewerDay: string,
  blocksFor: (day: string) => DayBlocks | null | undefined,
  zoneFor: (day: string) => string | null | undefined,
): HoursBand[] {
  const day = allDayInstants(viewerDay, viewerDay)
  const bands = DAYS_AROUND.flatMap((offset) => {
    const scheduleDay = addCalendarDays(viewerDay, offset)
    const zone = zoneFor(scheduleDay)
    if (!zone || !isValidTimeZone(zone)) return []
    return (blocksFor(scheduleDay) ?? []).flatMap(({ startMinute, minutes }) => {
      const startsAt = calendarDayTs(scheduleDay, startMinute, zone)
      const block = { startsAt, endsAt: startsAt + minutes * MINUTE_MS }
      return overlaps(block, day) ? { ...extentIn(day, block), scheduleDay, zone, startMinute, minutes } : []
    })
  })
  return bands.filter(({ height }) => height > 0).sort((a, b) => a.top - b.top)
}
