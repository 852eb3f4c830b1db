/*
 * Plays whole conversations between members and the service and checks the frames that come back,
 * along with the stored hours and balances. Each test builds its own company scene, connects the
 * people it needs and sends them through requests in order, so later steps rest on what earlier
 * ones stored. The cases cover contracts over approved leave, flexible and requested days,
 * corrections, rule sets in use, and who gets to see working hours. All dates lie around January
 * 2026, where the 5th is a Monday.
 */
import { expect, test } from 'vitest'
import { PERM } from '../../../shared/permissions.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import { blocks, contract } from '../../../shared/time/test-blocks.ts'
import { companyScene, lastOf } from '../../testing/company-scene.ts'

/**
 * Minutes in an hour, so that 20 * H reads as twenty hours.
 */
const H = 60
/**
 * Keys are days of January and need two digits: '06' gives 2026-01-06, while 6 would give a
 * malformed key.
 */
const days = (hours: Record<string, string>) =>
  Object.entries(hours).map(([day, text]) => ({ dayKey: `2026-01-${day}`, blocks: blocks(text) }))

/**
 * Five days of four hours make the contracted twenty. The id is taken off because the frame that
 * sets a contract doesn't carry one.
 */
const { id: _, ...HALF_TIME } = contract({
  effectiveFrom: '2026-01-10',
  contractedWeeklyMinutes: 20 * H,
  blocks: ['', '9-13', '9-13', '9-13', '9-13', '9-13', ''].map((day) => blocks(day)),
})

test('a contract over approved leave needs a preview that is still true, and then re-prices as shown', async () => {
  const { service, communityId, cy, dee, hana, at, balance, hoursOn } = await companyScene()
  // Dee may change schedules but not leave, which is what leads to the needsLeave answer below.
  service.createRole(communityId, { name: 'Planner', permissions: PERM.MANAGE_SCHEDULE, memberIds: [dee.id] })
  service.grantLeave(communityId, cy.id, { fromDay: '2026-01-12' })
  const [hr, planner] = [await at(hana), await at(dee)]
  const set = { type: 'member-schedule-set', userId: cy.id, ...HALF_TIME } as const
  const ask = {
    type: 'member-schedule-impact-req',
    userId: cy.id,
    nonce: 'n',
    change: { kind: 'set', ...HALF_TIME },
  } as const
  const preview = async (client = hr) => lastOf(await client.ask(ask), 'member-schedule-impact')

  // The planner learns who could apply the change. Saving it is refused with a count of 1, for the
  // single request granted so far.
  expect(await preview(planner)).toMatchObject({ needsLeave: true, applierIds: expect.arrayContaining([hana.id]) })
  expect(await planner.refusal(set)).toBe(TIME_REFUSALS.contractRepriceNeedsLeave(1))
  // Hana may re-price leave, so she gets past that refusal and meets the next one: no fingerprint
  // was sent.
  expect(await hr.refusal(set)).toBe(TIME_REFUSALS.contractImpactUnseen)
  const stale = await preview()
  // A second day of leave after the preview alters what would be re-priced, so the fingerprint
  // taken just before is out of date.
  service.grantLeave(communityId, cy.id, { fromDay: '2026-01-13' })
  expect(await hr.ask({ ...set, impactFingerprint: stale?.fingerprint })).toMatchObject([
    { error: TIME_REFUSALS.contractImpactStale, ref: cy.id },
  ])
  // The refused attempts stored nothing: the 14th still has its full day, and both days of leave
  // still cost 8 hours each.
  expect([balance(cy).remainingMinutes, hoursOn(cy, '2026-01-14')]).toEqual([184 * H, blocks('9-17')])

  const fresh = await preview()
  // Two days drop from 8 to 4 hours, so 8 hours go back to the year and the balance rises from 184
  // to 192.
  expect(fresh?.years).toEqual([{ leaveYear: '2026', deltaMinutes: 8 * H }])
  const answers = await hr.ask({ ...set, impactFingerprint: fresh?.fingerprint })
  const [first, second] = lastOf(answers, 'member-schedules')?.schedules ?? []
  expect([second, lastOf(answers, 'leave-balance')?.remainingMinutes]).toMatchObject([HALF_TIME, 192 * H])

  // This day lies before the half-time contract starts on the 10th. Without the first contract no
  // hours would be left to price it by.
  service.grantLeave(communityId, cy.id, { fromDay: '2026-01-02' })
  expect(await hr.refusal({ type: 'member-schedule-delete', userId: cy.id, scheduleId: first?.id ?? '' })).toBe(
    TIME_REFUSALS.contractUnpricesLeave('2026-01-02'),
  )
})

