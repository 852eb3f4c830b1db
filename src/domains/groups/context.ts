import { domainContext, selectorHook } from '../../ground/gateway/slice.ts'
import type { GroupsApi } from './types.ts'

export const GroupsContext = domainContext<GroupsApi>('useGroupsApi')
export const useGroupsApi = selectorHook(GroupsContext)
