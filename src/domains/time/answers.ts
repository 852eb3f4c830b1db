// Files each answer where its readers look for it.
import { DAY_MS } from '../../../shared/days.ts'
import type { LeaveBalanceRecord, LeaveSetupRow } from '../../../shared/frames/index.ts'
import { foldRecentCorrections, mergeDeviationRanges } from '../../../shared/time/hours/deviation-ranges.ts'
import { MAX_RECENT_CORRECTIONS_LISTED, RECENT_CORRECTIONS_DAYS } from '../../../shared/time/limits.ts'
import { unreachable } from '../../../shared/unreachable.ts'
import { withKey } from '../../ground/state/records.ts'
import { answeredNow, cameOnThisConnection, type TimeAnswer } from './freshness.ts'
import { changeEach, changeHeld, withInner, withNonce } from './maps.ts'
import type { TimeFrame, TimeRecords, TimeState } from './state.ts'

type Changes = Partial<TimeRecords>

/**
 * Copies a member's fresh balance into their row of the setup list. Fields that the balance
 * doesn't speak of keep the row's values.
 */
function rowWithBalance(row: LeaveSetupRow, balance: LeaveBalanceRecord): LeaveSetupRow {
  const { entitlementMinutes, usedMinutes, sick, pots } = balance
  const statutoryMinutes = pots ? pots.year.statutoryMinutes : row.statutoryMinutes
  const rebuilt = { ...row, entitlementMinutes, usedMinutes, sick, statutoryMinutes }
  // `undefined` and `null` differ here. Without `carried` the row keeps its carried fields, while
  // `null` passes this line and clears all three below.
  if (pots?.carried === undefined) return rebuilt
  const { remainingMinutes, atRiskMinutes, expiresOn } = pots.carried ?? {}
  // Minutes at risk and their expiry day are taken together or not at all. With 480 minutes
  // remaining, 0 at risk and an expiry day, the row gets 480 carried and neither risk field.
  const risk = atRiskMinutes && expiresOn ? { atRiskMinutes, expiresOn } : undefined
  return {
    ...rebuilt,
    carriedMinutes: remainingMinutes,
    carriedAtRiskMinutes: risk?.atRiskMinutes,
    carriedExpiresOn: risk?.expiresOn,
  }
}

/**
 * The balance is filed under its member and year, and also patched into the setup list of that
 * same year, so the two views agree.
 */
function balanceChanges(state: TimeState, frame: TimeFrame<'leave-balance'>): Changes {
  const { type: _type, communityId, userId, leaveYear, ...balance } = frame
  // Returns the same array when the member isn't listed, so that nothing looks changed.
  const patchRows = (rows: readonly LeaveSetupRow[]) =>
    rows.some((row) => row.userId === userId)
      ? rows.map((row) => (row.userId === userId ? rowWithBalance(row, balance) : row))
      : rows
  // The member's other years are copied first, since the value filed for the user replaces the
  // whole set of years. If none are held yet, the spread adds nothing.
  const years = { ...state.leaveBalances[communityId]?.[userId], [leaveYear]: balance }
  return {
    leaveBalances: withInner(state.leaveBalances, communityId, { [userId]: years }),
    leaveSetupLists: changeHeld(state.leaveSetupLists, communityId, (lists) => changeHeld(lists, leaveYear, patchRows)),
  }
}

/** The setup list says who has a contract, and isn't sent again when one is written or removed. */
function contractChanges(state: TimeState, frame: TimeFrame<'member-schedules'>): Changes {
  const { communityId, userId, schedules } = frame
  const hasContract = schedules.length > 0
  // A row is outdated only if its flag differs. Replacing one contract with another therefore
  // leaves the lists as they are.
  const isOutdated = (row: LeaveSetupRow) => row.userId === userId && row.hasContract !== hasContract
  const patchRows = (rows: readonly LeaveSetupRow[]) =>
    rows.some(isOutdated) ? rows.map((row) => (isOutdated(row) ? { ...row, hasContract } : row)) : rows
  // The frame names no leave year, so the flag is patched through all the community's lists,
  // unlike a balance, which touches one year.
  return {
    memberSchedules: withInner(state.memberSchedules, communityId, { [userId]: schedules }),
    leaveSetupLists: changeHeld(state.leaveSetupLists, communityId, (lists) => changeEach(lists, patchRows)),
  }
}

