// Effects that follow fast-changing state. Each is a component that draws nothing, so that only it runs again.
import { useCommunitiesApi } from '../domains/communities/index.ts'
import { useDmsApi } from '../domains/dms/index.ts'
import { useGroupsApi } from '../domains/groups/index.ts'
import { useActivityBumps, useChannelReadSync, useDmReadSync, useGroupReadSync } from '../domains/navigation/index.ts'
import { useBadge } from '../domains/notifications/index.ts'
import type { ByKey } from '../ground/state/records.ts'
import type { Root } from './use-root.ts'

export const Watchers = ({ root }: { root: Root }) => (
  <>
    <ActivityBumps root={root} />
    <ReadSyncs root={root} />
    <TaskbarBadge />
  </>
)

function ActivityBumps({ root }: { root: Root }) {
  useActivityBumps(root.openConvos.bump, root.gateway.calls)
  return null
}

function ReadSyncs({ root }: { root: Root }) {
  const { activeDmId, activeGroupId, covered, nav, selection, notifications, self } = root
  const reader = { focused: notifications.focused, readReceiptsTrigger: self?.readReceipts }
  useDmReadSync({ activeDmId, ...reader })
  useGroupReadSync({ activeGroupId, ...reader })
  useChannelReadSync({ inHome: nav.viewingChat && !covered, channel: selection.channelSelection, ...reader })
  return null
}

const sum = (counts: ByKey<number>) => Object.values(counts).reduce((total, count) => total + count, 0)

function TaskbarBadge() {
  const direct = useDmsApi((api) => api.unread)
  const groups = useGroupsApi((api) => api.groupUnread)
  const channels = useCommunitiesApi((api) => api.channelUnread)
  useBadge(sum(direct) + sum(groups) + sum(channels))
  return null
}
