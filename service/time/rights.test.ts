import { expect, test } from 'vitest'
import { PERM } from '../../shared/permissions.ts'
import { emptyWeekBlocks } from '../../shared/time/hours/weeks.ts'
import { TIME_REFUSALS } from '../../shared/time/refusals.ts'
import { blocks, contract } from '../../shared/time/test-blocks.ts'
import { REFUSALS } from '../communities/refusals.ts'
import { companyScene, lastOf, type TimeBody } from '../testing/company-scene.ts'
import { NO_REQUEST } from './checks.ts'

type Scene = Awaited<ReturnType<typeof companyScene>>

const [leaveYear, nonce, DAY] = ['2026', 'n', { fromDay: '2026-01-12', toDay: '2026-01-12' }]

/** Each write on one member's time, with its refusal for an equal rank. */
function writesOn({ service, communityId }: Scene, userId: string): [TimeBody, string | RegExp][] {
  const [pending, approved] = [
    service.askLeave(communityId, userId, DAY),
    service.grantLeave(communityId, userId, { fromDay: '2026-01-13' }),
  ]
  const hours = service.askHours(communityId, userId, { '2026-01-14': '8-16' })
  return [
    [{ type: 'leave-entitlement-set', userId, leaveYear, minutes: 1 }, TIME_REFUSALS.setLeaveRank],
    [{ type: 'sick-allowance-set', userId, leaveYear, minutes: 1 }, TIME_REFUSALS.setLeaveRank],
    [{ type: 'leave-payout-add', userId, leaveYear, minutes: 1, payoutId: 'p' }, TIME_REFUSALS.payoutRank],
    [{ type: 'leave-request-decide', requestId: pending, approve: true }, TIME_REFUSALS.decideLeaveRank],
    [{ type: 'leave-request-reverse', requestId: approved }, TIME_REFUSALS.undoLeaveRank],
    [{ type: 'member-schedule-set', userId, ...contract() }, TIME_REFUSALS.setScheduleRank],
    [{ type: 'member-schedule-delete', userId, scheduleId: 'x' }, TIME_REFUSALS.setScheduleRank],
    [
      { type: 'member-schedule-impact-req', userId, nonce, change: { kind: 'set', ...contract() } },
      TIME_REFUSALS.setScheduleRank,
    ],
    [
      { type: 'schedule-deviation-set', userId, changes: [{ dayKey: '2026-01-15', blocks: blocks('9-10') }] },
      TIME_REFUSALS.setScheduleRank,
    ],
    [{ type: 'schedule-change-decide', requestId: hours, approve: true }, /equal or higher role/],
    [{ type: 'sick-member-reports-req', userId }, REFUSALS.memberRank],
  ]
}

const RULES = {
  name: 'R',
  flex: false,
  window: emptyWeekBlocks(),
  core: emptyWeekBlocks(),
  maxBlocksPerDay: null,
  minBlockMinutes: null,
}

