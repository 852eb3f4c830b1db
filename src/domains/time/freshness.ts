// Whether the answer to a read is held, and whether it came on the present connection.
import type { TimeClientFrame, TimeServerFrame } from '../../../shared/frames/index.ts'
import { type DayRange, rangeCovers } from '../../../shared/time/calendar-days.ts'
import { unreachable } from '../../../shared/unreachable.ts'
import type { TimeState } from './state.ts'

/**
 * From the type of an answer to the type of its request. The frame types below are derived from
 * it, and `as const` keeps the literals they need: as plain strings, the values would let every
 * client frame pass as a `TimeRead`. A new pair also needs a case in `heldAnswer`.
 */
const READ_ANSWERED_BY = {
  'leave-types': 'leave-types-req',
  'leave-balance': 'leave-balance-req',
  'leave-requests': 'leave-request-list-req',
  'leave-setup-list': 'leave-setup-list-req',
  'leave-member-approved': 'leave-member-approved-req',
  'team-absences': 'team-absences-req',
  'sick-reports': 'sick-reports-req',
  'sick-member-reports': 'sick-member-reports-req',
  'member-schedules': 'member-schedule-list-req',
  'schedule-deviations': 'schedule-deviation-list-req',
  'schedule-corrections': 'schedule-corrections-req',
  'schedule-requests': 'schedule-request-list-req',
  'holiday-calendars': 'holiday-calendars-req',
  'working-rules': 'working-rules-req',
} as const

type AnswerType = keyof typeof READ_ANSWERED_BY
export type TimeAnswer = Extract<TimeServerFrame, { type: AnswerType }>

/** A request frame whose answer is held. `need` names the days that must be held, where more are asked for. */
export type TimeRead = Extract<TimeClientFrame, { type: (typeof READ_ANSWERED_BY)[AnswerType] }> & { need?: DayRange }

type ReadStatus = 'missing' | 'stale' | 'fresh'

/**
 * `hasOwn` rather than `in`, so that an inherited name such as `toString` isn't taken for an
 * answer.
 */
export const isTimeAnswer = (frame: { type: string }): frame is TimeAnswer =>
  Object.hasOwn(READ_ANSWERED_BY, frame.type)

interface Named extends Partial<DayRange> {
  type: string
  communityId: string
  userId?: string
  scope?: string
  leaveYear?: string
}

/** Equal for a read and its answer, whatever their days. */
function subjectKey(frame: Named): string {
  // An answer takes the type of its request, which makes the two keys equal. Fields that are
  // absent join as empty text but keep their place: a balance read for ada in 2026 gives
  // `leave-balance-req|ada||2026`.
  const type = isTimeAnswer(frame) ? READ_ANSWERED_BY[frame.type] : frame.type
  return [type, frame.userId, frame.scope, frame.leaveYear].join('|')
}

/** Equal for a read and its answer. */
export const readKey = (frame: Named): string =>
  [frame.communityId, subjectKey(frame), frame.fromDay, frame.toDay].join('|')

/**
 * Days play no part, so an answer for March also marks a read for April as come on this
 * connection. A subject without an answer has no mark and gives false.
 */
export const cameOnThisConnection = (state: TimeState, frame: TimeRead | TimeAnswer): boolean =>
  state.answeredOn[frame.communityId]?.[subjectKey(frame)] === state.connection

/**
 * Gives only the new `answeredOn`, for the caller to put into the state. Both levels are copied,
 * which keeps the marks of other communities and subjects; a community's first answer spreads
 * undefined, which adds nothing.
 */
export const answeredNow = ({ answeredOn, connection }: TimeState, frame: TimeAnswer): TimeState['answeredOn'] => ({
  ...answeredOn,
  [frame.communityId]: { ...answeredOn[frame.communityId], [subjectKey(frame)]: connection },
})

/** A new record with every answer, even one that says the same. */
export function heldAnswer(state: TimeState, read: TimeRead): object | undefined {
  const id = read.communityId
  switch (read.type) {
    case 'leave-types-req':
      return state.leaveTypes[id]
    case 'leave-balance-req':
      return state.leaveBalances[id]?.[read.userId]?.[read.leaveYear]
    case 'leave-request-list-req':
      return state.leaveRequests[id]?.[read.scope]
    case 'leave-setup-list-req':
      return state.leaveSetupLists[id]?.[read.leaveYear]
    case 'leave-member-approved-req':
      return state.leaveMemberApproved[id]?.[read.userId]
    case 'team-absences-req':
      // One range is held for each community. The array around it lets `find` give either the
      // range or undefined. When `need` is set, it is tested in place of the asked days, so a read
      // may ask for a whole month and be content with a held week.
      return [state.teamAbsences[id]].find((range) => range && rangeCovers(range, read.need ?? read))
    case 'sick-reports-req':
      return state.sickReports[id]?.[read.scope]
    case 'sick-member-reports-req':
      return state.sickHistory[id]?.[read.userId]
    case 'member-schedule-list-req':
      return state.memberSchedules[id]?.[read.userId]
    case 'schedule-deviation-list-req':
      // Several ranges can be held for a member, but one of them must cover all the days; two that
      // do so only together don't count.
      return state.scheduleDeviations[id]?.[read.userId]?.find((range) => rangeCovers(range, read.need ?? read))
    case 'schedule-corrections-req':
      return state.scheduleCorrections[id]?.[read.userId]
    case 'schedule-request-list-req':
      return state.scheduleRequests[id]?.[read.scope]
    case 'holiday-calendars-req':
      return state.holidayCalendars[id]
    case 'working-rules-req':
      return state.workingRules[id]
    default:
      return unreachable(read)
  }
}

export function readStatus(state: TimeState, read: TimeRead): ReadStatus {
  // This must come first, because the connection's mark ignores days: after an answer for March, a
  // read for April would otherwise be called fresh with nothing held for it.
  if (!heldAnswer(state, read)) return 'missing'
  // A stale answer is still held and can be shown, but it came on another connection.
  return cameOnThisConnection(state, read) ? 'fresh' : 'stale'
}
