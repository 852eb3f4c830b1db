// The read of every community's events at once. It is costly for the server, so requests don't pile up.
import type { Clock } from '../../../shared/clock.ts'
import type { ServerFrameOf } from '../../../shared/frames/index.ts'
import { MY_EVENTS_RETRY_MAX } from '../../../shared/time/limits.ts'
import { WAITER_TIMEOUT_MS } from '../../ground/chat/timing.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import type { Store } from '../../ground/state/store.ts'
import { type EventsState, type MyEventsState, withoutStaleLists } from './event-state.ts'

export function createMyEvents(store: Store<EventsState>, send: Send, clock: Clock) {
  const pending = new Map<string, { isFull: boolean; stopTimer(): void }>()
  const skipped = new Set<string>()
  let wantsAll = false
  let counter = 0

  const publish = (state: MyEventsState['state'], ids: readonly string[] = [...skipped]) =>
    store.update((held) => ({ ...held, myEvents: { state, skipped: ids } }))

  function timeOut(reqId: string) {
    pending.delete(reqId)
    if (pending.size > 0) return
    store.update((held) => withoutStaleLists(held, () => true))
    publish('failed')
  }

  function forgetRequests() {
    for (const { stopTimer } of pending.values()) stopTimer()
    pending.clear()
  }

  const isNeedless = (communityIds?: readonly string[]) =>
    communityIds ? communityIds.length === 0 || pending.size > 0 : [...pending.values()].some(({ isFull }) => isFull)

  return {
    wantsAll: () => wantsAll,
    forgetRequests,

    /** With `communityIds`, asks again for those alone. */
    request(communityIds?: readonly string[]) {
      wantsAll = true
      if (isNeedless(communityIds)) return
      const reqId = `me${++counter}`
      if (!communityIds) skipped.clear()
      pending.set(reqId, { isFull: !communityIds, stopTimer: clock.after(WAITER_TIMEOUT_MS, () => timeOut(reqId)) })
      publish('loading', store.get().myEvents.skipped)
      const subset = communityIds && { communityIds: communityIds.slice(0, MY_EVENTS_RETRY_MAX) }
      send({ type: 'my-events-req', reqId, ...subset })
    },

    release() {
      wantsAll = false
    },

    /** The community was answered, or the person is no longer in it. */
    unskip(communityId: string) {
      if (skipped.delete(communityId)) publish(store.get().myEvents.state)
    },

    onDone({ reqId = '', skipped: ids }: ServerFrameOf<'my-events-done'>) {
      for (const id of ids) skipped.add(id)
      store.update((held) => withoutStaleLists(held, (id) => skipped.has(id)))
      pending.get(reqId)?.stopTimer()
      if (pending.delete(reqId) && pending.size === 0) publish('ready')
    },

    reset() {
      wantsAll = false
      forgetRequests()
      skipped.clear()
    },
  }
}
