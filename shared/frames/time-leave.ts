// Leave: its types and requests, balances, and who is away.
import {
  amount,
  type FrameTable,
  flag,
  id,
  listOf,
  optional,
  orElse,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'
import { LEAVE_BALANCE, type LeavePot, leaveSetupRow, payrollRow } from './time-balances.ts'
import {
  calendarDay,
  DAY_RANGE,
  type DayBlocks,
  dayBlocks,
  type InCompany,
  leaveYear,
  minuteOfDay,
  type RequestScope,
  requestScope,
  signed,
  wholeListOf,
} from './time-readers.ts'
import type { LeaveCarryPolicy } from './time-records.ts'
import { sickAllowanceDefault } from './time-sick.ts'

export interface LeaveTypeRecord {
  id: string
  name: string
  deductsFromBalance: boolean
  archivedAt?: number
}

const leaveTypes = uniqueListOf(
  recordOf<LeaveTypeRecord>({ id, name: text, deductsFromBalance: orElse(flag, true), archivedAt: optional(time) }),
  'id',
)

/** The hours of leave for part of one day. */
export interface LeaveSpan {
  startMinute: number
  endMinute: number
}

export interface LeaveDay {
  dayKey: string
  /** The day's working time when it was priced. */
  blocks: DayBlocks
  /** What the day costs. */
  minutes: number
  /** Only for part of a day: the span, as blocks. */
  taken?: DayBlocks
}

export interface LeaveRequestRecord {
  id: string
  userId: string
  typeId: string
  requestedBy: string
  fromDay: string
  toDay: string
  span?: LeaveSpan
  note?: string
  /** The price. */
  minutes: number
  days: readonly LeaveDay[]
  /** As the server wrote it: read it with `parseRequestState`. */
  state: string
  createdAt: number
  /** From its approval on: whether it was charged to the balance, whatever its type says now. */
  deducts?: boolean
  /** An undo replaces both with its own. */
  decidedBy?: string
  decidedAt?: number
  decisionNote?: string
  cancelledBy?: string
  /** Only cancelled leave has it, a withdrawn request doesn't. */
  cancelledAt?: number
  /** For the asker, while it is pending: who can decide it, and which of them are away. */
  deciderIds?: readonly string[]
  awayDeciderIds?: readonly string[]
  repricedAt?: number
  sickRefunded?: readonly { dayKey: string; minutes: number }[]
  /** For approvers: what would be left of each leave year that it touches. */
  balanceAfter?: readonly { leaveYear: string; remainingMinutes: number | null }[]
}

const leaveDay = recordOf<LeaveDay>({
  dayKey: calendarDay,
  blocks: dayBlocks,
  minutes: amount,
  taken: optional(dayBlocks),
})

const leaveRequest = recordOf<LeaveRequestRecord>({
  id,
  userId: id,
  typeId: id,
  requestedBy: orElse(id, ''),
  ...DAY_RANGE,
  span: optional(recordOf<LeaveSpan>({ startMinute: minuteOfDay, endMinute: minuteOfDay })),
  note: optional(text),
  minutes: amount,
  days: orElse(wholeListOf(leaveDay), []),
  state: orElse(text, ''),
  createdAt: time,
  deducts: optional(flag),
  decidedBy: optional(id),
  decidedAt: optional(time),
  decisionNote: optional(text),
  cancelledBy: optional(id),
  cancelledAt: optional(time),
  deciderIds: optional(listOf(id)),
  awayDeciderIds: optional(listOf(id)),
  repricedAt: optional(time),
  sickRefunded: optional(listOf(recordOf({ dayKey: calendarDay, minutes: amount }))),
  balanceAfter: optional(listOf(recordOf({ leaveYear, remainingMinutes: orElse(signed, null) }))),
})

/** That a colleague is away, never why. */
export interface AbsenceSpan {
  fromDay: string
  toDay: string
  /** Only for part of a day; a server may leave out the end. */
  startTs?: number
  endTs?: number
}

const absenceSpans = listOf(recordOf<AbsenceSpan>({ ...DAY_RANGE, startTs: optional(time), endTs: optional(time) }))

export interface LeaveAsk {
  typeId: string
  fromDay: string
  toDay: string
  note?: string
  /** The pot to charge first; carried hours when absent. */
  pot?: LeavePot
  span?: LeaveSpan
  /** A request that arrives twice under one nonce is stored once. */
  nonce?: string
}

export type LeaveClientFrame = InCompany<
  | { type: 'leave-types-req' }
  /** Without `typeId` it adds a type. */
  | { type: 'leave-type-set'; name: string; deductsFromBalance: boolean; typeId?: string }
  | { type: 'leave-type-archive'; typeId: string }
  | { type: 'leave-balance-req'; userId: string; leaveYear: string }
  | { type: 'leave-setup-list-req'; leaveYear: string }
  | { type: 'leave-payroll-req'; leaveYear: string }
  | { type: 'leave-member-approved-req'; userId: string }
  /** `statutoryMinutes`: null clears the split, absent keeps it. */
  | {
      type: 'leave-entitlement-set'
      userId: string
      leaveYear: string
      minutes: number
      statutoryMinutes?: number | null
    }
  /** Without `extraExpiryMonths` the stored term stays. */
  | ({ type: 'leave-carry-policy-set' } & LeaveCarryPolicy)
  /** The page makes the id, so that a repeated frame records one payout. */
  | { type: 'leave-payout-add'; userId: string; leaveYear: string; minutes: number; payoutId: string }
  | { type: 'leave-payout-delete'; payoutId: string }
  | { type: 'leave-request-list-req'; scope: RequestScope }
  | ({ type: 'leave-request' } & LeaveAsk)
  | { type: 'leave-request-decide'; requestId: string; approve: boolean; note?: string }
  /** With `approved` it cancels approved leave, without it withdraws a pending request. */
  | { type: 'leave-request-cancel'; requestId: string; approved?: boolean }
  | { type: 'leave-request-reverse'; requestId: string; note?: string }
  | { type: 'team-absences-req'; fromDay: string; toDay: string }
>

export const LEAVE_FRAMES = {
  'leave-types': { communityId: id, types: leaveTypes },
  'leave-balance': { communityId: id, userId: id, leaveYear, ...LEAVE_BALANCE },
  'leave-setup-list': {
    communityId: id,
    leaveYear,
    members: uniqueListOf(leaveSetupRow, 'userId'),
    sickDefault: optional(sickAllowanceDefault),
  },
  /** All rows or none: a file that lacks someone would look complete. */
  'leave-payroll': { communityId: id, leaveYear, rows: wholeListOf(payrollRow), types: leaveTypes },
  'leave-requests': { communityId: id, scope: requestScope, requests: uniqueListOf(leaveRequest, 'id') },
  'leave-member-approved': { communityId: id, userId: id, requests: uniqueListOf(leaveRequest, 'id') },
  'team-absences': { communityId: id, ...DAY_RANGE, members: listOf(recordOf({ userId: id, spans: absenceSpans })) },
  /** Replaces the member's spans in these days. */
  'team-absence-update': { communityId: id, userId: id, ...DAY_RANGE, spans: absenceSpans },
} satisfies FrameTable
