/*
 * Gathers the time screens that the rest of the app uses. Most are wrapped in lazyScreen around a
 * dynamic import, so their code can be split off and is not loaded with this module. Each loader
 * awaits its module and returns the named component from it. The plain re-exports are loaded at
 * once, together with everything they import.
 */
import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export { approverOutLines } from './approver/decision-texts.ts'

/**
 * The import path has to stay a literal inside the function: bundlers need it to split the file
 * off, and a static import at the top would load the screen right away.
 */
export const LeaveDecideRow = lazyScreen(async () => (await import('./approver/LeaveDecideRow.tsx')).LeaveDecideRow)
export const MemberDayCard = lazyScreen(async () => (await import('./approver/MemberDayCard.tsx')).MemberDayCard)
export const MemberApprovedLeave = lazyScreen(
  async () => (await import('./common/MemberApprovedLeave.tsx')).MemberApprovedLeave,
)
export const MyTimeHome = lazyScreen(async () => (await import('./member/MyTimeHome.tsx')).MyTimeHome)
/**
 * The public name differs from the component's own here: callers use OwnLeaveItem, and the module
 * exports MyTimeRequestRow.
 */
export const OwnLeaveItem = lazyScreen(async () => (await import('./member/my-request-rows.tsx')).MyTimeRequestRow)
export const AskSheetHost = lazyScreen(async () => (await import('./member/AskLeaveSheet.tsx')).AskSheetHost)
export const HoursRequestRow = lazyScreen(async () => (await import('./member/HoursRequestRow.tsx')).HoursRequestRow)
export const CommunityHoursSection = lazyScreen(
  async () => (await import('./member/CommunityHoursSection.tsx')).CommunityHoursSection,
)
export const CalendarInbox = lazyScreen(async () => (await import('./approver/CalendarInbox.tsx')).CalendarInbox)
export const MemberCorrections = lazyScreen(
  async () => (await import('./contracts/MemberCorrections.tsx')).MemberCorrections,
)
export const WorkDayCard = lazyScreen(async () => (await import('./places/WorkDayCard.tsx')).WorkDayCard)
export const WorkPatternCard = lazyScreen(async () => (await import('./places/WorkPatternCard.tsx')).WorkPatternCard)
export { WorkLocationsSwitchSection } from './offices/WorkLocationsSwitchSection.tsx'
export { WorkPausedNote } from './places/WorkPausedNote.tsx'
export const CommunityOfficesSection = lazyScreen(
  async () => (await import('./offices/CommunityOfficesSection.tsx')).CommunityOfficesSection,
)
export const CommunityWorkingRulesSection = lazyScreen(
  async () => (await import('./rules/CommunityWorkingRulesSection.tsx')).CommunityWorkingRulesSection,
)
export const CommunityOrgSection = lazyScreen(
  async () => (await import('./org/CommunityOrgSection.tsx')).CommunityOrgSection,
)
export const CommunityHolidaysSection = lazyScreen(
  async () => (await import('./holidays/CommunityHolidaysSection.tsx')).CommunityHolidaysSection,
)
export const CommunityLeaveSection = lazyScreen(
  async () => (await import('./leave/CommunityLeaveSection.tsx')).CommunityLeaveSection,
)
