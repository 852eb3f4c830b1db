/*
 * Checks the rules on who may do what with someone's time, row by row. The first table varies the
 * people and the action, the second keeps one member who asks for leave and varies the request,
 * and the last goes through `cancelAbility` with a given clock time. `told` turns each answer into
 * one text, so a row can name either a state or the exact refusal.
 */
import { expect, test } from 'vitest'
import { ALL_PERMS, PERM } from '../permissions.ts'
import { type Ability, cancelAbility, type TimeAbilityContext, type TimeAction, timeAbility } from './abilities.ts'
import { TIME_REFUSALS as REFUSALS } from './refusals.ts'
import { blocks } from './test-blocks.ts'

const person = (userId: string, maxRank: number, perms = ALL_PERMS) => ({
  userId,
  maxRank,
  perms,
  isOwner: maxRank === Infinity,
  scheduleFrom: '2026-01-01',
})
/**
 * The manager and the peer share rank 5 because a write needs a strictly higher rank: 5 > 5 fails,
 * and the manager is refused with a reason. The planner lacks the leave permissions, so those
 * actions are hidden before rank is looked at.
 */
const PEOPLE = {
  owner: person('owner', Infinity),
  manager: person('manager', 5),
  peer: person('peer', 5),
  planner: person('planner', 5, PERM.MANAGE_SCHEDULE),
  member: person('member', 0, 0),
}
const { member } = PEOPLE
const told = ({ state, reason }: Ability) => reason ?? state

type Case = Partial<TimeAbilityContext>
type Who = keyof typeof PEOPLE

// Rows without a `requestState` rely on the defaults of the rules: `undoLeave` takes the request
// as approved, `decideLeave` as pending.
test.each<[Who, TimeAction, Who, Case, string]>([
  ['owner', 'setEntitlement', 'member', { isCompany: false }, 'hidden'],
  ['owner', 'setEntitlement', 'owner', {}, 'enabled'],
  ['manager', 'setEntitlement', 'manager', {}, 'hidden'],
  ['manager', 'setEntitlement', 'peer', {}, REFUSALS.setLeaveRank],
  ['planner', 'setEntitlement', 'member', {}, 'hidden'],
  ['planner', 'setSchedule', 'member', {}, 'enabled'],
  ['planner', 'setSchedule', 'owner', {}, REFUSALS.setScheduleRank],
  ['manager', 'undoLeave', 'member', {}, 'enabled'],
  ['manager', 'undoLeave', 'member', { requestState: 'pending' }, 'hidden'],
  ['manager', 'undoLeave', 'peer', { requestState: 'approved' }, REFUSALS.undoLeaveRank],
  ['owner', 'decideLeave', 'owner', {}, 'hidden'],
  ['planner', 'decideLeave', 'member', {}, 'hidden'],
  ['manager', 'decideLeave', 'member', { requestState: 'pending' }, 'enabled'],
  ['manager', 'decideLeave', 'peer', { requestState: 'declined' }, REFUSALS.decideLeaveRank],
  [
    'manager',
    'decideLeave',
    'member',
    { requestState: 'reversed' },
    'This request has been undone and cannot be approved.',
  ],
  ['member', 'cancelRequest', 'member', { requestedBy: 'member', requestState: 'pending' }, 'enabled'],
  ['member', 'cancelRequest', 'member', { requestedBy: 'member', requestState: 'approved' }, 'hidden'],
  ['owner', 'cancelRequest', 'member', { requestedBy: 'member', requestState: 'pending' }, 'hidden'],
  ['owner', 'requestLeave', 'member', {}, 'hidden'],
])('%s may %s on %s with %j: %s', (actor, action, subject, ctx, answer) => {
  expect(told(timeAbility(action, PEOPLE[actor], PEOPLE[subject], { isCompany: true, ...ctx }))).toBe(answer)
})

