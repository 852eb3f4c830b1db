/*
 * Reads a community's channel overrides from the communities state and tells from two times, of
 * the last ask and the last answer, whether an answer is there, awaited or overdue. An effect
 * times the current ask. A lapse is remembered by the time of its ask, so a newer ask ends the
 * failed state without a reset.
 */
import { useCallback, useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { useRead } from '../../../ground/gateway/reask.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { useCommunitiesApi } from '../context.ts'

/** The overrides of all channels, asked for again whenever the community's record changes. */
export function useCommunityOverrides(community: CommunityRecord) {
  const mountedAt = useOnce(systemClock.monotonic)
  const { overrides, answeredAt, askedAt, request } = useCommunitiesApi((api) => ({
    overrides: api.channelOverrides,
    answeredAt: api.communityOverridesAt[community.id],
    askedAt: api.communityOverridesAskedAt[community.id] ?? mountedAt,
    request: api.requestCommunityOverrides,
  }))
  // Depends on the whole record, not just its id, because only a new callback makes a changed
  // record count as a new read.
  useRead(useCallback(() => request(community.id), [community, request]))

  const [lapsedAsk, setLapsedAsk] = useState<number | null>(null)
  // Asked at 200 and answered at 100 is pending, yet still loaded with the older overrides.
  const pending = answeredAt === undefined || answeredAt < askedAt
  useEffect(() => {
    if (!pending) return
    // The time runs from the ask, so an effect that starts late waits only for what is left.
    return systemClock.after(askedAt + SCHEDULE_LOAD_TIMEOUT_MS - systemClock.monotonic(), () => setLapsedAsk(askedAt))
  }, [pending, askedAt])

  return {
    overrides,
    loaded: answeredAt !== undefined,
    failed: pending && lapsedAsk === askedAt,
    retry: () => request(community.id),
  }
}
