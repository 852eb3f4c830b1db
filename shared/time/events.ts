// The rules about an event's times that the page and the service share.
import type { EventTimes } from '../frames/index.ts'
import { EVENT_JOIN_GRACE_SEC, MAX_EVENT_DURATION_SEC } from './limits.ts'

/** A marker stands on the calendar without a call and without reminders. */
export const isEventMarker = ({ allDay, startsAt, endsAt }: EventTimes): boolean =>
  allDay === true || endsAt - startsAt > MAX_EVENT_DURATION_SEC * 1000

export function canJoinEvent(event: EventTimes, now: number): boolean {
  const graceMs = EVENT_JOIN_GRACE_SEC * 1000
  return !isEventMarker(event) && now >= event.startsAt - graceMs && now <= event.endsAt + graceMs
}
