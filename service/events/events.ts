/*
 * Connects the frames about community events to the code that answers them. Each entry pairs the
 * shape a frame must have with its handler, and most handlers are wrapped in the right or
 * membership they need. Reads are answered here, and a read can also write: a series that has run
 * short of sittings is extended before the list goes out. Greeting and farewell both run
 * remindDue, since its timer depends on who is connected.
 */
import type { EventRepeatRule } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { MY_EVENTS_RETRY_MAX } from '../../shared/time/limits.ts'
import { type Access, accessesOf } from '../communities/access.ts'
import { type Action, needing } from '../communities/actors.ts'
import { IN_COMMUNITY, ids } from '../communities/checks.ts'
import { flag, id, oneOf, optional, orNull, shaped, text, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { perService } from '../store/table.ts'
import { changeEvents } from './changes.ts'
import { eventList, seriesIn } from './records.ts'
import { remindDue } from './reminders.ts'
import { eventRooms, joinEvent } from './rooms.ts'
import { needsRolling, rollSeries } from './series.ts'
import { answerEvent, createEvent, deleteEvent, inviteToEvent, updateEvent } from './writes.ts'

/** The communities that a read of all of a person's events skips. */
export const withheld = perService(() => new Set<string>())

const ON_EVENT = { ...IN_COMMUNITY, eventId: id }
const visibility = oneOf('channel', 'invitees')

/**
 * Checks the types of the fields only. Ranges, the day mask and the zone are judged by ruleOf.
 */
const repeatRule = shaped<EventRepeatRule>({
  freq: text,
  daysOfWeek: time,
  intervalWeeks: optional(time),
  startMinute: time,
  durationSec: time,
  zone: optional(id),
})

const EXTRAS = {
  allDay: optional(flag),
  startDay: optional(text),
  endDay: optional(text),
  repeat: optional(repeatRule),
}

const DRAFT = {
  ...IN_COMMUNITY,
  ...EXTRAS,
  title: text,
  description: text,
  startsAt: time,
  endsAt: time,
  channelId: orNull(id),
  visibility,
  ringing: flag,
  inviteeIds: optional(ids),
}

/**
 * Every field but the ids may be missing, and a missing one keeps what is stored. For channelId
 * that differs from null, which asks for no channel. Without a scope the change is for one
 * sitting.
 */
const PATCH = {
  ...ON_EVENT,
  ...EXTRAS,
  title: optional(text),
  description: optional(text),
  startsAt: optional(time),
  endsAt: optional(time),
  channelId: optional(orNull(id)),
  visibility: optional(visibility),
  ringing: optional(flag),
  scope: optional(oneOf('series')),
  reattach: optional(oneOf(true)),
}

function sendList(ctx: Context, access: Access, send: Caller['send']) {
  const { id: communityId } = access.community
  // The series to extend are picked out before the first one changes, and all are extended before
  // the list is read, so the new sittings are in it.
  for (const series of seriesIn(ctx, communityId).filter((each) => needsRolling(ctx, each))) {
    changeEvents(ctx, communityId, () => rollSeries(ctx, series))
  }
  send(eventList(ctx, access))
}

/**
 * The actor serves both as the access to judge by and as the one to reply to. The result is
 * dropped because an action's return value is read as a refusal.
 */
const list: Action<unknown> = (ctx, actor) => void sendList(ctx, actor, actor.reply)

function sendMine(ctx: Context, caller: Caller, frame: { reqId: string; communityIds?: readonly string[] }) {
  // No list means all communities of the caller, while an empty list means none. Starting from the
  // caller's own accesses leaves out any id of a community they don't belong to.
  const named = frame.communityIds?.slice(0, MY_EVENTS_RETRY_MAX)
  const asked = accessesOf(ctx, caller.userId).filter(({ community }) => named?.includes(community.id) ?? true)
  const skipped = asked.map(({ community }) => community.id).filter((communityId) => withheld(ctx).has(communityId))
  for (const access of asked) if (!skipped.includes(access.community.id)) sendList(ctx, access, caller.send)
  // Sent last, so the client knows that no more lists follow for this reqId and which communities
  // it may ask for again.
  caller.send({ type: 'my-events-done', reqId: frame.reqId, skipped })
}

export const communityEvents: Domain = {
  features: { myEvents: true, eventRinging: true, eventAllDay: true, eventRepeatFreqs: ['weekly', 'every-n-weeks'] },
  frames: [
    on('community-events-req', IN_COMMUNITY, needing('member', list)),
    on('my-events-req', { reqId: id, communityIds: optional(ids) }, sendMine),
    on('community-event-create', DRAFT, needing(PERM.MANAGE_EVENTS, createEvent)),
    on('community-event-update', PATCH, needing(PERM.MANAGE_EVENTS, updateEvent)),
    on(
      'community-event-delete',
      { ...ON_EVENT, scope: optional(oneOf('occurrence', 'series')) },
      needing(PERM.MANAGE_EVENTS, deleteEvent),
    ),
    on('community-event-invite', { ...ON_EVENT, add: ids, remove: ids }, needing(PERM.MANAGE_EVENTS, inviteToEvent)),
    on('community-event-rsvp', { ...ON_EVENT, rsvp: oneOf('yes', 'maybe', 'no') }, needing('member', answerEvent)),
    on('community-event-join', ON_EVENT, needing(PERM.JOIN_CALL, joinEvent)),
  ],
  rooms: eventRooms,
  greet: remindDue,
  farewell: remindDue,
}
