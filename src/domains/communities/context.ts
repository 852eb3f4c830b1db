import { domainContext, selectorHook } from '../../ground/gateway/slice.ts'
import type { CommunityActions } from './actions.ts'
import type { CommunitiesState } from './types.ts'

export type CommunitiesApi = CommunitiesState & CommunityActions

export const CommunitiesContext = domainContext<CommunitiesApi>('useCommunitiesApi')
export const useCommunitiesApi = selectorHook(CommunitiesContext)