test('on flexible rules a move within a day applies at once, one across days is asked for, and a new contract resets', async () => {
  const { service, communityId, ben, cy, hana, at, hoursOn } = await companyScene()
  service.addWorkingRules(communityId)
  const [member, approver, hr] = [await at(cy), await at(ben), await at(hana)]
  const direct = (changes: ReturnType<typeof days>) =>
    ({ type: 'schedule-deviation-set', userId: cy.id, changes }) as const
  // 7-15 is as long as 9-17, so the day balances by itself and is stored at once as flexible.
  expect(lastOf(await member.ask(direct(days({ 14: '7-15' }))), 'schedule-deviations')?.deviations).toMatchObject([
    { source: 'flex' },
  ])

  // The 12th loses two hours and the 13th gains them. The sum is right, but hours move between
  // days, so it takes approval.
  const changes = days({ 12: '9-15', 13: '9-19' })
  expect(await member.refusal(direct(changes))).toMatch(/has to be asked for/)
  // The same request is sent twice on purpose, and a single one remains open.
  const asked = await member.ask(
    { type: 'schedule-change-request', changes },
    { type: 'schedule-change-request', changes },
  )
  const requests = lastOf(asked, 'schedule-requests')?.requests ?? []
  expect(requests).toHaveLength(1)
  await approver.ask({ type: 'schedule-change-decide', requestId: requests[0]?.id ?? '', approve: true })
  expect(lastOf(await member.take(), 'schedule-deviations')?.deviations).toMatchObject(changes)

  // No fingerprint is needed, as Cy has no approved leave here that could be re-priced.
  await hr.ask({ type: 'member-schedule-set', userId: cy.id, ...HALF_TIME })
  // The approved 13th keeps its hours. The flexible 14th loses its row and shows the new
  // contract's 9-13.
  expect([hoursOn(cy, '2026-01-13'), hoursOn(cy, '2026-01-14')]).toEqual([blocks('9-19'), blocks('9-13')])
})

test('own changes move hours, within the limits, and never on time off', async () => {
  const { service, communityId, ben, cy, hana, at } = await companyScene()
  service.grantLeave(communityId, cy.id, { fromDay: '2026-01-16', toDay: '2026-01-19' })
  const [member, approver, hr] = [await at(cy), await at(ben), await at(hana)]
  // One row for each rule. The rows with the 16th and 17th don't balance either, which shows that
  // time off is reported first. In the overlap row, 12 to 13 is claimed twice.
  for (const [changes, error] of [
    [days({ 12: '9-15' }), /leaves 2h unplaced/],
    [days({ 12: '9-12', 13: '6-19' }), /more than 12 hours/],
    [days({ 12: '9-15', 16: '9-11' }), /2026-01-16 is time off/],
    [days({ 12: '9-15', 17: '9-11' }), /2026-01-17 falls inside approved leave/],
    [days({ 12: '12-16 9-13' }), /overlap/],
    [[{ dayKey: '2026-06-01', blocks: blocks('8-16') }], /outside the window/],
  ] as const)
    expect(await member.refusal({ type: 'schedule-change-request', changes })).toMatch(error)

  // The request was made while the 12th was still 9-17. Once Hana has changed that day, approving
  // it would overwrite hours the request never took into account, so it is refused.
  const requestId = service.askHours(communityId, cy.id, { '2026-01-12': '9-15', '2026-01-13': '9-19' })
  await hr.ask({ type: 'schedule-deviation-set', userId: cy.id, changes: days({ 12: '9-10' }) })
  expect(await approver.ask({ type: 'schedule-change-decide', requestId, approve: true })).toMatchObject([
    { error: expect.stringContaining('2026-01-12 have changed'), ref: requestId },
  ])
})

