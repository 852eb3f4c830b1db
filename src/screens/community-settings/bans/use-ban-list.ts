import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { MINUTE_MS } from '../../../../shared/days.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { useAsking } from '../../../ground/gateway/reask.ts'

/** Asks who is kept out. `bans` is undefined until the answer, and drops a timed kick within a minute of its end. */
export function useBanList(communityId: string) {
  const held = useCommunitiesApi((api) => api.communityBans[communityId])
  const request = useCommunitiesApi((api) => api.requestCommunityBans)
  const { timedOut, retry } = useAsking(communityId, () => request(communityId), !held)
  const [now, setNow] = useState(Date.now)
  useEffect(() => systemClock.every(MINUTE_MS, () => setNow(Date.now())), [])

  const bans = held?.filter(({ expiresAt }) => expiresAt === null || expiresAt > now)
  return { bans, now, timedOut, retry }
}
