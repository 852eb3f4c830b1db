/*
 * Maps each settings tab to the component that draws its pane. Six panes are fetched by a dynamic
 * import, while the six from the time index arrive as ready-made lazy screens. The map's own keys
 * also serve at run time as the list of valid tab names, which hasSettingsTab tests strings
 * against.
 */
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { type LazyScreen, lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import {
  CommunityHolidaysSection,
  CommunityHoursSection,
  CommunityLeaveSection,
  CommunityOfficesSection,
  CommunityOrgSection,
  CommunityWorkingRulesSection,
} from '../../time/index.ts'
import type { CommunityTab } from './tabs.ts'

/** Every pane is given all of these. */
interface PaneProps {
  community: CommunityRecord
  selfId: string
  /** Search results stand in the pane's place. */
  suspended: boolean
  onDeleted(): void
  onOpenCalendar?(): void
}

const pane = lazyScreen<PaneProps>

/**
 * The Record type makes the compiler reject a tab without a pane, and a pane whose key is in no
 * tab group.
 */
export const PANES: Readonly<Record<CommunityTab, LazyScreen<PaneProps>>> = {
  overview: pane(() => import('../overview/CommunityOverviewSection.tsx').then((m) => m.CommunityOverviewSection)),
  bots: pane(() => import('../bots/BotsPane.tsx').then((m) => m.BotsPane)),
  roles: pane(() => import('../roles/CommunityRolesSection.tsx').then((m) => m.CommunityRolesSection)),
  invites: pane(() => import('../invites/CommunityInvitesSection.tsx').then((m) => m.CommunityInvitesSection)),
  audit: pane(() => import('../audit/CommunityAuditSection.tsx').then((m) => m.CommunityAuditSection)),
  bans: pane(() => import('../bans/CommunityBansSection.tsx').then((m) => m.CommunityBansSection)),
  org: CommunityOrgSection,
  offices: CommunityOfficesSection,
  hours: CommunityHoursSection,
  leave: CommunityLeaveSection,
  holidays: CommunityHolidaysSection,
  rules: CommunityWorkingRulesSection,
}

/**
 * Object.hasOwn looks at own keys only, so an inherited name such as "toString" is refused.
 */
export const hasSettingsTab = (tab: string): tab is CommunityTab => Object.hasOwn(PANES, tab)
