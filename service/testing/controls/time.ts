// The controls of company time send real frames, so they keep the rules, and connected clients are told.
import type {
  LeaveAsk,
  LeaveCarryPolicy,
  ScheduleBody,
  ServerFrame,
  ServerFrameOf,
  TimeClientFrame,
  WorkingRulesBody,
} from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import type { DayRange } from '../../../shared/time/calendar-days.ts'
import { emptyWeekBlocks, weekBlockMinutes } from '../../../shared/time/hours/weeks.ts'
import { DEFAULT_LEAVE_CARRY_POLICY } from '../../../shared/time/leave/carry-policy.ts'
import { leaveYearOfDay } from '../../../shared/time/leave/window.ts'
import { blocks } from '../../../shared/time/test-blocks.ts'
import { deviceTimeZone } from '../../../shared/time/zones.ts'
import { type Context, newId } from '../../core/context.ts'
import { type Caller, connectedIds } from '../../core/peers.ts'
import { changePerson } from '../../time/changes.ts'
import { setPolicy } from '../../time/company.ts'
import { approveLeave, newLeaveRequest } from '../../time/leave/requests.ts'
import { typesOf } from '../../time/leave/views.ts'
import { scheduleOf } from '../../time/my-schedule.ts'
import { passTimeFor } from '../../time/passing-time.ts'
import { personOf } from '../../time/person.ts'
import { officesOf } from '../../time/places/records.ts'
import { calendars, contracts, hoursRequests, leaveRequests, ruleSets, updateSettings } from '../../time/records.ts'
import { asSent } from './as-sent.ts'
import { communityControls, roleControls } from './communities.ts'
import { must, ownerOf } from './owner.ts'

/** Returns what that connection alone would be answered. Throws where the frame is refused. */
function sendAs(ctx: Context, userId: string, frame: TimeClientFrame): ServerFrame[] {
  const answers: ServerFrame[] = []
  const send: Caller['send'] = (answer) => void answers.push(asSent<ServerFrame>(answer))
  const caller = { userId, sessionId: '', platform: 'desktop', rotatesTokens: false, tokenOffers: [], send }
  const handler = ctx.domains.flatMap(({ frames = [] }) => frames).find(({ type }) => type === frame.type)
  const outcome = must(handler, 'frame').take(ctx, { caller, send() {}, close() {} }, frame)
  const refusal = outcome === 'handled' ? answers.find((answer) => answer.type === 'community-error')?.error : outcome
  if (refusal) throw new Error(`"${frame.type}" was refused: ${refusal}`)
  return answers
}

function answerTo<Type extends ServerFrame['type']>(ctx: Context, userId: string, frame: TimeClientFrame, type: Type) {
  return sendAs(ctx, userId, frame).find((answer): answer is ServerFrameOf<Type> => answer.type === type)
}

const byOwner = (ctx: Context, frame: TimeClientFrame) => sendAs(ctx, ownerOf(ctx, frame.communityId).userId, frame)

const newest = <Row>(rows: readonly Row[]): Row => must(rows.at(-1), 'row')

const thisYearOf = (ctx: Context, communityId: string, userId: string) =>
  leaveYearOfDay(personOf(ctx, { communityId, userId }).today)

interface ContractSeed extends Partial<Omit<ScheduleBody, 'contractedWeeklyMinutes'>> {
  /** Of Monday to Friday, as in "9-12.5 13-17". Not read with `blocks`. */
  hours?: string
}

/** By default 9 to 17 on weekdays, in this machine's zone, since 2020. Re-pricing is confirmed. Returns its id. */
function setContract(
  ctx: Context,
  communityId: string,
  userId: string,
  { hours = '9-17', ...seed }: ContractSeed = {},
) {
  const week = seed.blocks ?? ['', hours, hours, hours, hours, hours, ''].map((day) => blocks(day))
  const usual = { effectiveFrom: '2020-01-01', mode: 'fullDays', zone: deviceTimeZone() } as const
  const body = { ...usual, ...seed, blocks: week, contractedWeeklyMinutes: weekBlockMinutes(week) }
  const who = { communityId, userId }
  const ask = { type: 'member-schedule-impact-req', ...who, nonce: 'seed', change: { kind: 'set', ...body } } as const
  const impact = answerTo(ctx, ownerOf(ctx, communityId).userId, ask, 'member-schedule-impact')
  byOwner(ctx, { type: 'member-schedule-set', ...who, ...body, impactFingerprint: impact?.fingerprint })
  return must(
    contracts.of(ctx, who).find(({ effectiveFrom }) => effectiveFrom === body.effectiveFrom),
    'contract',
  ).id
}

