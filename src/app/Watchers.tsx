// Effects that follow fast-changing state. Each is a component that draws nothing, so that only it runs again.
import { useCommunitiesApi } from '../domains/communities/index.ts'
import { useDmsApi } from '../domains/dms/index.ts'
import { useGroupsApi } from '../domains/groups/index.ts'
import { useActivityBumps, useDmReadSync } from '../domains/navigation/index.ts'
import { useBadge } from '../domains/notifications/index.ts'
import type { ByKey } from '../ground/state/records.ts'
import type { Root } from './use-root.ts'

export const Watchers = ({ root }: { root: Root }) => (
  <>
    <ActivityBumps root={root} />
    <DmReadSync root={root} />
    <TaskbarBadge />
  </>
)

function ActivityBumps({ root }: { root: Root }) {
  useActivityBumps(root.openConvos.bump)
  return null
}

function DmReadSync({ root: { activeDmId, notifications, self } }: { root: Root }) {
  useDmReadSync({ activeDmId, focused: notifications.focused, readReceiptsTrigger: self?.readReceipts })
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
