// One function for each write, and for each read whose answer isn't simply held (for those, see `useTimeReads`).
// A field that is `undefined` doesn't reach the wire, and an empty text counts as not given.
import type {
  DayWrite,
  HolidayWriteFrame,
  LeaveAsk,
  LeaveCarryPolicy,
  ScheduleBody,
  ScheduleChange,
  WorkingRulesWriteFrame,
} from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'

/**
 * `||` and not `??`, so that '' becomes `undefined` too. Nothing is trimmed: a note of one space
 * is sent as it is.
 */
const given = (text: string | undefined) => text || undefined

/** Each returns whether its frame was written just now. Nothing changes here until the server's answer comes. */
export const timeRequests = (send: Send) => ({
  ...leaveRequests(send),
  ...leaveSetupRequests(send),
  ...sickRequests(send),
  ...hoursRequests(send),
  ...contractRequests(send),
})

const leaveRequests = (send: Send) => ({
  // `note` has to follow the spread of `ask`, or an empty note in `ask` would overwrite the
  // cleaned one.
  requestLeave: (communityId: string, ask: LeaveAsk) =>
    send({ type: 'leave-request', communityId, ...ask, note: given(ask.note) }),
  // One frame serves both answers. `approve` also tells `isDone` which refusal means that the
  // decision already stands.
  decideLeaveRequest: (communityId: string, requestId: string, approve: boolean, note?: string) =>
    send({ type: 'leave-request-decide', communityId, requestId, approve, note: given(note) }),
  // `false` is folded into `undefined`, so the frame either carries `approved: true` or lacks the
  // field.
  cancelLeaveRequest: (communityId: string, requestId: string, approved?: boolean) =>
    send({ type: 'leave-request-cancel', communityId, requestId, approved: approved || undefined }),
  // `isDone` takes any refusal of this frame as done, unlike that of a cancellation, where the
  // words must match.
  reverseLeaveRequest: (communityId: string, requestId: string, note?: string) =>
    send({ type: 'leave-request-reverse', communityId, requestId, note: given(note) }),
})

const leaveSetupRequests = (send: Send) => ({
  setLeaveType: (communityId: string, name: string, deductsFromBalance: boolean, typeId?: string) =>
    send({ type: 'leave-type-set', communityId, name, deductsFromBalance, typeId: given(typeId) }),
  archiveLeaveType: (communityId: string, typeId: string) => send({ type: 'leave-type-archive', communityId, typeId }),
  // `statutoryMinutes` is passed on untouched, because its empty values differ: `null` and 0 are
  // sent as such, and only `undefined` drops the field.
  setLeaveEntitlement: (
    communityId: string,
    userId: string,
    leaveYear: string,
    minutes: number,
    statutoryMinutes?: number | null,
  ) => send({ type: 'leave-entitlement-set', communityId, userId, leaveYear, minutes, statutoryMinutes }),
  setLeaveCarryPolicy: (communityId: string, policy: LeaveCarryPolicy) =>
    send({ type: 'leave-carry-policy-set', communityId, ...policy }),
  // The caller supplies `payoutId` even for a new payout, so it knows the id that
  // `deleteLeavePayout` takes before any answer comes.
  addLeavePayout: (communityId: string, userId: string, leaveYear: string, minutes: number, payoutId: string) =>
    send({ type: 'leave-payout-add', communityId, userId, leaveYear, minutes, payoutId }),
  deleteLeavePayout: (communityId: string, payoutId: string) =>
    send({ type: 'leave-payout-delete', communityId, payoutId }),
  // The state has one payroll slot for each community, not one for each leave year, so a reader
  // must check which year the held one is for.
  requestLeavePayroll: (communityId: string, leaveYear: string) =>
    send({ type: 'leave-payroll-req', communityId, leaveYear }),
  setSchedulePolicy: (communityId: string, horizonDays: number) =>
    send({ type: 'community-schedule-policy-set', communityId, horizonDays }),
})

