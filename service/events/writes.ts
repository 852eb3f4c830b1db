/*
 * Creates, changes, deletes and answers events, whether they stand alone or are sittings of a
 * weekly series. Actions on an existing event look it up through `eventFor` with the actor, then
 * check the request, and give back a refusal code, or undefined once the change is made. Table
 * edits run inside a callback given to `changeEvents`; `addEvent` is the exception and leaves that
 * to its caller. A change to one sitting marks it detached, while a change to the whole series
 * goes through `changeSeries`, which passes over detached sittings except for their rule.
 */
import type { EventDraft, EventPatch } from '../../shared/frames/index.ts'
import { MAX_EVENT_INVITEES } from '../../shared/time/limits.ts'
import { calendarDayInZone } from '../../shared/time/zones.ts'
import type { Action, Actor, Asked } from '../communities/actors.ts'
import { memberOf } from '../communities/records.ts'
import type { Refusal } from '../communities/refusals.ts'
import { type Context, newId } from '../core/context.ts'
import { updateRow } from '../store/table.ts'
import { changeEvents } from './changes.ts'
import { detailsFault, detailsOf, ruleOf, timesFault, timesOf } from './checks.ts'
import { allSeries, canSee, type Event, eventFor, events, type Series, seesChannel, sittingsOf } from './records.ts'
import { addSeries, changeSeries, onSchedule } from './series.ts'

type Outcome = Refusal | undefined

/**
 * Returns undefined, the value for success, so it can stand at the end of a `??` chain and run
 * only when no check found a fault.
 */
function setFields(ctx: Context, { id, communityId }: Event, fields: Partial<Event>): undefined {
  changeEvents(ctx, communityId, () => updateRow(events(ctx), id, fields))
}

/**
 * The limit counts only when someone is added, so people can still be removed from a list that is
 * over it. With nobody added, both checks pass.
 */
function inviteesFault(ctx: Context, actor: Actor, added: readonly string[], total: number): Outcome {
  if (added.length > 0 && total > MAX_EVENT_INVITEES) return 'tooManyInvitees'
  return added.every((userId) => memberOf(ctx, actor.community.id, userId)) ? undefined : 'noMember'
}

/** Undefined also when the series is held in a channel that is hidden from the actor. */
function seriesOf(ctx: Context, actor: Actor, { seriesId = '' }: Event): Series | undefined {
  const series = allSeries(ctx).get(seriesId)
  return series && seesChannel(ctx, actor, series.details.channelId) ? series : undefined
}

/** Adds it without telling anyone. */
export const addEvent: Action<EventDraft> = (ctx, actor, draft) => {
  const { visibility, repeat: asked } = draft
  const [details, times] = [detailsOf(draft, draft), timesOf(draft, draft)]
  // Repeated ids are dropped before they are counted against the limit. With any other visibility
  // the draft's invitees are ignored.
  const invitees = visibility === 'invitees' ? [...new Set(draft.inviteeIds)] : []
  const fault =
    detailsFault(ctx, actor, draft) ??
    timesFault(times, asked !== undefined) ??
    inviteesFault(ctx, actor, invitees, invitees.length)
  if (fault) return fault
  const origin = { communityId: actor.community.id, createdBy: actor.userId }
  // A repeating draft gets no event row of its own: `addSeries` makes the sittings. They are all
  // made with channel visibility, so any other is refused.
  if (asked) {
    const repeat = ruleOf(asked)
    if (!repeat || visibility !== 'channel') return 'badRepeat'
    // The first day is taken in the series' zone: a start at 23:30 UTC falls on the next day in a
    // zone one hour ahead.
    addSeries(ctx, { ...origin, details, repeat, firstDay: calendarDayInZone(times.startsAt, repeat.zone) })
    return
  }
  const id = newId(ctx, 'e')
  events(ctx).set(id, {
    id,
    ...origin,
    ...details,
    ...times,
    visibility,
    attendees: invitees.map((userId) => ({ userId })),
  })
}

export const createEvent: Action<EventDraft> = (ctx, actor, draft) => {
  // Carries the result out of the callback, which has to have run by the time `changeEvents`
  // returns.
  let outcome: Outcome
  changeEvents(ctx, actor.community.id, () => {
    outcome = addEvent(ctx, actor, draft)
  })
  return outcome
}

/** Whoever saves an invite-only event goes on seeing it, and doesn't clear a channel that is hidden from them. */
function keptWhenInviteOnly(ctx: Context, actor: Actor, event: Event, patch: EventPatch): Partial<Event> {
  const { userId } = actor
  // Tested on a copy that is already invite-only, so the actor joins the attendees only if the
  // change would hide the event from them.
  const staysIn = canSee(ctx, actor, { ...event, visibility: 'invitees' })
  const keepsChannel = !patch.channelId && !seesChannel(ctx, actor, event.channelId)
  return {
    ...(!staysIn && { attendees: [...event.attendees, { userId }] }),
    ...(keepsChannel && { channelId: event.channelId }),
  }
}

