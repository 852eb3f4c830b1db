import { useEffect, useState } from 'react'
import { useCommunitiesApi, usePeople } from '../../communities/index.ts'
import { useLoadTimeout } from '../reads.ts'
import { useTimeApi } from '../sync.ts'

/** The members' names, asked for while they are missing: at first, after a reconnect and on a retry. */
export function useRosterLoad(communityId: string) {
  const people = usePeople(communityId)
  const requestRoster = useCommunitiesApi((api) => api.requestRoster)
  const connection = useTimeApi((api) => api.connection)
  const [retries, setRetries] = useState(0)
  const round = `${connection}|${retries}`
  const asking = people ? null : round
  useEffect(() => void (asking && requestRoster(communityId)), [asking, communityId, requestRoster])
  return { people, timedOut: useLoadTimeout(!people, round), retry: () => setRetries(retries + 1) }
}
