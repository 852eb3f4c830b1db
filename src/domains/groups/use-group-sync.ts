import { systemClock } from '../../../shared/clock.ts'
import { type Slice, useSlice } from '../../ground/gateway/slice.ts'
import { loadKnownMembers, saveKnownMembers } from '../../ground/prefs/index.ts'
import { createGroupSync } from './group-sync.ts'
import type { GroupSyncOptions, GroupsApi } from './types.ts'

const ENVIRONMENT = {
  clock: systemClock,
  random: Math.random,
  knownMembers: { load: loadKnownMembers, save: saveKnownMembers },
}

export const useGroupSync = (options: GroupSyncOptions): Slice<GroupsApi> =>
  useSlice(options, (latest) => createGroupSync(latest, ENVIRONMENT))
