import { DEFAULT_FIRST_WEEKDAY, dayKey, weekdayLabels } from '../../../shared/days.ts'
import type { CommunityEvent, EventRepeatRule } from '../../../shared/frames/index.ts'
import { dayCount, dayNumberFromKey, weekdayOfDayNumber } from '../../../shared/time/calendar-days.ts'
import { maskHasWeekday, weekdayBit } from '../../../shared/time/occurrences.ts'
import { calendarDayTs } from '../../../shared/time/wall-clock.ts'
import { calendarDayInZone, isValidTimeZone, zoneOrDevice } from '../../../shared/time/zones.ts'

const SLOT = /^(?!0000)\d{4}(?!00)\d\d(?!00)\d\d$/

export const repeatDayOptions = (firstWeekday = DEFAULT_FIRST_WEEKDAY) =>
  weekdayLabels(firstWeekday).map((label, index) => {
    const weekday = (firstWeekday + index) % 7
    return { weekday, label, bit: weekdayBit(weekday) }
  })

const repeatDayLabels = (mask: number, firstWeekday?: number) =>
  repeatDayOptions(firstWeekday).flatMap(({ weekday, label }) => (maskHasWeekday(mask, weekday) ? label : []))

/** Undefined for a rule that this version can't describe. */
export function repeatRuleLabel(rule: EventRepeatRule | undefined, firstWeekday?: number): string | undefined {
  if (rule?.freq !== 'weekly' && rule?.freq !== 'every-n-weeks') return undefined
  const days = repeatDayLabels(rule.daysOfWeek, firstWeekday).join(', ')
  const every = rule.intervalWeeks ?? 1
  if (!days) return undefined
  if (every <= 1) return `Repeats weekly on ${days}`
  return rule.freq === 'every-n-weeks' ? `Repeats every ${every} weeks on ${days}` : undefined
}

/** The rule of an event on this device's clock, where a Monday in Auckland may begin on a Sunday. */
export function eventRepeatLabel({ startsAt, repeat }: CommunityEvent): string | undefined {
  if (!repeat) return undefined
  const zone = zoneOrDevice(repeat.zone)
  const day = calendarDayInZone(startsAt, zone)
  const shift = dayCount(day, dayKey(calendarDayTs(day, repeat.startMinute, zone))) - 1
  const meets = (weekday: number) => maskHasWeekday(repeat.daysOfWeek, (weekday - shift + 7) % 7)
  const daysOfWeek = repeatDayOptions().reduce((mask, { weekday, bit }) => mask | (meets(weekday) ? bit : 0), 0)
  return repeatRuleLabel({ ...repeat, daysOfWeek })
}

/** The form shows a series on the clock of its zone, so this device must know that zone. */
export const isEditableSeries = ({ seriesId, repeat }: CommunityEvent): boolean =>
  Boolean(seriesId && repeatRuleLabel(repeat)) && (!repeat?.zone || isValidTimeZone(repeat.zone))

/** A sitting can't go back to a weekday on which its series no longer meets. */
export function canResetToSchedule({ detached, seriesId, seriesSlot = '', repeat }: CommunityEvent): boolean {
  if (!detached || !seriesId || !repeat || !SLOT.test(seriesSlot)) return false
  return maskHasWeekday(repeat.daysOfWeek, weekdayOfDayNumber(dayNumberFromKey(seriesSlot)))
}
