// Working time: contracts, the days that differ from them, requests to change hours, and working rules.
import { isRecord } from '../json.ts'
import {
  amount,
  type FieldsOf,
  type FramesOf,
  type FrameTable,
  flag,
  id,
  listOf,
  nullable,
  optional,
  orElse,
  type Reader,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'
import {
  calendarDay,
  DAY_RANGE,
  type DayBlocks,
  dayBlocks,
  type InCompany,
  leaveYear,
  type RequestScope,
  requestScope,
  signed,
  type WeekBlocks,
  weekBlocks,
  wholeListOf,
} from './time-readers.ts'

/** Whether a balance is told in days first, or in hours. */
export type ScheduleMode = 'fullDays' | 'partialDays'

export const parseScheduleMode = (value: unknown): ScheduleMode => (value === 'partialDays' ? value : 'fullDays')

/** For each weekday from Sunday: null follows the rule set's core time, and an empty list means none. */
export type CoreOverrides = readonly (DayBlocks | null)[]

/** A contract as the editor writes it. */
export interface ScheduleBody {
  /** It is in force from this day until a later contract is. */
  effectiveFrom: string
  mode: ScheduleMode
  contractedWeeklyMinutes: number
  /** May be a name that this device doesn't know. */
  zone: string
  blocks: WeekBlocks
  /** Both null or absent for the company's default. */
  holidayCalendarId?: string | null
  workingRulesId?: string | null
  coreOverrides?: CoreOverrides | null
}

export interface ScheduleRecord extends ScheduleBody {
  id: string
}

const scheduleRecord = recordOf<ScheduleRecord>({
  id,
  effectiveFrom: calendarDay,
  mode: parseScheduleMode,
  contractedWeeklyMinutes: amount,
  zone: text,
  blocks: weekBlocks,
  holidayCalendarId: optional(id),
  workingRulesId: optional(id),
  coreOverrides: optional(wholeListOf(nullable(dayBlocks))),
})

export type ScheduleChange = ({ kind: 'set' } & ScheduleBody) | { kind: 'delete'; scheduleId: string }

/** One day whose hours differ from the contract. */
export interface ScheduleDeviation {
  dayKey: string
  blocks: DayBlocks
  /** "leave", "request" or "flex"; anything else is a change by someone who manages schedules. */
  source?: string
  updatedAt: number
}

const deviation = recordOf<ScheduleDeviation>({
  dayKey: calendarDay,
  blocks: dayBlocks,
  source: optional(text),
  updatedAt: orElse(time, 0),
})

/** A change of a day that had already passed. Day, time and author together identify it. */
export interface ScheduleCorrection {
  dayKey: string
  before: DayBlocks
  after: DayBlocks
  correctedAt: number
  correctedBy: string
}

const corrections = listOf(
  recordOf<ScheduleCorrection>({
    dayKey: calendarDay,
    before: dayBlocks,
    after: dayBlocks,
    correctedAt: time,
    correctedBy: id,
  }),
)

/** Null puts the day back to the contract's hours. */
export interface DayWrite {
  dayKey: string
  blocks: DayBlocks | null
}

export interface DayChange {
  dayKey: string
  from: DayBlocks
  to: DayBlocks
  /** The day goes back to the contract's hours. Never read from a frame. */
  revert?: boolean
}

export interface HoursChangeRequestRecord {
  id: string
  userId: string
  /** The member, where the server names nobody. */
  requestedBy: string
  createdAt: number
  /** In the order of their days. Empty when one can't be read: nobody should decide on a part of a request. */
  changes: readonly DayChange[]
  note?: string
  /** As the server wrote it: read it with `parseRequestState`. */
  state: string
  decidedBy?: string
  decidedAt?: number
  decisionNote?: string
  deciderIds?: readonly string[]
  awayDeciderIds?: readonly string[]
}

const hoursChangeFields = recordOf<HoursChangeRequestRecord>({
  id,
  userId: id,
  requestedBy: id,
  createdAt: time,
  changes: orElse(wholeListOf(recordOf({ dayKey: calendarDay, from: dayBlocks, to: dayBlocks })), []),
  note: optional(text),
  state: orElse(text, ''),
  decidedBy: optional(id),
  decidedAt: optional(time),
  decisionNote: optional(text),
  deciderIds: optional(listOf(id)),
  awayDeciderIds: optional(listOf(id)),
})

const hoursChangeRequest: Reader<HoursChangeRequestRecord> = (value) =>
  hoursChangeFields(isRecord(value) ? { ...value, requestedBy: value.requestedBy ?? value.userId } : value)

export interface WorkingRulesBody {
  name: string
  /** People place their own hours within a day, without asking. */
  flex: boolean
  /** The allowed hours of each weekday from Sunday: null for any, an empty list for none. */
  window: readonly (DayBlocks | null)[]
  core: WeekBlocks
  /** Both null for no limit. */
  maxBlocksPerDay: number | null
  minBlockMinutes: number | null
}

export interface WorkingRuleSet extends WorkingRulesBody {
  id: string
}

const workingRuleSet = recordOf<WorkingRuleSet>({
  id,
  name: text,
  flex: orElse(flag, false),
  window: wholeListOf(nullable(dayBlocks)),
  core: weekBlocks,
  maxBlocksPerDay: orElse(amount, null),
  minBlockMinutes: orElse(amount, null),
})

/** By how much a change moves the balances of a leave year. */
export interface YearImpact {
  leaveYear: string
  deltaMinutes: number
}

export const yearImpacts = listOf(recordOf<YearImpact>({ leaveYear, deltaMinutes: signed }))

const REPRICED_REQUEST = {
  id,
  ...DAY_RANGE,
  oldMinutes: optional(amount),
  newMinutes: optional(amount),
  deducts: optional(flag),
}

export type RepricedRequest = FieldsOf<typeof REPRICED_REQUEST>

/** Without the company and the nonce, which the write's tracker adds. */
export type WorkingRulesWrite =
  /** Without `rulesId` it adds a set. */
  | ({ type: 'working-rules-set'; rulesId?: string } & WorkingRulesBody)
  | { type: 'working-rules-default-set'; rulesId: string | null }
  | { type: 'working-rules-delete'; rulesId: string }

export type WorkingRulesWriteFrame = InCompany<WorkingRulesWrite & { nonce: string }>

export type ScheduleClientFrame =
  | WorkingRulesWriteFrame
  | InCompany<
      | { type: 'member-schedule-list-req'; userId: string }
      | { type: 'member-schedule-impact-req'; userId: string; change: ScheduleChange; nonce: string }
      /** A change that re-prices approved leave needs the `fingerprint` of its preview. */
      | ({ type: 'member-schedule-set'; userId: string; impactFingerprint?: string } & ScheduleBody)
      | { type: 'member-schedule-delete'; userId: string; scheduleId: string; impactFingerprint?: string }
      | { type: 'schedule-deviation-list-req'; userId: string; fromDay: string; toDay: string }
      | { type: 'schedule-deviation-set'; userId: string; changes: readonly DayWrite[]; nonce?: string }
      | { type: 'schedule-corrections-req'; userId: string }
      | { type: 'schedule-request-list-req'; scope: RequestScope }
      | { type: 'schedule-change-request'; changes: readonly DayWrite[]; note?: string }
      | { type: 'schedule-change-decide'; requestId: string; approve: boolean; note?: string }
      | { type: 'schedule-request-cancel'; requestId: string }
      | { type: 'working-rules-req' }
      | { type: 'community-schedule-policy-set'; horizonDays: number }
    >

export const SCHEDULE_FRAMES = {
  /** The member's whole history of contracts. */
  'member-schedules': { communityId: id, userId: id, schedules: uniqueListOf(scheduleRecord, 'id') },
  'member-schedule-impact': {
    communityId: id,
    userId: id,
    nonce: text,
    requests: orElse(listOf(recordOf<RepricedRequest>(REPRICED_REQUEST)), []),
    years: optional(yearImpacts),
    /** The days planned by the member that the change resets. */
    flexResets: optional(amount),
    /** The asker may not re-price leave; `applierIds` may. */
    needsLeave: optional(flag),
    applierIds: optional(listOf(id)),
    refusal: optional(text),
    fingerprint: optional(text),
  },
  /** All that there is for these days. Also pushed after every change. */
  'schedule-deviations': {
    communityId: id,
    userId: id,
    ...DAY_RANGE,
    deviations: uniqueListOf(deviation, 'dayKey'),
    corrections: orElse(corrections, []),
  },
  /** The recent ones, newest first. */
  'schedule-corrections': { communityId: id, userId: id, corrections },
  /** Newest first. */
  'schedule-requests': { communityId: id, scope: requestScope, requests: uniqueListOf(hoursChangeRequest, 'id') },
  'working-rules': {
    communityId: id,
    sets: uniqueListOf(workingRuleSet, 'id'),
    defaultId: orElse(id, null),
    appliedNonce: optional(text),
  },
} satisfies FrameTable

type ScheduleServerFrame = FramesOf<typeof SCHEDULE_FRAMES>
export type ScheduleImpactFrame = Extract<ScheduleServerFrame, { type: 'member-schedule-impact' }>
export type WorkingRulesFrame = Extract<ScheduleServerFrame, { type: 'working-rules' }>
