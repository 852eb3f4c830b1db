import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { FILTER_DEBOUNCE_MS, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { useRead } from '../../../ground/gateway/reask.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useLoadTimeout } from '../../../ground/state/load-timeout.ts'

/** Reads the log page by page. `filter` is an action, or "" for all. */
export function useAuditLog(communityId: string, filter: string) {
  const pages = useCommunitiesApi((api) => api.communityAudit[communityId]?.[filter])
  const request = useCommunitiesApi((api) => api.requestCommunityAudit)
  const [asked, setAsked] = useState<{ key: string } | null>(null)
  const [older, setOlder] = useState<{ key: string; beforeId: string } | null>(null)
  const key = `${communityId}:${filter}`
  const oldest = pages?.entries.at(-1)

  const ask = useStable(() => {
    request(communityId, null, filter)
    setAsked({ key })
  })
  // After an outage, a new first page would replace the older entries that someone is reading.
  useRead(
    useStable(() => {
      if (!pages || older?.key !== key) ask()
    }),
  )
  useEffect(() => {
    if (!asked || asked.key === key) return
    setOlder(null)
    return systemClock.after(FILTER_DEBOUNCE_MS, ask)
  }, [key, asked, ask])

  const timedOut = useLoadTimeout(!pages && asked?.key === key ? asked : null)
  const awaitedOlder = older?.key === key && older.beforeId === oldest?.id ? older : null
  const olderFailed = useLoadTimeout(awaitedOlder)
  const loadingOlder = awaitedOlder !== null && !olderFailed

  const loadOlder = () => {
    if (!oldest || loadingOlder) return
    setOlder({ key, beforeId: oldest.id })
    request(communityId, oldest, filter)
  }
  return { pages, timedOut, retry: ask, loadingOlder, olderFailed, loadOlder }
}

export type AuditLog = ReturnType<typeof useAuditLog>
