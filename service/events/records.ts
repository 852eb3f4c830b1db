// Each sitting of a series is a row of its own, so that it keeps its id and its answers.
import type { CommunityEvent, EventDetails, EventRepeatRule } from '../../shared/frames/index.ts'
import { type Access, sees } from '../communities/access.ts'
import { channels } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex, orderedIndex } from '../store/indexes.ts'
import { storedTable, transientTable } from '../store/table.ts'

export type Event = Frozen<Omit<CommunityEvent, 'live' | 'recurrence' | 'timezone'>>

export type Rule = EventRepeatRule & { zone: string }

export type Series = Frozen<{
  id: string
  communityId: string
  createdBy: string
  details: EventDetails
  repeat: Rule
  /** In the rule's zone. */
  firstDay: string
  /** Sittings that start up to this time have been made. */
  madeUntil: number
  cancelledSlots: string[]
}>

export const events = storedTable<Event>('events')
export const allSeries = storedTable<Series>('event-series')

/** By event: its running call, and the people who are in it or on their way. */
export const runningCalls = transientTable<{ roomId: string; seated: Set<string> }>()

const byStart = orderedIndex(
  events,
  (event) => event.communityId,
  (event) => event.startsAt,
)

export const eventsIn = (ctx: Context, communityId: string): Event[] => [...byStart(ctx, communityId)]
export const sittingsOf = groupIndex(events, (event) => event.seriesId ?? '')
export const seriesIn = groupIndex(allSeries, (series) => series.communityId)

/** True without a channel. */
export function seesChannel(ctx: Context, access: Access, channelId: string | null): boolean {
  if (channelId === null) return true
  const channel = channels(ctx).get(channelId)
  return channel !== undefined && sees(access, channel)
}

/** No right opens an invite-only event. */
export function canSee(ctx: Context, access: Access, event: Event): boolean {
  if (event.communityId !== access.community.id) return false
  if (event.visibility === 'channel') return seesChannel(ctx, access, event.channelId)
  return event.createdBy === access.userId || event.attendees.some(({ userId }) => userId === access.userId)
}

/** Undefined also for an event that is hidden from this member. */
export function eventFor(ctx: Context, access: Access, eventId: string): Event | undefined {
  const event = events(ctx).get(eventId)
  return event && canSee(ctx, access, event) ? event : undefined
}

export const eventRecord = (ctx: Context, access: Access, event: Event): Frozen<CommunityEvent> => ({
  ...event,
  channelId: seesChannel(ctx, access, event.channelId) ? event.channelId : null,
  recurrence: event.repeat?.freq ?? 'none',
  live: runningCalls(ctx).has(event.id),
})

export const eventList = (ctx: Context, access: Access) => ({
  type: 'community-events' as const,
  communityId: access.community.id,
  events: eventsIn(ctx, access.community.id)
    .filter((event) => canSee(ctx, access, event))
    .map((event) => eventRecord(ctx, access, event)),
})
