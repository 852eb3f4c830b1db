import { useCallback, useEffect, useRef, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { useRead } from '../../../ground/gateway/reask.ts'
import { pick } from '../../../ground/state/source.ts'

const FIRST_LINK_WAIT_MS = 8000

/** Asks for the community's links, and makes the first one when there is none. */
export function useInviteLinks(communityId: string, paused: boolean) {
  const links = useCommunitiesApi((api) => api.communityInvites[communityId])
  const api = useCommunitiesApi(pick('requestCommunityInvites', 'createCommunityInvite'))
  const [pending, setPending] = useState(false)
  const hadLink = useRef(false)
  const count = links?.length

  useRead(useCallback(() => api.requestCommunityInvites(communityId), [api, communityId]))

  useEffect(() => {
    if (count) {
      // Whoever revokes the last link wants none, so an empty list is left alone from here on.
      hadLink.current = true
      setPending(false)
    } else if (count === 0 && !paused && !hadLink.current) {
      hadLink.current = true
      setPending(true)
      api.createCommunityInvite(communityId)
    }
  }, [api, communityId, count, paused])

  useEffect(() => {
    if (pending) return systemClock.after(FIRST_LINK_WAIT_MS, () => setPending(false))
  }, [pending])

  return { links: links ?? [], preparing: pending || !links }
}