const sickRequests = (send: Send) => ({
  // `fromDay` is what a repeat is recognised by: `isDone` accepts the refusal only if it names
  // this same day.
  reportSick: (communityId: string, fromDay: string, expectedBackDay?: string, userId?: string) =>
    send({ type: 'sick-report', communityId, fromDay, expectedBackDay: given(expectedBackDay), userId: given(userId) }),
  endSickReport: (communityId: string, reportId: string, recoveredDay: string) =>
    send({ type: 'sick-recovered', communityId, reportId, recoveredDay }),
  ackSickReport: (communityId: string, reportId: string) => send({ type: 'sick-ack', communityId, reportId }),
  // `done` is the wanted state and not a toggle, which lets `stepSetting` compare it with the held
  // step after an outage.
  setSickStep: (communityId: string, reportId: string, week: number, done: boolean) =>
    send({ type: 'sick-step-set', communityId, reportId, week, done }),
  // `null` is sent as `null` and is not the same as 0 minutes, so don't merge the two with `||`.
  setSickAllowance: (communityId: string, userId: string, leaveYear: string, minutes: number | null) =>
    send({ type: 'sick-allowance-set', communityId, userId, leaveYear, minutes }),
  setSickAllowanceDefault: (communityId: string, leaveYear: string, minutes: number | null) =>
    send({ type: 'sick-allowance-default-set', communityId, leaveYear, minutes }),
  setSickRetention: (communityId: string, years: number) => send({ type: 'sick-retention-set', communityId, years }),
})

const hoursRequests = (send: Send) => ({
  setScheduleDeviations: (communityId: string, userId: string, changes: readonly DayWrite[]) =>
    send({ type: 'schedule-deviation-set', communityId, userId, changes }),
  // Takes the same day changes as `setScheduleDeviations`, but names no member and can carry a
  // note. The answer to it goes through `decideScheduleRequest`.
  requestScheduleChange: (communityId: string, changes: readonly DayWrite[], note?: string) =>
    send({ type: 'schedule-change-request', communityId, changes, note: given(note) }),
  decideScheduleRequest: (communityId: string, requestId: string, approve: boolean, note?: string) =>
    send({ type: 'schedule-change-decide', communityId, requestId, approve, note: given(note) }),
  cancelScheduleRequest: (communityId: string, requestId: string) =>
    send({ type: 'schedule-request-cancel', communityId, requestId }),
})

const contractRequests = (send: Send) => ({
  // The schedule's fields lie at the top level of the frame, and the fingerprint travels as
  // `impactFingerprint`, or not at all when empty.
  setMemberSchedule: (communityId: string, userId: string, schedule: ScheduleBody, fingerprint?: string) =>
    send({ type: 'member-schedule-set', communityId, userId, ...schedule, impactFingerprint: given(fingerprint) }),
  deleteMemberSchedule: (communityId: string, userId: string, scheduleId: string, fingerprint?: string) =>
    send({ type: 'member-schedule-delete', communityId, userId, scheduleId, impactFingerprint: given(fingerprint) }),
  // The answer is handed to whoever claimed this `nonce` in `createPreviews`. Claim it before the
  // answer can arrive, since a frame without a waiter is dropped.
  requestScheduleImpact: (communityId: string, userId: string, change: ScheduleChange, nonce: string) =>
    send({ type: 'member-schedule-impact-req', communityId, userId, change, nonce }),
  requestHolidayTemplate: (communityId: string, nonce: string, country?: string, region?: string) =>
    send({ type: 'holiday-template-preview-req', communityId, nonce, country: given(country), region: given(region) }),
  // The frame goes out as the caller built it. `given` isn't applied, so empty texts in it are not
  // removed.
  sendHolidayWrite: (frame: HolidayWriteFrame) => send(frame),
  sendWorkingRulesWrite: (frame: WorkingRulesWriteFrame) => send(frame),
})
