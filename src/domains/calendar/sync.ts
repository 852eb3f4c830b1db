// Holds the events of the communities that a screen has asked for, and knows when a list must be asked for again.
import { systemClock } from '../../../shared/clock.ts'
import type { ClientFrame, CommunityRecord, ServerFrame } from '../../../shared/frames/index.ts'
import { domainContext, type Send, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import { createStore, type Store } from '../../ground/state/store.ts'
import { eventSetting } from './event-settings.ts'
import {
  type EventSyncOptions,
  type EventsState,
  eventAudienceKey,
  markedStale,
  NO_EVENTS,
  onlyCommunities,
  withEvent,
  withList,
  withoutEvent,
} from './event-state.ts'
import { eventWrites } from './event-writes.ts'
import { createJoins } from './joins.ts'
import { createMyEvents } from './my-events.ts'

function createFreshness(store: Store<EventsState>, send: Send, myEvents: ReturnType<typeof createMyEvents>) {
  /** The community on screen, and that of the running event call. Both are kept up to date. */
  let wanted: string | null = null
  let pinned: string | null = null
  const audiences = new Map<string, string>()

  const ask = (communityId: string) => void send({ type: 'community-events-req', communityId })
  const markStale = (communityIds: string[]) => store.update((held) => markedStale(held, communityIds))

  function keepOnly(keep: (communityId: string) => boolean) {
    if (wanted && !keep(wanted)) wanted = null
    if (pinned && !keep(pinned)) pinned = null
    for (const id of audiences.keys()) if (!keep(id)) audiences.delete(id)
    for (const id of store.get().myEvents.skipped) if (!keep(id)) myEvents.unskip(id)
    store.update((held) => onlyCommunities(held, keep))
  }

  return {
    keepOnly,
    actions: {
      requestCommunityEvents(communityId: string) {
        wanted = communityId
        ask(communityId)
      },
      /** Like `requestCommunityEvents`, but sends nothing while a fresh list is held. */
      wantCommunityEvents(communityId: string) {
        const { communityEvents, staleEvents } = store.get()
        wanted = communityId
        if (!communityEvents[communityId] || staleEvents[communityId]) ask(communityId)
      },
      pinCommunityEvents(communityId: string | null) {
        pinned = communityId
      },
    },

    onList(communities: readonly CommunityRecord[]) {
      const live = new Set(communities.map(({ id }) => id))
      for (const community of communities) audiences.set(community.id, eventAudienceKey(community))
      keepOnly((id) => live.has(id))
    },

    onUpsert(community: CommunityRecord) {
      const { id } = community
      const key = eventAudienceKey(community)
      if (audiences.get(id) !== key) markStale([id])
      audiences.set(id, key)
      if (store.get().staleEvents[id] && (myEvents.wantsAll() || id === wanted || id === pinned)) ask(id)
    },

    /** Whatever changed while the link was down was never pushed. */
    onReconnected() {
      const followed = [...new Set([wanted, pinned])].filter((id) => id !== null)
      myEvents.forgetRequests()
      markStale([...Object.keys(store.get().communityEvents), ...followed])
      for (const id of followed) ask(id)
      if (!myEvents.wantsAll()) return
      markStale([...audiences.keys()])
      myEvents.request()
    },
  }
}

export function createEventSync(options: () => EventSyncOptions) {
  const { clock = systemClock } = options()
  const state = createStore(NO_EVENTS)
  const send: Send = (frame) => options().send(frame)
  const myEvents = createMyEvents(state, send, clock)
  const joins = createJoins(state, options, clock)
  const freshness = createFreshness(state, send, myEvents)

  function handle(frame: ServerFrame) {
    switch (frame.type) {
      case 'community-events':
        state.update((held) => withList(held, frame.communityId, frame.events))
        return myEvents.unskip(frame.communityId)
      case 'community-event-upsert':
        return state.update((held) => withEvent(held, frame.communityId, frame.event))
      case 'community-event-removed':
        return state.update((held) => withoutEvent(held, frame.communityId, frame.eventId))
      case 'my-events-done':
        return myEvents.onDone(frame)
      case 'community-event-room':
        return joins.onRoom(frame)
      case 'community-event-reminder':
        return options().onEventFire?.(frame.kind, frame.event)
      case 'community-list':
        return freshness.onList(frame.communities)
      case 'community-upsert':
        return freshness.onUpsert(frame.community)
      case 'community-removed':
        return freshness.keepOnly((id) => id !== frame.communityId)
      case 'community-error':
        return joins.onRefusal(frame)
      case 'auth-ok':
        joins.onReconnected()
        return freshness.onReconnected()
    }
  }

  return {
    state,
    handle,
    settingOf: (frame: ClientFrame) => eventSetting(state.get(), options().selfIdRef.current, frame),
    actions: {
      ...freshness.actions,
      ...eventWrites(send),
      joinCommunityEvent: joins.join,
      requestMyEvents: myEvents.request,
      releaseMyEvents: myEvents.release,
    },
    reset() {
      myEvents.reset()
      joins.reset()
      freshness.keepOnly(() => false)
      state.set(NO_EVENTS)
    },
  }
}

export type EventsApi = EventsState & ReturnType<typeof createEventSync>['actions']

export const useEventSync = (options: EventSyncOptions): Slice<EventsApi> => useSlice(options, createEventSync)

export const EventsContext = domainContext<EventsApi>('useEventsApi')
export const useEventsApi = selectorHook(EventsContext)
