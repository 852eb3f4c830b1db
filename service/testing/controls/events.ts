/*
 * Writes, answers and lists community events as a named person, and moves the service's clock.
 * Each write passes through `act`, which runs the action with that person's access and turns a
 * refusal into an error. Created events are found by comparing the listed ids before and after.
 */
import { HOUR_MS } from '../../../shared/days.ts'
import type { CommunityEvent, EventDraft, EventPatch, EventScope, Rsvp } from '../../../shared/frames/index.ts'
import { accessOf } from '../../communities/access.ts'
import { type Action, actorOf } from '../../communities/actors.ts'
import type { Context } from '../../core/context.ts'
import { changeEvents } from '../../events/changes.ts'
import { withheld } from '../../events/events.ts'
import { eventList, events, eventsIn, runningCalls } from '../../events/records.ts'
import { remindDue } from '../../events/reminders.ts'
import { addEvent, answerEvent, deleteEvent, updateEvent } from '../../events/writes.ts'
import { asSent } from './as-sent.ts'
import { must } from './owner.ts'

type Sketch = Pick<EventDraft, 'title' | 'startsAt'> & Partial<EventDraft>

const PLAIN = { description: '', channelId: null, visibility: 'channel', ringing: false } as const

/** No right is needed, but an event that the person can't see, and a value out of range, throw. */
export function eventControls(ctx: Context) {
  const accessIn = (communityId: string, userId: string) => must(accessOf(ctx, communityId, userId), 'member')
  const listFor = (userId: string, communityId: string) =>
    asSent<CommunityEvent[]>(eventList(ctx, accessIn(communityId, userId)).events)

  function act<Fields>(userId: string, communityId: string, action: Action<Fields>, asked: Fields) {
    // The actor's callback does nothing, so only the returned refusal tells how the action went.
    const refusal = action(
      ctx,
      actorOf(ctx, accessIn(communityId, userId), () => {}),
      asked,
    )
    if (refusal) throw new Error(`refused as ${refusal}`)
  }

  /** As its creator, unless someone else is named. */
  function actOn<Fields extends { eventId: string }>(action: Action<Fields>, asked: Fields, userId?: string) {
    // The event itself supplies the community and the default person, so it must still exist when
    // this runs.
    const { communityId, createdBy } = must(events(ctx).get(asked.eventId), 'event')
    act(userId ?? createdBy, communityId, action, asked)
  }

  function createEvents(userId: string, communityId: string, sketches: readonly Sketch[]): CommunityEvent[] {
    // Taken before any write. One sketch may add several events, so new ones are told by id and
    // not by count.
    const before = new Set(eventsIn(ctx, communityId).map(({ id }) => id))
    changeEvents(ctx, communityId, () => {
      // Later spreads win: a sketch may replace any plain field and the end, which is otherwise
      // one hour after its start.
      for (const sketch of sketches)
        act(userId, communityId, addEvent, { ...PLAIN, endsAt: sketch.startsAt + HOUR_MS, ...sketch })
    })
    return listFor(userId, communityId).filter(({ id }) => !before.has(id))
  }

  return {
    createEvents,
    /** Of a series, returns the first sitting. */
    createEvent: (userId: string, communityId: string, sketch: Sketch) =>
      must(createEvents(userId, communityId, [sketch])[0], 'event'),
    updateEvent: (eventId: string, patch: EventPatch) => actOn(updateEvent, { eventId, ...patch }),
    deleteEvent: (eventId: string, scope?: EventScope) => actOn(deleteEvent, { eventId, scope }),
    answerEvent: (userId: string, eventId: string, rsvp: Rsvp) => actOn(answerEvent, { eventId, rsvp }, userId),
    events: listFor,
    // Throws "no such call" unless a call is running for that event.
    eventRoom: (eventId: string) => must(runningCalls(ctx).get(eventId), 'call').roomId,
    withholdEvents(communityId: string, isWithheld = true) {
      withheld(ctx)[isWithheld ? 'add' : 'delete'](communityId)
    },
    /** The time of day runs on from there. Running timers keep their waits. */
    setClock(ts: number) {
      const { now } = ctx.clock
      // With the clock at 1000 and `ts` at 5000 the shift is 4000, so 10 ms later it reads 5010. A
      // second call wraps the shifted clock, and its own shift is measured from there.
      const shiftMs = ts - now()
      ctx.clock = { ...ctx.clock, now: () => now() + shiftMs }
      // Timers keep their waits, so reminders that the jump made due are handled here.
      remindDue(ctx)
    },
  }
}
