/*
 * Gathers the events of every community for one calendar. `useMyEvents` asks for the lists, merges
 * them, and gives back the merged events with their tones, a lookup by id and the state of
 * loading. `useMyItems` turns that result into what the views draw. It recomputes only when
 * `merged` or `decorate` changes, so both are memoized.
 */
import { useEffect, useMemo } from 'react'
import { eventItems, eventMarkerItems, useEventsApi } from '../../../domains/calendar/index.ts'
import { orderCommunities, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { loadCommunityOrder } from '../../../ground/prefs/index.ts'
import { pick } from '../../../ground/state/source.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { dotted } from '../views/words.ts'
import { communityTones, mergeMyEvents, myCalendarMissing, myEventDecorator } from './merge.ts'

const EVENTS_ONLY = { hours: false, timeOff: false, events: true, out: false, holidays: false, work: false }

/** Asks for the events of every community, which then stay fresh for as long as the caller is on screen. */
export function useMyEvents(selfId: string, mineOnly: boolean) {
  const api = useEventsApi(pick('communityEvents', 'myEvents', 'requestMyEvents', 'releaseMyEvents'))
  const { communityEvents: lists, myEvents, requestMyEvents, releaseMyEvents } = api
  // Request and release go in pairs. Both functions must keep their identity, as a new one would
  // release the events and ask for them again.
  useEffect(() => {
    requestMyEvents()
    return releaseMyEvents
  }, [requestMyEvents, releaseMyEvents])

  // Read once, when the caller appears: an order changed later shows after the page is opened
  // anew.
  const order = useOnce(loadCommunityOrder)
  const held = useCommunitiesApi((api) => api.communities)
  const communities = useMemo(() => orderCommunities(held, order), [held, order])
  const tones = useMemo(() => communityTones(communities), [communities])
  const decorate = useMemo(() => myEventDecorator(tones, selfId), [tones, selfId])
  const merged = useMemo(
    () => mergeMyEvents(lists, communities, { selfId, mineOnly }),
    [lists, communities, selfId, mineOnly],
  )

  // Gives undefined when no held community lists the id, which the page takes as a sign to close
  // its panel.
  function find(eventId: string) {
    for (const community of communities) {
      const event = lists[community.id]?.find(({ id }) => id === eventId)
      if (event) return { event, community, tone: tones.find(({ id }) => id === community.id) }
    }
  }

  const { state, skipped } = myEvents
  return {
    ...{ merged, tones, decorate, find },
    isLoading: state === 'loading' || state === 'idle',
    status: {
      state,
      skipped: skipped.length,
      missing: myCalendarMissing(lists, communities).length,
      // Asks again for just the skipped communities if there are some. With none skipped, say when
      // 2 are missing, it repeats the full request that was made at the start.
      onRetry: () => requestMyEvents(skipped.length > 0 ? skipped : undefined),
    },
  }
}

export type MyEvents = ReturnType<typeof useMyEvents>

/** The merged events as a view draws them. */
export function useMyItems({ merged, decorate }: MyEvents) {
  return useMemo(() => {
    // The community's name goes into the labels of the all-day bars here; the timed events are
    // passed on unchanged.
    const markers = eventMarkerItems(merged, EVENTS_ONLY)
    return {
      events: eventItems(merged, EVENTS_ONLY),
      allDay: markers.map((bar) => ({ ...bar, label: dotted(bar.label, decorate(bar.event)?.label) })),
    }
  }, [merged, decorate])
}
