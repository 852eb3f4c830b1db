// What the gateway asks about changes of events that waited for a connection.
import { isolate } from '../../../shared/bidi.ts'
import type { ClientFrame, ClientFrameOf, CommunityEvent } from '../../../shared/frames/index.ts'
import type { SettingValues } from '../../../shared/outbox.ts'
import { namedIn, type Setting } from '../../ground/gateway/revision.ts'
import type { EventsState } from './event-state.ts'

type EventChange = ClientFrameOf<'community-event-update' | 'community-event-rsvp'>

function setsOf(frame: EventChange): SettingValues {
  if (frame.type === 'community-event-rsvp') return { rsvp: frame.rsvp }
  const { type, communityId, eventId, scope, reattach, ...fields } = frame
  if (reattach) return { detached: undefined }
  return namedIn(fields)
}

/** What the server holds under the same names. */
function valuesOf(event: CommunityEvent, selfId: string | null): SettingValues {
  const { title, description, startsAt, endsAt, channelId, ringing, attendees } = event
  return {
    ...event,
    allDay: event.allDay ?? false,
    rsvp: attendees.find(({ userId }) => userId === selfId)?.rsvp,
    // Going back to the schedule discards these, so it gives way to newer ones.
    detached: event.detached && { title, description, startsAt, endsAt, channelId, ringing },
  }
}

/** Of a series the last sitting that follows it, since those that have begun keep what they had. */
function subjectIn(events: readonly CommunityEvent[], frame: EventChange): CommunityEvent | undefined {
  const event = events.find(({ id }) => id === frame.eventId)
  if (!event?.seriesId || !('scope' in frame)) return event
  const sittings = events.filter(({ seriesId, detached }) => seriesId === event.seriesId && !detached)
  return sittings.toSorted((a, b) => a.startsAt - b.startsAt).at(-1) ?? event
}

export function eventSetting(
  { communityEvents, staleEvents }: EventsState,
  selfId: string | null,
  frame: ClientFrame,
): Setting | undefined {
  if (frame.type !== 'community-event-update' && frame.type !== 'community-event-rsvp') return undefined
  const { communityId, eventId } = frame
  const sets = setsOf(frame)
  const events = communityEvents[communityId]
  const event = events && subjectIn(events, frame)
  const values = event && valuesOf(event, selfId)
  const held = values && Object.fromEntries(Object.keys(sets).map((name) => [name, values[name]]))
  return {
    key: `${frame.type} ${'scope' in frame && event?.seriesId ? event.seriesId : eventId}`,
    family: frame.type === 'community-event-update' ? event?.seriesId : undefined,
    sets,
    held: events && (held ?? null),
    isFresh: events !== undefined && !staleEvents[communityId],
    reads: [{ type: 'community-events-req', communityId }],
    labelOf: () =>
      `${frame.type === 'community-event-rsvp' ? 'Your answer' : 'Event'} (${isolate(event?.title ?? 'an event')})`,
  }
}