function deviationChanges(state: TimeState, frame: TimeFrame<'schedule-deviations'>, now: number): Changes {
  const { communityId, userId, corrections } = frame
  // Merged with stale ranges, the answer would pass their days off as fresh.
  const held = cameOnThisConnection(state, frame) ? state.scheduleDeviations[communityId]?.[userId] : undefined
  // Corrections are folded in relative to this moment, `RECENT_CORRECTIONS_DAYS` before `now`.
  const cutOff = now - RECENT_CORRECTIONS_DAYS * DAY_MS
  // The ranges are filed even for a member without any so far. The corrections only go into a list
  // already held, which a `schedule-corrections` answer files in full. If the fold yields nothing,
  // that list stays as it is.
  return {
    scheduleDeviations: withInner(state.scheduleDeviations, communityId, {
      [userId]: mergeDeviationRanges(held, frame),
    }),
    scheduleCorrections: changeHeld(state.scheduleCorrections, communityId, (members) =>
      changeHeld(
        members,
        userId,
        (list) => foldRecentCorrections(list, corrections, MAX_RECENT_CORRECTIONS_LISTED, cutOff) ?? list,
      ),
    ),
  }
}

/**
 * Without a `sickDefault` the key is left out altogether. Set to `undefined`, it would overwrite
 * the held defaults when the changes are spread over the state.
 */
function setupChanges(state: TimeState, frame: TimeFrame<'leave-setup-list'>): Changes {
  const { communityId, leaveYear, members, sickDefault } = frame
  return {
    leaveSetupLists: withInner(state.leaveSetupLists, communityId, { [leaveYear]: members }),
    ...(sickDefault && { sickDefaults: withInner(state.sickDefaults, communityId, { [leaveYear]: sickDefault }) }),
  }
}

/**
 * Turns the list of members into a lookup by user id. If a member were listed twice, the later
 * entry would win.
 */
function absencesOf({ fromDay, toDay, members }: TimeFrame<'team-absences'>) {
  return { fromDay, toDay, byUser: Object.fromEntries(members.map(({ userId, spans }) => [userId, spans])) }
}

/**
 * Returns only the fields that the answer changes. Answers about one scope, member or year go
 * through `withInner` with that inner key, while those for a whole community go through `withKey`.
 */
function changesBy(state: TimeState, frame: TimeAnswer, now: number): Changes {
  const id = frame.communityId
  switch (frame.type) {
    case 'leave-types':
      return { leaveTypes: withKey(state.leaveTypes, id, frame.types) }
    case 'leave-balance':
      return balanceChanges(state, frame)
    case 'leave-requests':
      return { leaveRequests: withInner(state.leaveRequests, id, { [frame.scope]: frame.requests }) }
    case 'leave-setup-list':
      return setupChanges(state, frame)
    case 'leave-member-approved':
      return { leaveMemberApproved: withInner(state.leaveMemberApproved, id, { [frame.userId]: frame.requests }) }
    case 'team-absences':
      // The range and its members are replaced together. Keeping old members beside a new range
      // would claim knowledge of days that were never asked for.
      return { teamAbsences: withKey(state.teamAbsences, id, absencesOf(frame)) }
    case 'sick-reports':
      return { sickReports: withInner(state.sickReports, id, { [frame.scope]: frame.reports }) }
    case 'sick-member-reports':
      return { sickHistory: withInner(state.sickHistory, id, { [frame.userId]: frame.reports }) }
    case 'member-schedules':
      return contractChanges(state, frame)
    case 'schedule-deviations':
      return deviationChanges(state, frame, now)
    case 'schedule-corrections':
      return { scheduleCorrections: withInner(state.scheduleCorrections, id, { [frame.userId]: frame.corrections }) }
    case 'schedule-requests':
      return { scheduleRequests: withInner(state.scheduleRequests, id, { [frame.scope]: frame.requests }) }
    // The frame is kept whole, and its `appliedNonce` is also filed apart from it, as for
    // `working-rules`.
    case 'holiday-calendars':
      return {
        holidayCalendars: withKey(state.holidayCalendars, id, frame),
        holidayApplied: withNonce(state.holidayApplied, id, frame.appliedNonce),
      }
    case 'working-rules':
      return {
        workingRules: withKey(state.workingRules, id, frame),
        workingRulesApplied: withNonce(state.workingRulesApplied, id, frame.appliedNonce),
      }
    default:
      return unreachable(frame)
  }
}

/**
 * `changesBy` gets the state from before this answer was noted, and `deviationChanges` depends on
 * that: it must judge whether the held ranges came on this connection before `answeredOn` records
 * the new frame. The spread order lets the changes replace the old fields.
 */
export const withAnswer = (state: TimeState, frame: TimeAnswer, now: number): TimeState => ({
  ...state,
  ...changesBy(state, frame, now),
  answeredOn: answeredNow(state, frame),
})
