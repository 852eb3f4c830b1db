import { useCallback, useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { MINUTE_MS } from '../../../../shared/days.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { useRead } from '../../../ground/gateway/reask.ts'
import { useLoadTimeout } from '../loading/use-load-timeout.ts'

/** Asks who is kept out. `bans` is undefined until the answer, and drops a timed kick within a minute of its end. */
export function useBanList(communityId: string) {
  const held = useCommunitiesApi((api) => api.communityBans[communityId])
  const request = useCommunitiesApi((api) => api.requestCommunityBans)
  const [asked, setAsked] = useState<object | null>(null)
  const [now, setNow] = useState(Date.now)
  const timedOut = useLoadTimeout(held ? null : asked)

  const ask = useCallback(() => {
    request(communityId)
    setAsked({})
  }, [request, communityId])
  useRead(ask)
  useEffect(() => systemClock.every(MINUTE_MS, () => setNow(Date.now())), [])

  const bans = held?.filter(({ expiresAt }) => expiresAt === null || expiresAt > now)
  return { bans, now, timedOut, retry: ask }
}
