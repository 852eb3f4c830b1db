// What the server has said about each company's time. An absent entry was never answered; an empty list was.
import type {
  HolidayCalendarsFrame,
  HoursChangeRequestRecord,
  LeaveBalanceRecord,
  LeaveRequestRecord,
  LeaveSetupRow,
  LeaveTypeRecord,
  PayrollRow,
  RequestScope,
  ScheduleCorrection,
  ScheduleRecord,
  SickAllowanceDefault,
  SickReportRecord,
  SickScope,
  TimeServerFrame,
  WorkingRulesFrame,
} from '../../../shared/frames/index.ts'
import type { DeviationRange } from '../../../shared/time/hours/deviation-ranges.ts'
import type { ByKey } from '../../ground/state/records.ts'
import type { TeamAbsences } from './absences.ts'

export type TimeFrame<Type> = Extract<TimeServerFrame, { type: Type }>

type ByScope<Scope extends string, Row> = Readonly<Partial<Record<Scope, readonly Row[]>>>

export interface LeavePayroll extends Omit<TimeFrame<'leave-payroll'>, 'rows'> {
  rows: readonly PayrollRow[]
  receivedAt: number
}

/** Every map is by community id first. */
export interface TimeRecords {
  leaveTypes: ByKey<readonly LeaveTypeRecord[]>
  /** Then by member and leave year. */
  leaveBalances: ByKey<ByKey<ByKey<LeaveBalanceRecord>>>
  leaveRequests: ByKey<ByScope<RequestScope, LeaveRequestRecord>>
  /** Both then by leave year. */
  leaveSetupLists: ByKey<ByKey<readonly LeaveSetupRow[]>>
  sickDefaults: ByKey<ByKey<SickAllowanceDefault>>
  leavePayrolls: ByKey<LeavePayroll>
  teamAbsences: ByKey<TeamAbsences>
  sickReports: ByKey<ByScope<SickScope, SickReportRecord>>
  scheduleRequests: ByKey<ByScope<RequestScope, HoursChangeRequestRecord>>
  /** These five then by member. */
  leaveMemberApproved: ByKey<ByKey<readonly LeaveRequestRecord[]>>
  sickHistory: ByKey<ByKey<readonly SickReportRecord[]>>
  memberSchedules: ByKey<ByKey<readonly ScheduleRecord[]>>
  scheduleDeviations: ByKey<ByKey<readonly DeviationRange[]>>
  scheduleCorrections: ByKey<ByKey<readonly ScheduleCorrection[]>>
  holidayCalendars: ByKey<HolidayCalendarsFrame>
  workingRules: ByKey<WorkingRulesFrame>
  /** The nonces of the latest writes that landed. */
  holidayApplied: ByKey<readonly string[]>
  workingRulesApplied: ByKey<readonly string[]>
  /** Then by `subjectKey`: the connection on which the held answer came. */
  answeredOn: ByKey<ByKey<number>>
}

export interface TimeState extends TimeRecords {
  /** Counts the connections. Changes during an outage are never pushed, so an answer of an earlier one is stale. */
  connection: number
}

export const NO_TIME_RECORDS: TimeRecords = {
  leaveTypes: {},
  leaveBalances: {},
  leaveRequests: {},
  leaveSetupLists: {},
  sickDefaults: {},
  leavePayrolls: {},
  teamAbsences: {},
  sickReports: {},
  scheduleRequests: {},
  leaveMemberApproved: {},
  sickHistory: {},
  memberSchedules: {},
  scheduleDeviations: {},
  scheduleCorrections: {},
  holidayCalendars: {},
  workingRules: {},
  holidayApplied: {},
  workingRulesApplied: {},
  answeredOn: {},
}