function addLeaveType(ctx: Context, communityId: string, name: string, deductsFromBalance = true) {
  byOwner(ctx, { type: 'leave-type-set', communityId, name, deductsFromBalance })
  return newest(typesOf(ctx, { communityId })).id
}

interface EntitlementSeed {
  /** By default the member's present one. */
  leaveYear?: string
  statutoryMinutes?: number
}

function setEntitlement(
  ctx: Context,
  communityId: string,
  userId: string,
  minutes: number,
  seed: EntitlementSeed = {},
) {
  const leaveYear = thisYearOf(ctx, communityId, userId)
  byOwner(ctx, { type: 'leave-entitlement-set', communityId, userId, minutes, leaveYear, ...seed })
}

interface CompanySeed {
  name?: string
  memberIds?: readonly string[]
  /** They decide leave and hours. */
  approverIds?: readonly string[]
  /** They rank above the approvers, decide too, and manage leave, schedules and the org chart. */
  hrIds?: readonly string[]
  /** Everyone's contract; null for none. */
  contract?: ContractSeed | null
  /** Everyone's, for this year; 200 hours by default, null for none. */
  entitlementMinutes?: number | null
}

const APPROVES = PERM.APPROVE_LEAVE | PERM.APPROVE_SCHEDULE
const MANAGES = APPROVES | PERM.MANAGE_LEAVE | PERM.MANAGE_SCHEDULE | PERM.MANAGE_ORG

function createCompany(ctx: Context, ownerId: string, seed: CompanySeed) {
  const { name, approverIds = [], hrIds = [], contract = {}, entitlementMinutes = 200 * 60 } = seed
  const memberIds = [...new Set([ownerId, ...(seed.memberIds ?? []), ...approverIds, ...hrIds])]
  const { id: communityId, channels } = communityControls(ctx).createCommunity(ownerId, {
    name,
    kind: 'company',
    memberIds,
  })
  const { createRole } = roleControls(ctx)
  const approverRoleId = createRole(communityId, { name: 'Approver', permissions: APPROVES, memberIds: approverIds }).id
  const hrRoleId = createRole(communityId, { name: 'HR', permissions: MANAGES, memberIds: hrIds }).id
  for (const userId of memberIds) {
    if (contract) setContract(ctx, communityId, userId, contract)
    if (entitlementMinutes !== null) setEntitlement(ctx, communityId, userId, entitlementMinutes)
  }
  const vacationId = addLeaveType(ctx, communityId, 'Vacation')
  const unpaidId = addLeaveType(ctx, communityId, 'Unpaid leave', false)
  return { communityId, channels, approverRoleId, hrRoleId, vacationId, unpaidId }
}

type LeaveSeed = Partial<LeaveAsk> & { fromDay: string }

/** By default one day of the company's first type. */
const askOf = (ctx: Context, communityId: string, seed: LeaveSeed): LeaveAsk => ({
  typeId: must(typesOf(ctx, { communityId })[0], 'leave type').id,
  toDay: seed.fromDay,
  ...seed,
})

const leaveControls = (ctx: Context) => ({
  addLeaveType: (communityId: string, name: string, deducts = true) => addLeaveType(ctx, communityId, name, deducts),
  setEntitlement: (communityId: string, userId: string, minutes: number, seed?: EntitlementSeed) =>
    setEntitlement(ctx, communityId, userId, minutes, seed),
  /** As if it had always been the policy, so that it shapes what was carried into this year. */
  seedCarryPolicy(communityId: string, changes: Partial<LeaveCarryPolicy>) {
    const policy = { ...DEFAULT_LEAVE_CARRY_POLICY, ...changes }
    updateSettings(ctx, { communityId }, { carryPolicies: [{ since: 0, policy, extendsNow: false }] })
    setPolicy(ctx, ownerOf(ctx, communityId), { leaveCarry: policy }, 'year end')
  },
  /** Returns the id of the request, which is pending unless it is the owner's. */
  askLeave(communityId: string, userId: string, seed: LeaveSeed) {
    sendAs(ctx, userId, { type: 'leave-request', communityId, ...askOf(ctx, communityId, seed) })
    return newest(leaveRequests.of(ctx, { communityId, userId })).id
  },
  /** Approved leave, on any days: nothing is checked. Returns its id. */
  grantLeave(communityId: string, userId: string, seed: LeaveSeed, byId = ownerOf(ctx, communityId).userId) {
    const request = newLeaveRequest(ctx, personOf(ctx, { communityId, userId }), askOf(ctx, communityId, seed))
    changePerson(ctx, request, () => approveLeave(ctx, request, byId))
    return request.id
  },
  leaveBalance(communityId: string, userId: string, leaveYear = thisYearOf(ctx, communityId, userId)) {
    return must(
      answerTo(ctx, userId, { type: 'leave-balance-req', communityId, userId, leaveYear }, 'leave-balance'),
      'balance',
    )
  },
  /** Newest first. */
  leaveRequests: (communityId: string, userId: string) =>
    must(
      answerTo(ctx, userId, { type: 'leave-request-list-req', communityId, scope: 'mine' }, 'leave-requests'),
      'list',
    ).requests,
  sickReports: (communityId: string, userId: string) =>
    must(answerTo(ctx, userId, { type: 'sick-reports-req', communityId, scope: 'mine' }, 'sick-reports'), 'list')
      .reports,
})

