/*
 * Collects the domains of company time, from contracts and hours to leave, sickness and work
 * places, into one readonly list; a domain such as `holidays` brings its own features and frame
 * handlers, so the list itself holds no logic.
 */
import type { Domain } from '../core/domain.ts'
import { holidays } from './holidays/calendars.ts'
import { memberContracts } from './hours/contracts.ts'
import { memberDays } from './hours/days.ts'
import { hoursChanges } from './hours/requests.ts'
import { workingRules } from './hours/rule-sets.ts'
import { leaveFigures } from './leave/figures.ts'
import { leave } from './leave/requests.ts'
import { leaveSettings } from './leave/settings.ts'
import { passingTime } from './passing-time.ts'
import { workMarks } from './places/marks.ts'
import { workOffices } from './places/offices.ts'
import { sickness } from './sick/reports.ts'
import { sickSettings } from './sick/settings.ts'

export const TIME_DOMAINS: readonly Domain[] = [
  passingTime,
  memberContracts,
  memberDays,
  hoursChanges,
  workingRules,
  holidays,
  leave,
  leaveFigures,
  leaveSettings,
  sickness,
  sickSettings,
  workMarks,
  workOffices,
]
