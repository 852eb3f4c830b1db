import { useEffect } from 'react'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useReask } from '../../ground/gateway/reask.ts'
import { useEventsApi } from './sync.ts'

/** The events of the calendar on screen. Asks while they are missing or out of date, and keeps them fresh. */
export function useCommunityEvents(communityId: string) {
  const { events, stale, want } = useEventsApi((api) => ({
    events: api.communityEvents[communityId],
    stale: api.staleEvents[communityId] === true,
    want: api.wantCommunityEvents,
  }))
  const authed = useConnectionApi((connection) => connection.authed)
  const { tick, failed, retry } = useReask(authed && (!events || stale), communityId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each tick is a re-ask
  useEffect(() => want(communityId), [want, communityId, tick])
  return { events, eventsFailed: failed, retryEvents: retry }
}
