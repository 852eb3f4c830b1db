import { useAsking } from '../../../ground/gateway/reask.ts'
import { useCommunitiesApi, usePeople } from '../../communities/index.ts'

/** The members' names, asked for while they are missing. */
export function useRosterLoad(communityId: string) {
  const people = usePeople(communityId)
  const requestRoster = useCommunitiesApi((api) => api.requestRoster)
  const { timedOut, retry } = useAsking(people ? null : communityId, () => requestRoster(communityId))
  return { people, timedOut, retry }
}
