// Reminds the connected members of an event shortly before it and at its start. Each hears each reminder once.
import { DAY_MS, MINUTE_MS } from '../../shared/days.ts'
import { isEventMarker } from '../../shared/time/events.ts'
import { presentIn } from '../communities/access.ts'
import type { Context } from '../core/context.ts'
import { connectedIds, sendTo } from '../core/peers.ts'
import { countLeading, orderedIndex } from '../store/indexes.ts'
import { dropOldest, perService, storedTable } from '../store/table.ts'
import { canSee, type Event, eventRecord, events } from './records.ts'

const SOON_MS = 10 * MINUTE_MS
/** Whoever connects this soon after the start is still told. */
const LATE_MS = 5 * MINUTE_MS

/** The key holds the start, so an event that was moved reminds again. */
const reminded = storedTable<{ at: number }>('event-reminders')
const timer = perService(() => ({ stop() {} }))
const byStart = orderedIndex(
  events,
  () => 'all',
  (event) => event.startsAt,
)

function remind(ctx: Context, event: Event, now: number) {
  if (isEventMarker(event) || now >= event.endsAt) return
  const kind = now >= event.startsAt ? 'start' : 'soon'
  for (const access of presentIn(ctx, event.communityId)) {
    const key = [event.id, event.startsAt, kind, access.userId].join(':')
    const declined = event.attendees.some(({ userId, rsvp }) => userId === access.userId && rsvp === 'no')
    if (declined || reminded(ctx).has(key) || !canSee(ctx, access, event)) continue
    reminded(ctx).set(key, { at: now })
    sendTo(ctx, access.userId, { type: 'community-event-reminder', kind, event: eventRecord(ctx, access, event) })
  }
}

/** Sends what is due, and waits for what is due next. No timer runs while nobody is connected. */
export function remindDue(ctx: Context): void {
  timer(ctx).stop()
  if (connectedIds(ctx).size === 0) return
  const now = ctx.clock.now()
  const all = byStart(ctx, 'all')
  const firstAfter = (ts: number) => countLeading(all, ({ startsAt }) => startsAt <= ts)
  dropOldest(reminded(ctx), ({ at }) => now - at > DAY_MS)
  for (const event of all.slice(firstAfter(now - LATE_MS), firstAfter(now + SOON_MS))) remind(ctx, event, now)

  const startAfter = (ts: number) => all[firstAfter(ts)]?.startsAt ?? Number.POSITIVE_INFINITY
  const waitMs = Math.min(startAfter(now), startAfter(now + SOON_MS) - SOON_MS) - now
  if (Number.isFinite(waitMs)) timer(ctx).stop = ctx.clock.after(Math.min(waitMs, DAY_MS), () => remindDue(ctx))
}
