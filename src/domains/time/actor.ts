/*
 * Gathers what the time rules need to know about people: the signed-in member as the actor, other
 * members as subjects, and names to show. The actor comes from the community's grants and
 * permissions, a subject from the roles that its roster entry lists. Results are memoized, so they
 * keep their identity until something they depend on changes.
 */
import { useCallback, useMemo } from 'react'
import { computeMaxRank } from '../../../shared/communities/masks.ts'
import type { CommunityRecord, RosterMember } from '../../../shared/frames/index.ts'
import type { TimeActor, TimeSubject } from '../../../shared/time/abilities.ts'
import { useCommunitiesApi, useGrantScope, usePeople } from '../communities/index.ts'

/** Until the roster and the masks are held, the actor reads as unranked and without permissions. */
export function useTimeActor(community: CommunityRecord, selfId: string) {
  const { id, ownerId, roles } = community
  const { myMaxRank: maxRank, isOwner } = useGrantScope(community, selfId)
  const perms = useCommunitiesApi((api) => api.communityPerms[id]?.community ?? 0)

  const actor = useMemo(
    (): TimeActor => ({ userId: selfId, perms, maxRank, isOwner }),
    [selfId, perms, maxRank, isOwner],
  )
  const subjectOf = useCallback(
    (
      { userId, roleIds }: Pick<RosterMember, 'userId' | 'roleIds'>,
      scheduleFrom: string | null = null,
    ): TimeSubject => {
      // Ownership is judged by id and passed into the rank computation along with the assigned
      // roles.
      const owns = userId === ownerId
      return {
        userId,
        maxRank: computeMaxRank({ isOwner: owns, roles, assignedRoleIds: roleIds }),
        isOwner: owns,
        scheduleFrom,
      }
    },
    [ownerId, roles],
  )
  return { actor, subjectOf }
}

/** Display names by user id. A change of presence redraws nothing. */
export function useNameOf(communityId: string, unknown = 'someone'): (userId: string) => string {
  const people = usePeople(communityId)
  // `unknown` serves both while no people are held and for an id that isn't among them.
  return useCallback((userId) => people?.get(userId)?.displayName ?? unknown, [people, unknown])
}
