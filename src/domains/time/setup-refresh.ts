import { useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import type { CommunityRecord } from '../../../shared/frames/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { type Roster, useCommunitiesApi } from '../communities/index.ts'
import { type TimeReads, useTimeReads } from './reads.ts'
import { useTimeApi } from './sync.ts'

const SETUP_REFRESH_DEBOUNCE_MS = 1500

// A selector runs at every change of any community, and a roster can be long.
const holdersByRoster = new WeakMap<Roster, string>()

function holdersOf(roster: Roster): string {
  const holders =
    holdersByRoster.get(roster) ??
    Object.values(roster)
      .map(({ userId, roleIds }) => `${userId}:${roleIds.toSorted().join('+')}`)
      .sort()
      .join()
  holdersByRoster.set(roster, holders)
  return holders
}

/** Changes, after a moment of calm, when the viewer's rights or anyone's rank did: both decide whose row can be edited. */
function useSetupListRefresh({ id, roles }: CommunityRecord): string {
  const mask = useCommunitiesApi((api) => api.communityPerms[id]?.community ?? 0)
  const holders = useCommunitiesApi(({ communityRosters: { [id]: roster } }) => roster && holdersOf(roster))
  const key = [mask, roles.map((role) => `${role.id}:${role.rank}:${role.permissions}`), holders].join('|')
  const [settled, setSettled] = useState(key)
  useEffect(() => systemClock.after(SETUP_REFRESH_DEBOUNCE_MS, () => setSettled(key)), [key])
  return settled
}

/** A year's setup list, read when the screen opens, after a reconnect and after a change of rights or members. */
export function useLeaveSetupList(community: CommunityRecord, leaveYear: string, enabled = true) {
  const read = { type: 'leave-setup-list-req', communityId: community.id, leaveYear } as const
  const reads: TimeReads = useTimeReads([enabled && read], { refresh: true })
  const askTime = useTimeApi((api) => api.askTime)
  const reread = useStable(() => void (enabled && askTime(read)))
  const refreshKey = useSetupListRefresh(community)
  useEffect(() => void (refreshKey && reread()), [refreshKey, reread])

  const rows = useTimeApi((api) => (enabled ? api.leaveSetupLists[community.id]?.[leaveYear] : undefined))
  return { ...reads, rows }
}
