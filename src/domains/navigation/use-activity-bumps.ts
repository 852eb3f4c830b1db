import { useLayoutEffect } from 'react'
import type { ByKey } from '../../ground/state/records.ts'
import { type Source, useSelected } from '../../ground/state/source.ts'
import { useDmsApi } from '../dms/index.ts'
import { useGroupsApi } from '../groups/index.ts'
import type { OpenConversations } from './use-open-conversations.ts'

/** By conversation, oldest first. */
type Timelines = ByKey<readonly { ts: number }[]>

export type CallHistory = Source<{ callEvents: Timelines }>

type Bump = OpenConversations['bump']

/** Runs before the paint, so that a row's new preview and its new position show in the same frame. */
function useBumps(timelines: Timelines, bump: Bump) {
  useLayoutEffect(() => {
    for (const [id, timeline] of Object.entries(timelines)) bump(id, timeline.at(-1)?.ts ?? 0)
  }, [timelines, bump])
}

export function useActivityBumps(bump: Bump, callHistory: CallHistory): void {
  const direct = useDmsApi((api) => api.dms)
  const calls = useSelected(callHistory, (api) => api.callEvents)
  const groups = useGroupsApi((api) => api.groupMessages)
  useBumps(direct, bump)
  useBumps(calls, bump)
  useBumps(groups, bump)
}