const DAY = '2026-03-03'
const days = (fromDay: string, toDay = fromDay) => ({ span: { fromDay, toDay } })
const hours = (from: number, to: number) => ({ ...days(DAY), hours: { startMinute: from * 60, endMinute: to * 60 } })
const FREE = { pricing: { days: [], minutes: 0 } }

// Several rows fix the order of the checks: a day before the window is reported even with 5
// requests pending. 1 April to 2 July is 93 days, one too many. Approved leave holds 9 to 12, so
// 11 to 13 collides, while 12 to 17 only touches it and passes.
test.each<[Case, string]>([
  [{ pendingCount: 4 }, 'enabled'],
  [{ pendingCount: 5 }, REFUSALS.maxPendingLeave],
  [{ ...days('2025-12-31'), pendingCount: 5 }, 'Leave cannot be requested further back than 2026-01-01.'],
  [days('2026-03-10', '2027-01-01'), 'Leave cannot be requested beyond 2026-12-31.'],
  [days('2026-04-01', '2026-07-02'), 'Leave must run forwards and cover at most 92 days.'],
  [hours(13, 13), REFUSALS.leaveHours],
  [{ ...hours(13, 14), ...days('2026-03-10', '2026-03-11') }, REFUSALS.leaveHours],
  [hours(12, 17), 'enabled'],
  [hours(11, 13), REFUSALS.leaveOverlapHours(DAY)],
  [days('2026-03-01', '2026-03-09'), REFUSALS.leaveOverlap(DAY)],
  [{ ...hours(12, 17), approvedCover: undefined, approvedDays: new Set([DAY]) }, REFUSALS.leaveOverlap(DAY)],
  [{ ...days('2026-03-10'), pricing: { unpriceable: '2026-03-10' } }, REFUSALS.notInForce('2026-03-10')],
  [{ ...days('2026-03-07'), ...FREE }, REFUSALS.nothingToTake],
  [{ ...hours(20, 21), ...FREE }, REFUSALS.nothingToTakeHours],
])('asking for leave with %j: %s', (ask, answer) => {
  const approvedCover = new Map(Object.entries({ '2026-03-05': blocks('0-24'), [DAY]: blocks('9-12') }))
  // `ask` comes last so that a row can replace a default, even with undefined: without
  // `approvedCover` the rule falls back to `approvedDays`, where a taken day blocks any hours.
  const ctx = { isCompany: true, window: { earliestDay: '2026-01-01', latestDay: '2026-12-31' }, approvedCover, ...ask }
  expect(told(timeAbility('requestLeave', member, member, ctx))).toBe(answer)
})

test('without a contract nothing can be asked for', () => {
  const ability = timeAbility('requestLeave', member, { ...member, scheduleFrom: null }, { isCompany: true })
  expect(told(ability)).toBe(REFUSALS.noSchedule)
})

// Auckland is 13 hours ahead of UTC in early March. So 10:00Z on 2 March is still 23:00 that day,
// 11:00Z is midnight and the leave has started, and 11:00Z a day later is 4 March, when the leave
// is over.
test.each([
  ['2026-03-02T10:00Z', true, 'enabled'],
  ['2026-03-02T10:00Z', false, 'hidden'],
  ['2026-03-02T11:00Z', true, REFUSALS.cancelLeaveStarted],
  ['2026-03-03T11:00Z', true, 'hidden'],
])("at %s, leave on 3 March goes by the contract's day in Auckland", (now, cancelOn, answer) => {
  const t = { isCompany: true, cancelOn, actor: member, self: member, scheduleToday: { zone: 'Pacific/Auckland' } }
  const ids = { id: 'leave', typeId: 'holiday', userId: 'member', requestedBy: 'member' }
  const request = { ...ids, fromDay: DAY, toDay: DAY, state: 'approved', minutes: 480, days: [], createdAt: 0 }
  expect(told(cancelAbility(t, request, Date.parse(now)))).toBe(answer)
})
