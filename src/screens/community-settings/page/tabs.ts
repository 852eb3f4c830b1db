/*
 * Describes the community settings tabs: their grouping, their labels and icons, and the condition
 * for opening each. The groups are the source of the CommunityTab type, and that type in turn
 * obliges COMMUNITY_TABS to describe each key. canOpenTab then reads a tab's entry and weighs it
 * against the viewer's gates and the kind of community.
 */
import Ban from 'lucide-react/icons/ban'
import Bot from 'lucide-react/icons/bot'
import Building2 from 'lucide-react/icons/building-2'
import CalendarHeart from 'lucide-react/icons/calendar-heart'
import Clock from 'lucide-react/icons/clock'
import MapPin from 'lucide-react/icons/map-pin'
import ScrollText from 'lucide-react/icons/scroll-text'
import Settings from 'lucide-react/icons/settings'
import Shield from 'lucide-react/icons/shield'
import SlidersHorizontal from 'lucide-react/icons/sliders-horizontal'
import Ticket from 'lucide-react/icons/ticket'
import TreePalm from 'lucide-react/icons/tree-palm'
import type { TabMeta } from '../../../widgets/settings-frame/index.ts'
import { type CommunitySettingsGates, type Gate, gateAllows } from './gates.ts'

/**
 * Without "as const" the keys would widen to string, CommunityTab would become plain string, and
 * the records keyed by it would no longer be checked for completeness. A new tab starts here; the
 * compiler then asks for its entry in COMMUNITY_TABS and its pane in PANES.
 */
export const COMMUNITY_TAB_GROUPS = [
  { title: 'Community', keys: ['overview', 'invites', 'bots', 'audit'] },
  { title: 'People', keys: ['roles', 'bans', 'org', 'offices'] },
  { title: 'Time', keys: ['hours', 'leave', 'holidays', 'rules'] },
] as const

export type CommunityTab = (typeof COMMUNITY_TAB_GROUPS)[number]['keys'][number]

/**
 * The gate names a condition that gateAllows resolves. companyOnly is either true or left out, so
 * a missing flag means the tab suits any community.
 */
export const COMMUNITY_TABS: Record<CommunityTab, TabMeta & { gate: Gate; companyOnly?: true }> = {
  overview: {
    label: 'Overview',
    icon: Settings,
    gate: 'manage',
    blurb: 'Name, icon, which features are on, and the owner-only danger zone.',
  },
  invites: {
    label: 'Invites',
    icon: Ticket,
    gate: 'invite',
    blurb: 'Bring people in — by DM, or with a shareable link.',
  },
  bots: { label: 'Bots', icon: Bot, gate: 'manage', blurb: 'Bots installed here, what they may do, and where.' },
  audit: { label: 'Audit log', icon: ScrollText, gate: 'viewAudit', blurb: 'Who changed this community, and when.' },
  roles: { label: 'Roles', icon: Shield, gate: 'manageRoles', blurb: 'Who may do what, and the order of authority.' },
  bans: {
    label: 'Bans',
    icon: Ban,
    gate: 'viewBans',
    blurb: 'Who can’t rejoin — bans, and kicks with a timer still running.',
  },
  org: {
    label: 'Org chart',
    icon: Building2,
    gate: 'always',
    companyOnly: true,
    blurb: 'Everyone in this company, by who they report to.',
  },
  offices: {
    label: 'Office places',
    icon: MapPin,
    gate: 'manageOffices',
    companyOnly: true,
    blurb: 'The offices people can pick when they mark where they work.',
  },
  hours: {
    label: 'Working hours',
    icon: Clock,
    gate: 'always',
    companyOnly: true,
    blurb: 'What you asked to change, and corrections to past days. Change your hours from the calendar.',
  },
  leave: {
    label: 'Leave',
    icon: TreePalm,
    gate: 'leaveSettings',
    companyOnly: true,
    blurb: 'The kinds of leave this company recognises, and who is owed what.',
  },
  holidays: {
    label: 'Public holidays',
    icon: CalendarHeart,
    gate: 'leaveSettings',
    companyOnly: true,
    blurb: 'Which days are public holidays, per calendar, and which contracts follow which.',
  },
  rules: {
    label: 'Working rules',
    icon: SlidersHorizontal,
    gate: 'manageSchedule',
    companyOnly: true,
    blurb: 'Where in the day people’s hours may go, the times they must be there, and who plans their own.',
  },
}

/**
 * Both halves must hold. For "org" in a community that is no company, the second half is (false ||
 * !true), so the tab stays shut whatever its gate says. For "overview" companyOnly is undefined,
 * the second half is true, and the "manage" gate alone decides.
 */
export function canOpenTab(tab: CommunityTab, gates: CommunitySettingsGates, isCompany: boolean): boolean {
  const { gate, companyOnly } = COMMUNITY_TABS[tab]
  return gateAllows(gates, gate) && (isCompany || !companyOnly)
}
