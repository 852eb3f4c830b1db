// Joining an event's call: a wait for the connection, then one for the room.
import type { Clock } from '../../../shared/clock.ts'
import type { ServerFrameOf } from '../../../shared/frames/index.ts'
import { WAITER_TIMEOUT_MS } from '../../ground/chat/timing.ts'
import { patched, withKey, without } from '../../ground/state/records.ts'
import type { Store } from '../../ground/state/store.ts'
import type { EventSyncOptions, EventsState } from './event-state.ts'

const CONNECTION_WAIT_MS = 10_000

export type EventJoinFailure = 'offline' | 'no-reply' | 'dropped' | 'refused'
export type EventJoinResult = { ok: true } | { ok: false; reason: EventJoinFailure }

interface Waiter {
  promise: Promise<EventJoinResult>
  resolve(result: EventJoinResult): void
  /** Set once the frame has gone out. */
  stopTimer?(): void
}

function newWaiter(): Waiter {
  let resolve: Waiter['resolve'] = () => {}
  const promise = new Promise<EventJoinResult>((settle) => {
    resolve = settle
  })
  return { promise, resolve }
}

export function createJoins(store: Store<EventsState>, options: () => EventSyncOptions, clock: Clock) {
  const waiters = new Map<string, Waiter>()
  /**
   * By event, in the order of the presses: the calls that its Join may replace. They are the one that was open then, and
   * those of earlier Joins. It ends with the first room, or once the person reads that the join has failed: a microphone
   * that opened later would surprise them. A refusal may be that of something else.
   */
  const replaces = new Map<string, Set<string | undefined>>()

  function yieldToLaterJoins(eventId: string, roomId: string) {
    const order = [...replaces.keys()]
    for (const later of order.slice(order.indexOf(eventId) + 1)) replaces.get(later)?.add(roomId)
  }

  function settle(eventId: string, result: EventJoinResult) {
    const waiter = waiters.get(eventId)
    if (!waiter) return
    waiter.stopTimer?.()
    waiters.delete(eventId)
    store.update((held) => patched(held, { joiningEvents: without(held.joiningEvents, eventId) }))
    waiter.resolve(result)
  }

  function fail(eventId: string, reason: EventJoinFailure) {
    if (reason !== 'refused') replaces.delete(eventId)
    settle(eventId, { ok: false, reason })
  }

  function failSent(reason: EventJoinFailure, onlyId?: string) {
    for (const [eventId, { stopTimer }] of waiters)
      if (stopTimer && (onlyId ?? eventId) === eventId) fail(eventId, reason)
  }

  async function sendWhenLive(communityId: string, eventId: string, waiter: Waiter) {
    const isLive = await options().awaitLive(CONNECTION_WAIT_MS)
    if (waiters.get(eventId) !== waiter) return
    if (!isLive) return fail(eventId, 'offline')
    waiter.stopTimer = clock.after(WAITER_TIMEOUT_MS, () => fail(eventId, 'no-reply'))
    options().send({ type: 'community-event-join', communityId, eventId })
  }

  return {
    join(communityId: string, eventId: string): Promise<EventJoinResult> {
      const running = waiters.get(eventId)
      if (running) return running.promise
      const waiter = newWaiter()
      waiters.set(eventId, waiter)
      replaces.delete(eventId)
      replaces.set(eventId, new Set([options().openCallRoom?.()]))
      store.update((held) => ({ ...held, joiningEvents: withKey(held.joiningEvents, eventId, true) }))
      void sendWhenLive(communityId, eventId, waiter)
      return waiter.promise
    },

    onRoom({ communityId, eventId, roomId }: ServerFrameOf<'community-event-room'>) {
      const replaceable = replaces.get(eventId)
      if (!replaceable) return // nobody here pressed Join, and entering would open the microphone
      yieldToLaterJoins(eventId, roomId)
      replaces.delete(eventId)
      const open = options().openCallRoom?.()
      if (open === undefined || replaceable.has(open)) options().onEventRoom?.(communityId, eventId, roomId)
      settle(eventId, { ok: true })
    },

    /** A refusal that doesn't say what it refuses may be that of any join. */
    onRefusal({ for: forType, ref }: ServerFrameOf<'community-error'>) {
      if (!forType) failSent('refused')
      else if (forType === 'community-event-join') failSent('refused', ref)
    },

    onReconnected: () => failSent('dropped'),

    reset() {
      replaces.clear()
      for (const eventId of waiters.keys()) fail(eventId, 'offline')
    },
  }
}