const privileged = (userId: string, calendarId: string): TimeBody[] => [
  { type: 'leave-balance-req', userId, leaveYear },
  { type: 'member-schedule-list-req', userId },
  { type: 'schedule-deviation-list-req', userId, ...DAY },
  { type: 'schedule-corrections-req', userId },
  { type: 'leave-member-approved-req', userId },
  { type: 'leave-request-list-req', scope: 'pending' },
  { type: 'schedule-request-list-req', scope: 'pending' },
  { type: 'sick-reports-req', scope: 'open' },
  { type: 'leave-setup-list-req', leaveYear },
  { type: 'leave-payroll-req', leaveYear },
  { type: 'leave-payout-delete', payoutId: 'p' },
  { type: 'leave-type-set', name: 'Mine', deductsFromBalance: false },
  { type: 'leave-type-archive', typeId: 'x' },
  { type: 'leave-carry-policy-set', enabled: false, deficit: false, capMinutes: null, expiryMonths: 1 },
  { type: 'community-schedule-policy-set', horizonDays: 90 },
  { type: 'sick-report', userId, fromDay: '2026-01-05', expectedBackDay: '2026-01-06' },
  { type: 'sick-ack', reportId: 'x' },
  { type: 'sick-step-set', reportId: 'x', week: 1, done: true },
  { type: 'sick-allowance-default-set', leaveYear, minutes: 1 },
  { type: 'sick-retention-set', years: 1 },
  { type: 'working-rules-set', nonce, ...RULES },
  { type: 'working-rules-default-set', nonce, rulesId: null },
  { type: 'working-rules-delete', nonce, rulesId: 'x' },
  { type: 'holiday-template-preview-req', nonce },
  { type: 'holiday-calendar-set', nonce, name: 'Mine', choices: [] },
  { type: 'holiday-day-override', nonce, calendarId, dayKey: DAY.fromDay, action: 'remove' },
  { type: 'holiday-rule-set', nonce, calendarId, name: 'Mine', recurrence: { kind: 'fixed', month: 2, day: 2 } },
  { type: 'holiday-rule-delete', nonce, calendarId, ruleId: 'x' },
  { type: 'holiday-calendar-delete', nonce, calendarId },
  { type: 'work-office-set', nonce, name: 'Mine', zone: null },
  { type: 'work-office-delete', nonce, officeId: 'x' },
  { type: 'work-locations-policy-set', nonce, enabled: false },
  { type: 'work-limit-set', nonce, limit: null },
]

test('a plain member and a stranger are refused all that needs a right, and nothing changes', async () => {
  const s = await companyScene()
  const calendarId = s.service.addHolidayCalendar(s.communityId)
  const frames = [...writesOn(s, s.cy.id).map(([frame]) => frame), ...privileged(s.cy.id, calendarId)]
  const [member, stranger, owner] = [await s.at(s.dee), await s.at(s.eve), await s.at(s.ada)]
  for (const frame of frames) {
    expect(await member.ask(frame), frame.type).toMatchObject([{ error: REFUSALS.noRight, for: frame.type }])
    expect(await stranger.ask(frame), frame.type).toMatchObject([{ error: REFUSALS.outsider }])
  }
  const requestId = s.service.leaveRequests(s.communityId, s.cy.id)[0]?.id ?? ''
  expect(await member.refusal({ type: 'leave-request-cancel', requestId, approved: true })).toBeDefined()
  expect(await owner.take()).toEqual([])
})

test('HR is refused every write on itself and on an equal rank, and nothing changes', async () => {
  const s = await companyScene()
  const every = PERM.MANAGE_LEAVE | PERM.APPROVE_LEAVE | PERM.MANAGE_SCHEDULE | PERM.APPROVE_SCHEDULE
  s.service.createRole(s.communityId, { name: 'Equals', permissions: every, memberIds: [s.cy.id, s.dee.id] })
  const writes = writesOn(s, s.cy.id)
  s.service.sendTimeFrame(s.cy.id, { type: 'sick-report', communityId: s.communityId, fromDay: '2026-01-05' })
  const reportId = s.service.sickReports(s.communityId, s.cy.id)[0]?.id ?? ''
  const [self, equal, owner] = [await s.at(s.cy), await s.at(s.dee), await s.at(s.ada)]
  for (const [frame, error] of writes) {
    expect(await equal.refusal(frame), frame.type).toMatch(error)
    expect(await self.refusal(frame), frame.type).toBeDefined()
  }
  for (const frame of [
    { type: 'sick-report', userId: s.cy.id, fromDay: '2026-01-05' },
    { type: 'sick-recovered', reportId, recoveredDay: '2026-01-06' },
  ] as const)
    expect(await equal.refusal(frame), frame.type).toBe(TIME_REFUSALS.reportSickRank)
  expect(await equal.ask({ type: 'leave-request-list-req', scope: 'pending' })).toMatchObject([{ requests: [] }])
  expect(await owner.take()).toEqual([])
})

