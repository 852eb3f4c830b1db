// A community's events. The server owns them, and expands a series into one record for each sitting.
import {
  amount,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'
import { calendarDay, minuteOfDay } from './time-readers.ts'

export type Rsvp = 'yes' | 'maybe' | 'no'
export type EventVisibility = 'channel' | 'invitees'
export type EventScope = 'occurrence' | 'series'

interface EventAttendee {
  userId: string
  rsvp?: Rsvp
}

export interface EventRepeatRule {
  /** "weekly" or "every-n-weeks"; a newer server may know others. */
  freq: string
  /** Bit 0 is Sunday. */
  daysOfWeek: number
  intervalWeeks?: number
  /** On the clock of `zone`. */
  startMinute: number
  durationSec: number
  zone?: string
}

export interface EventTimes {
  /** Of an all-day event: the midnights of the device that made it. */
  startsAt: number
  endsAt: number
  allDay?: boolean
  /** Both days belong to the event. */
  startDay?: string
  endDay?: string
}

/** What a series and each of its sittings have in common. */
export interface EventDetails {
  title: string
  description: string
  channelId: string | null
  /** Attendees are alerted on their phones when it starts. */
  ringing: boolean
}

export interface CommunityEvent extends EventDetails, EventTimes {
  id: string
  communityId: string
  timezone?: string
  visibility: EventVisibility
  /** "none" for a one-off. */
  recurrence: string
  repeat?: EventRepeatRule
  seriesId?: string
  /** YYYYMMDD: the day that the schedule gave this sitting. */
  seriesSlot?: string
  /** The sitting was changed on its own, and no longer follows its series. */
  detached?: boolean
  /** Those who were invited, and those who answered. */
  attendees: readonly EventAttendee[]
  /** Its call is running. */
  live?: boolean
  createdBy: string
}

export interface EventDraft extends EventDetails, EventTimes {
  visibility: EventVisibility
  inviteeIds?: readonly string[]
  inviteeBaseline?: readonly string[]
  repeat?: EventRepeatRule
}

/** An absent field keeps its stored value. */
export interface EventPatch extends Partial<EventDetails>, Partial<EventTimes> {
  visibility?: EventVisibility
  scope?: 'series'
  repeat?: EventRepeatRule
}

export interface InviteeChange {
  add: readonly string[]
  remove: readonly string[]
}

interface OnEvent {
  communityId: string
  eventId: string
}

export type EventClientFrame =
  | { type: 'community-events-req'; communityId: string }
  | { type: 'my-events-req'; reqId: string; communityIds?: readonly string[] }
  | ({ type: 'community-event-create'; communityId: string } & EventDraft)
  | ({ type: 'community-event-update'; reattach?: true } & OnEvent & EventPatch)
  | ({ type: 'community-event-delete'; scope?: EventScope } & OnEvent)
  | ({ type: 'community-event-rsvp'; rsvp: Rsvp } & OnEvent)
  | ({ type: 'community-event-invite' } & OnEvent & InviteeChange)
  | ({ type: 'community-event-join' } & OnEvent)

const repeatRule = recordOf<EventRepeatRule>({
  freq: text,
  daysOfWeek: orElse(amount, 0),
  intervalWeeks: optional(amount),
  startMinute: minuteOfDay,
  durationSec: amount,
  zone: optional(text),
})

const attendee = recordOf<EventAttendee>({ userId: id, rsvp: optional(oneOf('yes', 'maybe', 'no')) })

const communityEvent = recordOf<CommunityEvent>({
  id,
  communityId: id,
  title: text,
  description: orElse(text, ''),
  startsAt: time,
  endsAt: time,
  allDay: optional(flag),
  startDay: optional(calendarDay),
  endDay: optional(calendarDay),
  timezone: optional(text),
  channelId: orElse(id, null),
  visibility: orElse(oneOf('invitees'), 'channel'),
  ringing: orElse(flag, false),
  recurrence: orElse(text, 'none'),
  repeat: optional(repeatRule),
  seriesId: optional(id),
  seriesSlot: optional(text),
  detached: optional(flag),
  attendees: orElse(uniqueListOf(attendee, 'userId'), []),
  live: optional(flag),
  createdBy: orElse(text, ''),
})

export const EVENT_FRAMES = {
  'community-events': { communityId: id, events: uniqueListOf(communityEvent, 'id') },
  'my-events-done': { reqId: optional(text), skipped: orElse(listOf(id), []) },
  'community-event-upsert': { communityId: id, event: communityEvent },
  'community-event-removed': { communityId: id, eventId: id },
  'community-event-room': { communityId: id, eventId: id, roomId: id },
  /** `kind` is "start" when it starts now, anything else when it starts soon. */
  'community-event-reminder': { kind: orElse(text, 'soon'), event: communityEvent },
} satisfies FrameTable
