// What the event form holds, and how it starts.
import { HOUR_MS } from '../../../../shared/days.ts'
import type { CommunityEvent, EventRepeatRule, EventScope, EventVisibility } from '../../../../shared/frames/index.ts'
import { addCalendarDays } from '../../../../shared/time/calendar-days.ts'
import { calendarDayTs, toZonedDateTimeValue } from '../../../../shared/time/wall-clock.ts'
import { calendarDayInZone, zoneOrDevice } from '../../../../shared/time/zones.ts'
import { isEditableSeries } from '../../../domains/calendar/index.ts'

/** With the times of the calendar's slot that was pressed. */
export interface CreateMode {
  kind: 'create'
  startsAt?: number
  endsAt?: number
}

export type FormMode = CreateMode | { kind: 'edit'; event: CommunityEvent; scope: EventScope }

/** What the server can do. */
export interface EventAbilities {
  repeatEnabled: boolean
  ringEnabled: boolean
  allDayEnabled: boolean
}

interface Times {
  /** "YYYY-MM-DDTHH:MM" on the clock of the form's zone. */
  start: string
  end: string
}

export interface Fields extends Times {
  title: string
  description: string
  /** Empty for none. */
  channelId: string
  visibility: EventVisibility
  ringing: boolean
  allDay: boolean
  firstDay: string
  lastDay: string
  invitees: readonly string[]
  repeats: boolean
  /** Until a day is pressed, the series meets on the weekday of its start. */
  days?: number
  timesAtUntick?: Times
}

/** The form as it opened. */
export interface Opening {
  event?: CommunityEvent
  /** Only in the edit of a whole series. */
  rule?: EventRepeatRule
  zone: string
  startsAt: number
  endsAt: number
  fields: Fields
}

export const dateOf = (dateTime: string): string => dateTime.slice(0, 10)

interface Surroundings {
  channels: readonly { id: string }[]
  /** Undefined until the roster has come. */
  members?: readonly { userId: string }[]
}

/** For a channel that was picked and has gone since. It may have been private, and none means everybody. */
export const GONE_CHANNEL = 'gone'

function channelStillThere({ channelId }: Fields, opened: Fields, channels: Surroundings['channels']): string {
  if (channels.some(({ id }) => id === channelId)) return channelId
  return channelId === '' || channelId === opened.channelId ? '' : GONE_CHANNEL
}

/** What the form shows and sends: a channel that was deleted has to be picked anew, and who has left can't be added. */
export function stillThere(fields: Fields, opened: Fields, { channels, members }: Surroundings): Fields {
  const isListed = new Set(members?.map(({ userId }) => userId))
  return {
    ...fields,
    channelId: channelStillThere(fields, opened, channels),
    invitees: members
      ? fields.invitees.filter((id) => opened.invitees.includes(id) || isListed.has(id))
      : fields.invitees,
  }
}

/** When the rule puts the sitting. One that had begun when the rule was changed is still at its old time. */
function scheduledTimes({ startsAt }: CommunityEvent, { startMinute, durationSec }: EventRepeatRule, zone: string) {
  const start = calendarDayTs(calendarDayInZone(startsAt, zone), startMinute, zone)
  return { startsAt: start, endsAt: start + durationSec * 1000 }
}

export function openForm(mode: FormMode, schedulingZone: string | null | undefined, now: number): Opening {
  const event = mode.kind === 'edit' ? mode.event : undefined
  const rule =
    mode.kind === 'edit' && mode.scope === 'series' && isEditableSeries(mode.event) ? event?.repeat : undefined
  const zone = zoneOrDevice(event ? rule?.zone : schedulingZone)
  const hour = new Date(now).setMinutes(0, 0, 0)
  const slot = mode.kind === 'edit' ? mode.event : mode
  const times = event && rule ? scheduledTimes(event, rule, zone) : slot
  const { startsAt = hour + HOUR_MS, endsAt = hour + 2 * HOUR_MS } = times
  const [start, end] = [toZonedDateTimeValue(startsAt, zone), toZonedDateTimeValue(endsAt, zone)]
  const fields: Fields = {
    start,
    end,
    title: event?.title ?? '',
    description: event?.description ?? '',
    channelId: event?.channelId ?? '',
    visibility: event?.visibility ?? 'channel',
    ringing: event?.ringing ?? false,
    allDay: event?.allDay === true,
    firstDay: event?.startDay ?? dateOf(start),
    lastDay: event?.endDay ?? dateOf(end),
    invitees: event?.attendees.map(({ userId }) => userId) ?? [],
    repeats: rule !== undefined,
    days: rule?.daysOfWeek,
  }
  return { event, rule, zone, startsAt, endsAt, fields }
}

const sameTimes = (a: Times, b?: Times) => a.start === b?.start && a.end === b.end

export function tickAllDay(fields: Fields): Fields {
  if (sameTimes(fields, fields.timesAtUntick)) return { ...fields, allDay: true }
  const [firstDay, endDay] = [dateOf(fields.start), dateOf(fields.end)]
  if (endDay <= firstDay) return { ...fields, allDay: true, firstDay, lastDay: firstDay }
  const lastDay = fields.end.endsWith('T00:00') ? addCalendarDays(endDay, -1) : endDay
  return { ...fields, allDay: true, firstDay, lastDay }
}

/** An all-day event's own times are midnights, which nobody means as a meeting. */
export function untickAllDay(fields: Fields, opened: Fields): Fields {
  const { firstDay } = fields
  const atMidnights = opened.allDay && sameTimes(fields, opened) && firstDay !== ''
  const { start, end } = atMidnights ? { start: `${firstDay}T09:00`, end: `${firstDay}T10:00` } : fields
  return { ...fields, allDay: false, start, end, timesAtUntick: { start, end } }
}
