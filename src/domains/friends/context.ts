import { useContext, useMemo } from 'react'
import { domainContext, selectorHook } from '../../ground/gateway/slice.ts'
import { constant, useSelected } from '../../ground/state/source.ts'
import { blockedIdsOf, NO_FRIENDS } from './lists.ts'
import type { FriendsApi } from './types.ts'

export const FriendsContext = domainContext<FriendsApi>('useFriendsApi')
export const useFriendsApi = selectorHook(FriendsContext)

const NOBODY = constant(NO_FRIENDS)

/** Outside the provider nobody is blocked. */
export function useBlockedIds(): ReadonlySet<string> {
  const blocked = useSelected(useContext(FriendsContext) ?? NOBODY, (friends) => friends.blocked)
  return useMemo(() => blockedIdsOf(blocked), [blocked])
}
