import { useEffect, useMemo } from 'react'
import { type GrantScope, grantScopeOf } from '../../../shared/communities/authority.ts'
import type { CommunityRecord } from '../../../shared/frames/index.ts'
import { type ChannelPermFlags, channelPermsFrom } from '../../../shared/permissions.ts'
import { useCommunitiesApi } from './context.ts'
import type { Roster } from './types.ts'

const NO_ROLES: readonly string[] = []

/** What the signed-in member may do in a channel, or without one in the community. Redraws only when a flag changes. */
export function useChannelPerms(communityId: string | null | undefined, channelId?: string | null): ChannelPermFlags {
  return useCommunitiesApi((api) => channelPermsFrom(api.communityPerms[communityId ?? ''], channelId))
}

function useRosterRequested(communityId: string) {
  const isMissing = useCommunitiesApi((api) => !api.communityRosters[communityId])
  const requestRoster = useCommunitiesApi((api) => api.requestRoster)
  useEffect(() => {
    if (isMissing) requestRoster(communityId)
  }, [isMissing, communityId, requestRoster])
}

/** Asks for the roster while it is missing. Redraws whenever any member changes, also in presence. */
export function useRoster(communityId: string): Roster | undefined {
  useRosterRequested(communityId)
  return useCommunitiesApi((api) => api.communityRosters[communityId])
}

/** Until the roster has arrived, anyone but the owner has the rank of @everyone. */
export function useGrantScope({ id, ownerId, roles }: CommunityRecord, selfId: string): GrantScope {
  useRosterRequested(id)
  const perms = useCommunitiesApi((api) => api.communityPerms[id])
  const roleIds = useCommunitiesApi((api) => api.communityRosters[id]?.[selfId]?.roleIds ?? NO_ROLES)
  return useMemo(
    () => grantScopeOf({ ownerId, roles }, { userId: selfId, roleIds }, perms),
    [ownerId, roles, selfId, roleIds, perms],
  )
}
