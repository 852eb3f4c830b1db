import type { LucideIcon } from 'lucide-react'
import Bot from 'lucide-react/icons/bot'
import CalendarOff from 'lucide-react/icons/calendar-off'
import Clock from 'lucide-react/icons/clock'
import EllipsisVertical from 'lucide-react/icons/ellipsis-vertical'
import LogOut from 'lucide-react/icons/log-out'
import Network from 'lucide-react/icons/network'
import Settings from 'lucide-react/icons/settings'
import Shield from 'lucide-react/icons/shield'
import UserPlus from 'lucide-react/icons/user-plus'
import { useState } from 'react'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import type { ChannelPermFlags } from '../../../../shared/permissions.ts'
import { communityMuteChannelIds, useChannelPerms } from '../../../domains/communities/index.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { Menu, MenuItem, MenuSeparator, usePopover } from '../../../ground/ui/overlay/index.ts'
import { MuteButton } from '../../../widgets/thread/index.ts'
import { hasSettingsTab } from '../../community-settings/index.ts'
import styles from './CommunitySidebar.module.css'
import { LeaveCommunityDialog } from './LeaveCommunityDialog.tsx'

interface SettingsEntry {
  tab: string
  label: string
  icon: LucideIcon
  /** Any one of these will do. */
  needs?: readonly (keyof ChannelPermFlags)[]
  companyOnly?: boolean
}

const SETTINGS_ENTRIES: readonly SettingsEntry[] = [
  { tab: 'invites', label: 'Invite people', icon: UserPlus, needs: ['canInvite'] },
  { tab: 'roles', label: 'Manage roles', icon: Shield, needs: ['canManageRoles'] },
  { tab: 'bots', label: 'Manage bots', icon: Bot, needs: ['canManageCommunity'] },
  { tab: 'org', label: 'People & org chart', icon: Network, companyOnly: true },
  { tab: 'hours', label: 'My working hours', icon: Clock, companyOnly: true },
  { tab: 'leave', label: 'Leave settings', icon: CalendarOff, needs: ['canManageLeave'], companyOnly: true },
  {
    tab: 'overview', // or the first tab that is open to them
    label: 'Community settings',
    icon: Settings,
    needs: ['canManageCommunity', 'canKick', 'canBan', 'canViewAudit'],
  },
]

export interface SidebarHeaderProps {
  community: CommunityRecord
  selfId: string
  onOpenSettings(tab: string): void
  onLeave(): void
}

export function SidebarHeader({ community, selfId, onOpenSettings, onLeave }: SidebarHeaderProps) {
  const perms = useChannelPerms(community.id)
  const menu = usePopover('menu')
  const [leaving, setLeaving] = useState(false)
  const entries = SETTINGS_ENTRIES.filter(
    ({ tab, needs, companyOnly }) =>
      hasSettingsTab(tab) &&
      (!needs || needs.some((flag) => perms[flag])) &&
      (!companyOnly || isCompanyCommunity(community.kind)),
  )

  return (
    <header className={styles.head}>
      <h2 className="cut" title={community.name}>
        {community.name}
      </h2>
      {entries.some(({ tab }) => tab === 'invites') && (
        <IconButton icon={UserPlus} label="Invite people" onClick={() => onOpenSettings('invites')} />
      )}
      <MuteButton
        conversationId={community.id}
        label={community.name}
        scope="community"
        channelIds={communityMuteChannelIds(community.channels)}
      />
      <IconButton {...menu.trigger} icon={EllipsisVertical} label="Community options" />
      <Menu {...menu.popover} aria-label="Community options" menuRevision={perms}>
        {entries.map(({ tab, label, icon }) => (
          <MenuItem key={tab} icon={icon} onSelect={() => onOpenSettings(tab)}>
            {label}
          </MenuItem>
        ))}
        {entries.length > 0 && <MenuSeparator />}
        <MenuItem danger icon={LogOut} onSelect={() => setLeaving(true)}>
          Leave community
        </MenuItem>
      </Menu>
      {leaving && <LeaveCommunityDialog {...{ community, selfId, onLeave }} onClose={() => setLeaving(false)} />}
    </header>
  )
}