interface CalendarSeed {
  name?: string
  country?: string
  /** Company days that happen once: names by day. Those before today aren't written. */
  days?: Record<string, string>
}

const FLEXIBLE: WorkingRulesBody = {
  name: 'Flexible',
  flex: true,
  window: Array.from({ length: 7 }, () => null),
  core: emptyWeekBlocks(),
  maxBlocksPerDay: null,
  minBlockMinutes: null,
}

const hoursControls = (ctx: Context) => ({
  setContract: (communityId: string, userId: string, seed?: ContractSeed) =>
    setContract(ctx, communityId, userId, seed),
  /** The first one becomes the default. Add it before any leave: a write that would re-price isn't confirmed. */
  addHolidayCalendar(communityId: string, { name = 'Holidays', country, days = {} }: CalendarSeed = {}) {
    const write = (frame: TimeClientFrame) => {
      if (byOwner(ctx, frame).some(({ type }) => type === 'holiday-impact'))
        throw new Error('that would re-price leave')
    }
    const head = { communityId, nonce: newId(ctx, 'n') }
    write({ type: 'holiday-calendar-set', ...head, name, country })
    const calendarId = newest(calendars.inCompany(ctx, head)).id
    for (const [dayKey, name] of Object.entries(days))
      write({ type: 'holiday-rule-set', ...head, calendarId, name, recurrence: { kind: 'once', dayKey } })
    return calendarId
  },
  /** By default flexible without limits, and the company's default. Returns its id. */
  addWorkingRules(communityId: string, rules: Partial<WorkingRulesBody> = {}, isDefault = true) {
    const head = { communityId, nonce: newId(ctx, 'n') }
    byOwner(ctx, { type: 'working-rules-set', ...head, ...FLEXIBLE, ...rules })
    const rulesId = newest(ruleSets.inCompany(ctx, head)).id
    if (isDefault) byOwner(ctx, { type: 'working-rules-default-set', ...head, rulesId })
    return rulesId
  },
  /** Hours by day, as in "9-15". Returns the id of the request. */
  askHours(communityId: string, userId: string, days: Record<string, string>, note?: string) {
    const changes = Object.entries(days).map(([dayKey, hours]) => ({ dayKey, blocks: blocks(hours) }))
    sendAs(ctx, userId, { type: 'schedule-change-request', communityId, changes, note })
    return newest(hoursRequests.of(ctx, { communityId, userId })).id
  },
  addOffice(communityId: string, name: string, zone: string | null = null) {
    byOwner(ctx, { type: 'work-office-set', communityId, nonce: newId(ctx, 'n'), name, zone })
    return newest(officesOf(ctx, { communityId })).id
  },
  /** The hours really worked, the holidays and the absences, in each of the person's companies. */
  schedule: (userId: string, range: DayRange) => scheduleOf(ctx, userId, range),
})

export const timeControls = (ctx: Context) => ({
  /** With the roles "Approver" and "HR", contracts, entitlements, and the types "Vacation" and "Unpaid leave". */
  createCompany: (ownerId: string, seed: CompanySeed = {}) => createCompany(ctx, ownerId, seed),
  /** Any frame of company time, as that member. Returns the direct answers, and throws the text of a refusal. */
  sendTimeFrame: (userId: string, frame: TimeClientFrame) => sendAs(ctx, userId, frame),
  /** After the clock was set: does now what the next hour's timer would. */
  passTime() {
    for (const userId of connectedIds(ctx)) passTimeFor(ctx, userId)
  },
  ...leaveControls(ctx),
  ...hoursControls(ctx),
})