test('a past day is logged as a correction, and a day that equals the contract keeps its row', async () => {
  const { cy, hana, at } = await companyScene()
  const [member, hr] = [await at(cy), await at(hana)]
  // The 2nd has passed and gets shorter. The 6th is set to exactly what the contract says, so it
  // tells whether such a row is kept.
  await hr.ask({ type: 'schedule-deviation-set', userId: cy.id, changes: days({ '02': '9-12', '06': '9-17' }) })
  const correction = { dayKey: '2026-01-02', before: blocks('9-17'), after: blocks('9-12'), correctedBy: hana.id }
  // Two rows but one correction: the 6th hasn't passed and its hours didn't change.
  expect(lastOf(await member.take(), 'schedule-deviations')).toMatchObject({
    deviations: [{}, {}],
    corrections: [correction],
  })
  // Cy holds no schedule permission in this test and can still read the corrections of Cy's own
  // days.
  expect(await member.ask({ type: 'schedule-corrections-req', userId: cy.id })).toMatchObject([
    { corrections: [correction] },
  ])
})

test('a rule set that contracts follow cannot be deleted', async () => {
  const { service, communityId, hana, at } = await companyScene()
  const rulesId = service.addWorkingRules(communityId)
  const hr = await at(hana)
  const remove = { type: 'working-rules-delete', rulesId, nonce: 'n' } as const
  // No contract names the set here. They follow it as the default, which is enough to block the
  // deletion.
  expect(await hr.ask(remove)).toMatchObject([{ error: expect.stringContaining('still follow'), ref: 'n' }])
  // Clearing the default releases the contracts, so the same deletion goes through right after it.
  // The last answer carries its nonce.
  const answers = await hr.ask({ type: 'working-rules-default-set', rulesId: null, nonce: 'm' }, remove)
  expect(answers.at(-1)).toMatchObject({ sets: [], appliedNonce: 'n' })
})

test('the roster and the profile tell colleagues alone when someone works; a loop of managers is refused', async () => {
  const { service, communityId, cy, dee, eve, at } = await companyScene()
  const colleague = await at(dee)
  colleague.send({ type: 'profile-request', userId: cy.id, communityId })
  const hours = lastOf(await colleague.take(), 'profile-data')?.profile.workingHours
  // Working until 16:00 UTC fits a day that ends at 17:00 in a zone one hour ahead, and the first
  // transition is the end of that day.
  expect([hours?.working, hours?.transitions?.[0]]).toEqual([
    true,
    { at: Date.parse('2026-01-05T16:00Z'), working: false },
  ])
  // The roster has to give the same hours as the profile, so colleagues don't read two different
  // answers.
  expect(service.roster(communityId)[1]?.workingHours).toEqual(hours)
  service.makeFriends(eve.id, cy.id)
  const friend = await at(eve)
  friend.send({ type: 'profile-request', userId: cy.id, communityId })
  const seen = lastOf(await friend.take(), 'profile-data')?.profile
  // A friend gets the profile with its name, but the working hours are left out altogether.
  expect([seen?.displayName, seen?.workingHours]).toEqual(['Cy', undefined])
  service.setPosition(communityId, cy.id, { managerId: dee.id })
  // Cy already reports to Dee, so putting Dee under Cy would close the loop.
  expect(() => service.setPosition(communityId, dee.id, { managerId: cy.id })).toThrow('managerLoop')
})
