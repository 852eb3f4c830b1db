import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { UserRecord } from '../../../../shared/frames/index.ts'
import { type OwnPresence, useSecretSignOut } from '../../../domains/account/index.ts'
import { useFriendsApi } from '../../../domains/friends/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { pick } from '../../../ground/state/source.ts'
import { activeCustomStatus } from '../../../ground/ui/identity/index.ts'
import { LazyIsland, PaneSeam, paneStyle, usePaneSize, useSidebarCollapsed } from '../../../ground/ui/panes/index.ts'
import { type RailCall, RailCallPanel } from '../../../widgets/calls/index.ts'
import { AccountBar, CustomStatusModal, registerStatusEditor } from '../../../widgets/people/index.ts'
import type { SettingsTarget } from '../../settings/index.ts'
import { RAIL_COLUMN_ID, useHoldColumnCall } from './column.ts'
import styles from './RailColumn.module.css'

interface RailColumnProps {
  self: UserRecord
  presence: OwnPresence
  call?: RailCall | null
  onLogout(): void | Promise<void>
  onOpenSettings?(target?: SettingsTarget): void
  onOpenSearch?(): void
  /** The conversations, or a community's channels. */
  children: ReactNode
}

/** The column left of the main pane. Folded away, it keeps its content, so that lists keep their scroll position. */
export function RailColumn({
  self,
  presence,
  call,
  onLogout,
  onOpenSettings,
  onOpenSearch,
  children,
}: RailColumnProps) {
  const setCustomStatus = useFriendsApi((api) => api.setCustomStatus)
  const { presenceLive, features } = useConnectionApi(pick('presenceLive', 'features'))
  const signOut = useSecretSignOut(onLogout)
  const collapsed = useSidebarCollapsed()
  const column = useRef<HTMLElement>(null)
  const { width, seam } = usePaneSize('railColumn', column, { parent: true })

  const [editingStatus, setEditingStatus] = useState(false)
  useEffect(() => registerStatusEditor(() => setEditingStatus(true)), [])
  useHoldColumnCall(Boolean(call))

  return (
    <aside
      ref={column}
      id={RAIL_COLUMN_ID}
      aria-label="Sidebar"
      className={styles.column}
      style={paneStyle(collapsed ? 0 : (width ?? 0))}
      inert={collapsed}
    >
      <div className={styles.rail}>{children}</div>
      {call && <RailCallPanel {...call} />}
      <AccountBar
        self={self}
        {...presence}
        autoAway={presence.manualStatus === 'online' && presence.effectiveStatus === 'away'}
        connected={presenceLive}
        onEditStatus={() => setEditingStatus(true)}
        onEditProfile={onOpenSettings && (() => onOpenSettings({ tab: 'profile', id: 'profile.identity' }))}
        onOpenSettings={onOpenSettings}
        onOpenSearch={features.search ? onOpenSearch : undefined}
        onLogout={signOut}
      />
      {editingStatus && (
        <LazyIsland onFail={() => setEditingStatus(false)}>
          <CustomStatusModal
            initial={activeCustomStatus(self.customStatus)}
            onSave={setCustomStatus}
            onClose={() => setEditingStatus(false)}
          />
        </LazyIsland>
      )}
      {seam && !collapsed && <PaneSeam api={seam} edge="end" label="Resize sidebar" controls={RAIL_COLUMN_ID} />}
    </aside>
  )
}