function updateOne(ctx: Context, actor: Actor, event: Event, patch: EventPatch): Outcome {
  const inSeries = event.seriesId !== undefined
  const times = timesOf(patch, event)
  const { visibility = event.visibility } = patch
  if (inSeries && visibility !== 'channel') return 'badRepeat'
  const kept = visibility === 'invitees' && keptWhenInviteOnly(ctx, actor, event, patch)
  // `kept` comes after the details so that a preserved channel wins over a cleared one; when it is
  // false, spreading it adds nothing. A sitting becomes detached here, which protects its new
  // fields from later changes to the series.
  const fields = { ...detailsOf(patch, event), ...times, ...kept, visibility, detached: inSeries || undefined }
  return timesFault(times, inSeries) ?? setFields(ctx, event, fields)
}

/** A series keeps its zone: its sittings' slots are days of that zone. */
function updateSeries(ctx: Context, series: Series, patch: EventPatch): Outcome {
  // Without a new rule in the patch, the present one is used again. The zone is set last, so one
  // sent in the patch has no effect.
  const repeat = ruleOf({ ...(patch.repeat ?? series.repeat), zone: series.repeat.zone })
  if (!repeat) return 'badRepeat'
  const details = detailsOf(patch, series.details)
  changeEvents(ctx, series.communityId, () => changeSeries(ctx, series.id, { details, repeat }))
}

export const updateEvent: Action<Asked<'community-event-update'>> = (ctx, actor, asked) => {
  const event = eventFor(ctx, actor, asked.eventId)
  if (!event) return 'noEvent'
  const fault = detailsFault(ctx, actor, asked)
  if (fault) return fault
  if (!asked.reattach && !asked.scope) return updateOne(ctx, actor, event, asked)
  const series = seriesOf(ctx, actor, event)
  if (!series) return 'noSeries'
  // Reattaching wins over a scope when both are sent. It takes its fields from the series alone,
  // so the details in the request are not stored.
  if (!asked.reattach) return updateSeries(ctx, series, asked)
  const fields = onSchedule(series, event)
  return fields ? setFields(ctx, event, fields) : 'offSchedule'
}

export const deleteEvent: Action<Asked<'community-event-delete'>> = (ctx, actor, { eventId, scope }) => {
  const event = eventFor(ctx, actor, eventId)
  if (!event) return 'noEvent'
  // Looked up without regard to the channel, because deleting a single sitting must be noted on
  // its series even if the actor can't see that channel. Deleting the whole series does need that
  // sight.
  const series = allSeries(ctx).get(event.seriesId ?? '')
  if (scope === 'series' && !seriesOf(ctx, actor, event)) return 'noSeries'
  changeEvents(ctx, event.communityId, () => {
    events(ctx).delete(eventId)
    if (series && scope === 'series') {
      for (const { id } of sittingsOf(ctx, series.id)) events(ctx).delete(id)
      allSeries(ctx).delete(series.id)
    } else if (series && event.seriesSlot) {
      // Without this note, the next `makeSittings` over that day would bring the deleted sitting
      // back.
      updateRow(allSeries(ctx), series.id, { cancelledSlots: [...series.cancelledSlots, event.seriesSlot] })
    }
  })
}

export const answerEvent: Action<Asked<'community-event-rsvp'>> = (ctx, actor, { eventId, rsvp }) => {
  const event = eventFor(ctx, actor, eventId)
  if (!event) return 'noEvent'
  const answer = { userId: actor.userId, rsvp }
  // A first answer is appended, so someone who wasn't listed becomes an attendee by answering. A
  // later answer replaces the earlier entry in its place, in a new array.
  const at = event.attendees.findIndex(({ userId }) => userId === actor.userId)
  return setFields(ctx, event, { attendees: at < 0 ? [...event.attendees, answer] : event.attendees.with(at, answer) })
}

export const inviteToEvent: Action<Asked<'community-event-invite'>> = (ctx, actor, { eventId, add, remove }) => {
  const event = eventFor(ctx, actor, eventId)
  if (!event) return 'noEvent'
  const kept = event.attendees.filter(({ userId }) => !remove.includes(userId))
  // People already listed keep their entry and their answer. Someone in both `remove` and `add`
  // loses the old entry and returns with a new one, without an answer.
  const added = [...new Set(add)].filter((id) => !kept.some(({ userId }) => userId === id))
  const attendees = [...kept, ...added.map((userId) => ({ userId }))]
  // The creator takes up no place: a list of the creator and exactly `MAX_EVENT_INVITEES` others
  // still passes.
  const total = attendees.filter(({ userId }) => userId !== event.createdBy).length
  return inviteesFault(ctx, actor, added, total) ?? setFields(ctx, event, { attendees })
}
