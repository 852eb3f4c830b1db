// Tells each connected member what a change did to the events that they can see.
import type { ServerFrameOf } from '../../shared/frames/index.ts'
import { type Access, everyoneIn, isPrivate, presentIn, sees } from '../communities/access.ts'
import type { Channel } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import { callersOf } from '../core/peers.ts'
import { updateRow } from '../store/table.ts'
import {
  allSeries,
  canSee,
  type Event,
  eventList,
  eventRecord,
  events,
  eventsIn,
  seesChannel,
  seriesIn,
} from './records.ts'
import { remindDue } from './reminders.ts'
import { evictBarred } from './rooms.ts'

/** Up to this many changed events go one by one. */
const FEW = 20

function visibleTo(ctx: Context, access: Access): Map<string, Event> {
  const visible = eventsIn(ctx, access.community.id).filter((event) => canSee(ctx, access, event))
  return new Map(visible.map((event) => [event.id, event]))
}

/** Gives everyone who sees the same of an event the same frame, so that it is written out once. */
function createUpserts(ctx: Context) {
  const built = new Map<string, ServerFrameOf<'community-event-upsert'>>()
  return (access: Access, event: Event) => {
    const key = `${event.id}:${seesChannel(ctx, access, event.channelId)}`
    const { communityId } = event
    const frame = built.get(key) ?? {
      type: 'community-event-upsert',
      communityId,
      event: eventRecord(ctx, access, event),
    }
    built.set(key, frame)
    return frame
  }
}

function newsFor(ctx: Context, access: Access, before: Map<string, Event>, upsertOf: ReturnType<typeof createUpserts>) {
  const communityId = access.community.id
  const after = visibleTo(ctx, access)
  const lost = [...before.keys()].filter((id) => !after.has(id))
  const changed = [...after.values()].filter((event) => event !== before.get(event.id))
  // A new daily series changes hundreds of events. The whole list is shorter only where it holds little else.
  const count = lost.length + changed.length
  if (count > FEW && count > after.size / 2) return [eventList(ctx, access)]
  return [
    ...lost.map((eventId) => ({ type: 'community-event-removed' as const, communityId, eventId })),
    ...changed.map((event) => upsertOf(access, event)),
  ]
}

/** Call it before changing events or rights, and the function that it returns afterwards. */
export function watchEvents(ctx: Context, communityId: string): () => void {
  const before = new Map(presentIn(ctx, communityId).map((access) => [access.userId, visibleTo(ctx, access)]))
  return () => {
    const upsertOf = createUpserts(ctx)
    for (const access of presentIn(ctx, communityId)) {
      const seen = before.get(access.userId)
      const news = seen ? newsFor(ctx, access, seen, upsertOf) : []
      for (const caller of callersOf(ctx, access.userId)) for (const frame of news) caller.send(frame)
    }
    evictBarred(ctx, communityId)
    remindDue(ctx)
  }
}

export function changeEvents(ctx: Context, communityId: string, work: () => void): void {
  const tellMembers = watchEvents(ctx, communityId)
  work()
  tellMembers()
}

/** Without its channel an event is everybody's, so the events of a channel that was hidden from anyone go with it. */
export function releaseChannelEvents(ctx: Context, channel: Channel): void {
  const { id, communityId } = channel
  const wasHidden =
    isPrivate(channel) || everyoneIn(ctx, communityId).some((each) => !each.isBot && !sees(each, channel))
  for (const series of seriesIn(ctx, communityId).filter(({ details }) => details.channelId === id)) {
    if (wasHidden) allSeries(ctx).delete(series.id)
    else updateRow(allSeries(ctx), series.id, { details: { ...series.details, channelId: null } })
  }
  for (const event of eventsIn(ctx, communityId)) {
    const isHere = event.channelId === id
    if (isHere && wasHidden && event.visibility === 'channel') events(ctx).delete(event.id)
    else if (isHere) updateRow(events(ctx), event.id, { channelId: null })
    const { seriesId } = events(ctx).get(event.id) ?? {}
    // A sitting that was moved to another channel outlives its series as a one-off.
    if (seriesId && !allSeries(ctx).has(seriesId)) updateRow(events(ctx), event.id, WITHOUT_SERIES)
  }
}

const WITHOUT_SERIES = { seriesId: undefined, seriesSlot: undefined, repeat: undefined, detached: undefined }

export function deleteEventsIn(ctx: Context, communityId: string): void {
  for (const { id } of eventsIn(ctx, communityId)) events(ctx).delete(id)
  for (const { id } of seriesIn(ctx, communityId)) allSeries(ctx).delete(id)
}