test('nobody withdraws or cancels what a colleague has asked for', async () => {
  const { service, communityId, cy, dee, at } = await companyScene()
  const asked: TimeBody[] = [
    { type: 'leave-request-cancel', requestId: service.askLeave(communityId, cy.id, DAY) },
    { type: 'leave-request-cancel', requestId: service.grantLeave(communityId, cy.id, DAY), approved: true },
    { type: 'schedule-request-cancel', requestId: service.askHours(communityId, cy.id, { '2026-01-15': '8-16' }) },
  ]
  const [owner, colleague] = [await at(cy), await at(dee)]
  for (const frame of asked) {
    expect(await colleague.refusal(frame), frame.type).toBe(NO_REQUEST)
    expect(await owner.refusal(frame), frame.type).toBeUndefined()
  }
})

test('the owner of another company reaches nothing of this one by its ids', async () => {
  const { service, communityId, cy, eve, vacationId: typeId } = await companyScene()
  const requestId = service.askLeave(communityId, cy.id, DAY)
  const other = service.createCompany(eve.id, { memberIds: [cy.id] }).communityId
  for (const frame of [
    { type: 'leave-request-decide', requestId, approve: true },
    { type: 'leave-type-archive', typeId },
  ] as const)
    expect(() => service.sendTimeFrame(eve.id, { ...frame, communityId: other })).toThrow('no longer exists')
})

test('an approver of hours is sent no leave, neither in a queue nor in the audit log', async () => {
  const { service, communityId, ben, cy, dee, at } = await companyScene()
  service.createRole(communityId, {
    name: 'Hours',
    permissions: PERM.APPROVE_SCHEDULE | PERM.VIEW_AUDIT_LOG,
    memberIds: [dee.id],
  })
  const [approver, reader] = [await at(ben), await at(dee)]
  const requestId = service.askLeave(communityId, cy.id, DAY)
  await approver.ask({ type: 'leave-request-decide', requestId, approve: false })
  expect(await reader.take()).toEqual([])
  service.askHours(communityId, cy.id, { '2026-01-14': '8-16' })
  reader.send({ type: 'community-audit-req', communityId })
  const frames = await reader.take()
  expect(lastOf(frames, 'schedule-requests')?.requests).toHaveLength(1)
  const actions = lastOf(frames, 'community-audit')?.entries.map(({ action }) => action)
  expect(actions?.filter((action) => /^(leave|sick)\.(?!type)/.test(action))).toEqual([])
  expect(service.auditLog(communityId)[0]?.action).toBe('leave.decide')
})

const RUBBISH = [
  undefined,
  null,
  -1,
  0.5,
  1e308,
  '',
  '__proto__',
  '2026-02-30',
  '2999-12-31',
  [],
  [null],
  [[]],
  [{}],
  { kind: 'x' },
]

test('no rubbish in a field makes a handler fail', async () => {
  const s = await companyScene()
  const { communityId, cy } = s
  const frames: TimeBody[] = [
    ...writesOn(s, cy.id).map(([frame]) => frame),
    ...privileged(cy.id, s.service.addHolidayCalendar(communityId)),
    { type: 'leave-request', typeId: s.vacationId, ...DAY, span: { startMinute: 0, endMinute: 600 } },
    { type: 'team-absences-req', ...DAY },
    { type: 'work-location-set', nonce, ...DAY, part: 'day', location: null },
    { type: 'work-pattern-set', nonce, days: [] },
  ]
  const owner = await s.at(s.ada)
  for (const frame of frames.filter(({ type }) => type !== 'holiday-template-preview-req'))
    for (const name of Object.keys(frame))
      for (const value of RUBBISH) owner.sendRaw({ ...frame, communityId, [name]: value })
  await owner.take()
  expect(s.log.filter((line) => !line.startsWith('ignored'))).toEqual([])
})
