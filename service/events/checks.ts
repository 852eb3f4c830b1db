/*
 * Lays the asked fields of an event over the stored ones and decides whether the outcome may be
 * kept. The check of details reads just what was asked, while the check of times needs a complete
 * set, so a partial change goes through timesOf first. Both checks return the key of a refusal, or
 * undefined when nothing is wrong. With ruleOf it is the other way round: undefined means the rule
 * was refused.
 */
import { DAY_MS } from '../../shared/days.ts'
import type { EventDetails, EventRepeatRule, EventTimes } from '../../shared/frames/index.ts'
import {
  MAX_EVENT_DESCRIPTION_LEN,
  MAX_EVENT_DURATION_SEC,
  MAX_EVENT_SPAN_DAYS,
  MAX_EVENT_TITLE_LEN,
  MINUTES_PER_DAY,
} from '../../shared/time/limits.ts'
import { isWholeBetween } from '../../shared/time/numbers.ts'
import { allDaySpanError } from '../../shared/time/occurrences.ts'
import { isValidTimeZone } from '../../shared/time/zones.ts'
import type { Access } from '../communities/access.ts'
import type { Refusal } from '../communities/refusals.ts'
import type { Context } from '../core/context.ts'
import { type Rule, seesChannel } from './records.ts'

const LAST_START_MS = Date.UTC(2998, 0)
const MAX_INTERVAL_WEEKS = 52

/** The asked fields laid over the stored ones. */
export const detailsOf = (asked: Partial<EventDetails>, stored: EventDetails): EventDetails => ({
  title: asked.title?.trim() ?? stored.title,
  description: asked.description ?? stored.description,
  channelId: asked.channelId === undefined ? stored.channelId : asked.channelId,
  ringing: asked.ringing ?? stored.ringing,
})

/**
 * Switching allDay off drops both day fields, so no stored day outlives it. A false flag is
 * returned as undefined.
 */
export function timesOf(asked: Partial<EventTimes>, stored: EventTimes): EventTimes {
  const allDay = asked.allDay ?? stored.allDay
  return {
    startsAt: asked.startsAt ?? stored.startsAt,
    endsAt: asked.endsAt ?? stored.endsAt,
    allDay: allDay || undefined,
    startDay: allDay ? (asked.startDay ?? stored.startDay) : undefined,
    endDay: allDay ? (asked.endDay ?? stored.endDay) : undefined,
  }
}

export function detailsFault(ctx: Context, access: Access, asked: Partial<EventDetails>): Refusal | undefined {
  const { title, description = '', channelId = null } = asked
  if (title !== undefined && !isWholeBetween(title.trim().length, 1, MAX_EVENT_TITLE_LEN)) return 'badEventTitle'
  if (description.length > MAX_EVENT_DESCRIPTION_LEN) return 'badValue'
  // A channel that was left out counts as null and passes, so a change of title alone isn't
  // refused over a channel the editor can't see.
  return seesChannel(ctx, access, channelId) ? undefined : 'noChannel'
}

export function timesFault(times: EventTimes, inSeries: boolean): Refusal | undefined {
  const { startsAt, endsAt, allDay, startDay = '', endDay = '' } = times
  // All-day spans are counted in days, and a clock change makes one of them longer.
  const longestMs = inSeries ? MAX_EVENT_DURATION_SEC * 1000 : (MAX_EVENT_SPAN_DAYS + (allDay ? 1 : 0)) * DAY_MS
  // The length must be at least 1 ms: a start and end of 5 give 0 and are refused, as is an end
  // before the start.
  const isSound = isWholeBetween(startsAt, 0, LAST_START_MS) && isWholeBetween(endsAt - startsAt, 1, longestMs)
  return isSound && !(allDay && (inSeries || allDaySpanError(startDay, endDay))) ? undefined : 'badEventTimes'
}

/** Undefined for a rule that can't be kept. */
export function ruleOf(asked: EventRepeatRule): Rule | undefined {
  const { freq, daysOfWeek, intervalWeeks, startMinute, durationSec, zone = '' } = asked
  // daysOfWeek is a mask of seven bits with at least one set, so 127 takes every day and 128 is
  // refused. A weekly rule may leave the interval out or give 1.
  const isSound =
    (freq === 'weekly' || freq === 'every-n-weeks') &&
    isWholeBetween(intervalWeeks ?? 1, 1, freq === 'weekly' ? 1 : MAX_INTERVAL_WEEKS) &&
    isWholeBetween(daysOfWeek, 1, 0b111_1111) &&
    isWholeBetween(startMinute, 0, MINUTES_PER_DAY - 1) &&
    isWholeBetween(durationSec, 1, MAX_EVENT_DURATION_SEC) &&
    isValidTimeZone(zone)
  return isSound ? { freq, daysOfWeek, intervalWeeks, startMinute, durationSec, zone } : undefined
}
