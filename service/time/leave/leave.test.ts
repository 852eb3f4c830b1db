/*
 * Plays leave through a small company, from request and decision to balance, expiry, payout and
 * payroll. Each test builds its own scene, sets up state through service calls or frames, and
 * compares the frames that connected people receive with the stored result. Where a test turns on
 * dates, goTo moves the clock. Amounts are minutes, written as hours times H. Unless a test sets
 * something else, the member has 200 hours for the year and works eight hours on weekdays, which
 * is what the expected figures build on.
 */
import { expect, test } from 'vitest'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import { blocks } from '../../../shared/time/test-blocks.ts'
import { AMSTERDAM, companyScene, lastOf } from '../../testing/company-scene.ts'

const H = 60
/**
 * Without a second argument the leave lasts a single day.
 */
const on = (fromDay: string, toDay = fromDay) => ({ fromDay, toDay })

test('leave across a holiday reaches the inbox, and its approval moves balance, days and absences', async () => {
  const { service, communityId, vacationId: typeId, ada, ben, cy, dee, hana, at } = await companyScene()
  service.addHolidayCalendar(communityId, { days: { '2026-01-14': 'Founding day' } })
  const [member, approver, colleague] = [await at(cy), await at(ben), await at(dee)]
  // Empties both queues, because the lists compared below must match in length and should hold
  // only what the request and its approval send.
  await Promise.all([approver.take(), colleague.take()])
  const asked = await member.ask({ type: 'leave-request', typeId, ...on('2026-01-12', '2026-01-16'), note: 'Skiing' })
  const [request] = lastOf(asked, 'leave-requests')?.requests ?? []
  // Monday to Friday would cost 40 hours, and the holiday on Wednesday takes off 8.
  expect(request).toMatchObject({ minutes: 32 * H, state: 'pending', deciderIds: [ada.id, ben.id, hana.id] })
  // The approver sees the balance as it would be after approval, 200 - 32 = 168 hours, while the
  // request is still pending.
  expect(await approver.take()).toMatchObject([
    { scope: 'pending', requests: [{ balanceAfter: [{ leaveYear: '2026', remainingMinutes: 168 * H }] }] },
    { type: 'time-notice', kind: 'request' },
  ])

  const decided = await approver.ask({ type: 'leave-request-decide', requestId: request?.id ?? '', approve: true })
  expect(lastOf(decided, 'leave-requests')?.requests).toEqual([])
  const told = await member.take()
  expect(lastOf(told, 'leave-balance')).toMatchObject({ usedMinutes: 32 * H, remainingMinutes: 168 * H })
  // Cutting off the first eight characters leaves the day of the month. The 14th is absent because
  // the holiday was free already.
  expect(lastOf(told, 'schedule-deviations')?.deviations.map(({ dayKey }) => dayKey.slice(8))).toEqual([
    '12',
    '13',
    '15',
    '16',
  ])
  // The notice must come last, after the frames that carry the new balance and days.
  expect(told.at(-1)).toMatchObject({ kind: 'decided', outcome: 'approved', byUserId: ben.id })
  const seen = await colleague.take()
  expect(seen).toMatchObject([
    { type: 'team-absence-update', spans: [on('2026-01-12', '2026-01-16')] },
    { type: 'community-member-delta', added: [{ absentUntil: { lastDay: '2026-01-16' } }] },
  ])
  // A colleague may learn that someone is absent and until when, but neither the note nor the type
  // of leave.
  expect(JSON.stringify(seen)).not.toMatch(new RegExp(`Skiing|${typeId}`))
})

test('a request sent twice under one nonce is stored once, and both are answered', async () => {
  const { vacationId: typeId, cy, at } = await companyScene()
  const frame = { type: 'leave-request', typeId, ...on('2026-01-12'), nonce: 'n' } as const
  await (await at(cy)).ask(frame)
  // The second connection gets one frame with one request. Array lengths count in this comparison,
  // so a stored duplicate would fail it.
  expect(await (await at(cy)).ask(frame)).toMatchObject([{ requests: [{ state: 'pending' }] }])
})

test('a request is checked when it is asked and again when it is approved', async () => {
  const { service, communityId, vacationId: typeId, ben, cy, at } = await companyScene()
  const [member, approver] = [await at(cy), await at(ben)]
  // Two pending requests for the same day can exist side by side, and the clash only shows once
  // one of them is approved.
  const [first, second] = [1, 2].map(() => service.askLeave(communityId, cy.id, on('2026-01-12')))
  await approver.ask({ type: 'leave-request-decide', requestId: first ?? '', approve: true })
  expect(await approver.refusal({ type: 'leave-request-decide', requestId: second ?? '', approve: true })).toBe(
    'They already have approved leave on 2026-01-12.',
  )
  // The frame does not say that approved leave is meant, so a member who still sees the request as
  // pending cannot cancel approved leave by accident. The cancellation test below sends approved:
  // true.
  expect(await member.refusal({ type: 'leave-request-cancel', requestId: first ?? '' })).toMatch(
    /already been approved/,
  )
  // Covers a day before the window, the first day after it, a date that does not exist, and a
  // weekend without working hours. The first two are weekdays, so it is the window that refuses
  // them.
  for (const [days, error] of [
    [on('2025-11-28'), 'Leave cannot be requested further back than 2025-12-01.'],
    [on('2026-04-06'), 'Leave cannot be requested beyond 2026-04-05.'],
    [on('2026-02-30'), TIME_REFUSALS.leaveSpan],
    [on('2026-01-10', '2026-01-11'), TIME_REFUSALS.nothingToTake],
  ] as const)
    expect(await member.ask({ type: 'leave-request', typeId, ...days })).toEqual([
      { type: 'community-error', error, for: 'leave-request' },
    ])
  // The second request is still pending after its refused approval, so these four bring the count
  // to five and the next one is refused. The refused frames above stored nothing.
  for (const _ of [2, 3, 4, 5]) service.askLeave(communityId, cy.id, on('2026-01-13'))
  expect(await member.refusal({ type: 'leave-request', typeId, ...on('2026-01-14') })).toBe(
    TIME_REFUSALS.maxPendingLeave,
  )
})

test('leave over a sick day costs the same in the request, for its approver, and once it is charged', async () => {
  const { vacationId: typeId, ben, cy, at, balance } = await companyScene()
  const [member, approver] = [await at(cy), await at(ben)]
  // The sick day takes 8 hours off a week of 40, so the request, the approver's preview and the
  // final charge must all say 32.
  await member.ask({ type: 'sick-report', fromDay: '2026-01-05' })
  // Clears what the sick report sent, so the next take shows the leave request.
  await approver.take()
  const asked = await member.ask({ type: 'leave-request', typeId, ...on('2026-01-05', '2026-01-09') })
  const [request] = lastOf(asked, 'leave-requests')?.requests ?? []
  expect(request?.minutes).toBe(32 * H)
  expect(lastOf(await approver.take(), 'leave-requests')?.requests).toMatchObject([
    { minutes: 32 * H, balanceAfter: [{ remainingMinutes: 168 * H }] },
  ])
  await approver.ask({ type: 'leave-request-decide', requestId: request?.id ?? '', approve: true })
  expect(balance(cy)).toMatchObject({ usedMinutes: 32 * H, remainingMinutes: 168 * H })
})

test('cancelled leave gives back the balance and the day as it was planned, and its approver is told', async () => {
  const { service, communityId, vacationId: typeId, ben, cy, hana, at, balance, hoursOn } = await companyScene()
  const [member, approver, hr] = [await at(cy), await at(ben), await at(hana)]
  // A shorter day is planned first, so that undoing the leave has something other than the
  // contract hours to restore.
  await hr.ask({
    type: 'schedule-deviation-set',
    userId: cy.id,
    changes: [{ dayKey: '2026-01-12', blocks: blocks('8-12') }],
  })
  const requestId = service.grantLeave(communityId, cy.id, on('2026-01-12'), ben.id)
  // The type stops deducting after the leave was granted. The 4 hours stay charged, because an
  // entry keeps the flag it was granted with.
  await hr.ask({ type: 'leave-type-set', typeId, name: 'Vacation', deductsFromBalance: false })
  expect([balance(cy).usedMinutes, hoursOn(cy, '2026-01-12')]).toEqual([4 * H, []])

  const answers = await member.ask({ type: 'leave-request-cancel', requestId, approved: true })
  // The cancelled request still says that it deducted, although its type no longer does.
  expect(lastOf(answers, 'leave-requests')?.requests).toMatchObject([
    { state: 'cancelled', cancelledBy: cy.id, deducts: true },
  ])
  // The planned 8 to 12 comes back as a direct deviation, not the full day of the contract.
  expect(lastOf(answers, 'schedule-deviations')?.deviations).toMatchObject([
    { blocks: blocks('8-12'), source: 'direct' },
  ])
  expect(lastOf(answers, 'leave-balance')?.usedMinutes).toBe(0)
  expect(lastOf(await approver.take(), 'time-notice')).toMatchObject({ kind: 'cancelled', item: { id: requestId } })

  // Leave that has begun is out of the member's hands even with approved: true, but HR can still
  // reverse it.
  const started = service.grantLeave(communityId, cy.id, on('2026-01-05', '2026-01-06'))
  expect(await member.refusal({ type: 'leave-request-cancel', requestId: started, approved: true })).toBe(
    TIME_REFUSALS.cancelLeaveStarted,
  )
  await hr.ask({ type: 'leave-request-reverse', requestId: started })
  expect(service.leaveRequests(communityId, cy.id)[0]).toMatchObject({ state: 'reversed', decidedBy: hana.id })
})

test('part of a day costs its working minutes, and leaves the rest of the day to be asked for', async () => {
  const { service, communityId, vacationId: typeId, ada, at, balance, hoursOn } = await companyScene()
  // The gap from 12:30 to 13:00 is what makes the cost differ from the length of the span.
  service.setContract(communityId, ada.id, { ...AMSTERDAM, hours: '9-12.5 13-17' })
  const owner = await at(ada)
  const part = (from: number, to: number) =>
    ({
      type: 'leave-request',
      typeId,
      ...on('2026-01-12'),
      span: { startMinute: from * H, endMinute: to * H },
    }) as const
  await owner.ask(part(12, 14))
  // From 12 to 14 there are 30 working minutes before the break and 60 after it, so 90 are
  // charged, not 120.
  expect([balance(ada).usedMinutes, hoursOn(ada, '2026-01-12')]).toEqual([90, blocks('9-12 14-17')])
  // Clashes over the hour from 13 to 14, which the first request already took.
  expect(await owner.refusal(part(13, 15))).toBe(TIME_REFUSALS.leaveOverlapHours('2026-01-12'))
  // Starts exactly where the first part ended, which is no overlap. Its 180 minutes bring the
  // total to 270.
  await owner.ask(part(14, 17))
  expect([balance(ada).usedMinutes, hoursOn(ada, '2026-01-12')]).toEqual([270, blocks('9-12')])
})

test('a free day in two requests costs its hours once when it becomes a working day', async () => {
  const { service, communityId, cy, balance } = await companyScene()
  const saturday = on('2026-01-10')
  // The two requests overlap on purpose: 4 hours in the afternoon and the whole Saturday. Counted
  // separately they would cost 12 hours once the new contract makes it a working day, but the day
  // has only 8.
  service.grantLeave(communityId, cy.id, { ...saturday, span: { startMinute: 13 * H, endMinute: 17 * H } })
  service.grantLeave(communityId, cy.id, saturday)
  service.setContract(communityId, cy.id, { ...AMSTERDAM, blocks: Array.from({ length: 7 }, () => blocks('9-17')) })
  expect(balance(cy).usedMinutes).toBe(8 * H)
})

test('leave over New Year charges both years, and December leave that is asked for in January moves what carried', async () => {
  const { service, communityId, vacationId: typeId, ada, at, balance } = await companyScene()
  service.setEntitlement(communityId, ada.id, 40 * H, { leaveYear: '2025' })
  // The 40 hours left from 2025 are carried on top of this year's 200.
  expect(balance(ada).remainingMinutes).toBe(240 * H)
  // Two of the days fall in 2025 and one in 2026. The first year pays 16 hours and so carries 24
  // instead of 40. New Year's Day takes 8 of those, which leaves 16 + 200 = 216.
  await (await at(ada)).ask({ type: 'leave-request', typeId, ...on('2025-12-30', '2026-01-01') })
  expect(balance(ada, '2025')).toMatchObject({ usedMinutes: 16 * H, remainingMinutes: 24 * H })
  expect(balance(ada)).toMatchObject({
    usedMinutes: 8 * H,
    remainingMinutes: 216 * H,
    pots: { carried: { inMinutes: 24 * H, takenMinutes: 8 * H }, year: { remainingMinutes: 200 * H } },
  })
  // With 16 hours granted and 16 used, 2025 has nothing to hand on, and the carried pot is null
  // rather than a pot of zero.
  service.setEntitlement(communityId, ada.id, 16 * H, { leaveYear: '2025' })
  expect(balance(ada).pots?.carried).toBeNull()
})

test('carried hours are warned of once, and lapse at midnight in the zone of the contract', async () => {
  const { service, communityId, cy, at, goTo, balance } = await companyScene()
  service.setContract(communityId, cy.id, { zone: 'Pacific/Auckland' })
  service.setEntitlement(communityId, cy.id, 24 * H, { leaveYear: '2025' })
  service.seedCarryPolicy(communityId, { expiryMonths: 2 })
  // One leave day falls before the expiry on 1 March and one after it. Only the first can use
  // carried hours, so the warning speaks of 24 - 8 = 16.
  service.grantLeave(communityId, cy.id, on('2026-02-27'))
  service.grantLeave(communityId, cy.id, on('2026-03-02'))
  const member = await at(cy)
  goTo('2026-02-10T00:00Z')
  expect(lastOf(await member.take(), 'time-notice')).toMatchObject({
    kind: 'expiry',
    minutes: 16 * H,
    item: { fromDay: '2026-03-01' },
  })
  // One minute before midnight in Auckland, which is 13 hours ahead of UTC in February. Nothing
  // has lapsed and no second warning came: 224 - 16 = 208.
  goTo('2026-02-28T10:59Z')
  expect([balance(cy).remainingMinutes, await member.takeOnly('time-notice')]).toEqual([208 * H, []])
  // It is now 1 March there, though still 28 February in UTC. The 16 unused hours lapse and 192
  // remain.
  goTo('2026-02-28T11:00Z')
  expect(lastOf(await member.take(), 'leave-balance')).toMatchObject({
    remainingMinutes: 192 * H,
    pots: { carried: { remainingMinutes: 0, expiredMinutes: 16 * H, expiresOn: '2026-03-01' } },
  })
})

test('carried hours pay for earlier leave that was asked for in time, however late it is approved', async () => {
  const { service, communityId, ben, cy, at, goTo, balance } = await companyScene()
  service.setEntitlement(communityId, cy.id, 24 * H, { leaveYear: '2025' })
  service.seedCarryPolicy(communityId, { expiryMonths: 2 })
  // Asked before the carried hours expire on 1 March, while the other request is made after that
  // date for a day before it.
  const inTime = service.askLeave(communityId, cy.id, on('2026-02-26'))
  goTo('2026-03-02T10:00Z')
  const late = service.askLeave(communityId, cy.id, on('2026-02-27'))
  const approver = await at(ben)
  // The late request is approved first, so the order of approval cannot explain the result. Only
  // the one asked in time draws on the carried hours; the other costs the year 8 of its 200.
  for (const requestId of [late, inTime]) await approver.ask({ type: 'leave-request-decide', requestId, approve: true })
  expect(balance(cy)).toMatchObject({
    remainingMinutes: 192 * H,
    pots: { carried: { takenMinutes: 8 * H, expiredMinutes: 16 * H } },
  })
})

test('hours that come back after the carried hours which paid for them have expired can be used', async () => {
  const { service, communityId, cy, hana, at, goTo, balance } = await companyScene()
  service.setEntitlement(communityId, cy.id, 80 * H, { leaveYear: '2025' })
  service.seedCarryPolicy(communityId, { expiryMonths: 6 })
  // Ten working days, so 80 hours, which is all that was carried. The leave starts before the
  // expiry on 1 July and is paid wholly from the carried hours, which is why 200 remain.
  const requestId = service.grantLeave(communityId, cy.id, on('2026-06-25', '2026-07-08'))
  const [member, hr] = [await at(cy), await at(hana)]
  goTo('2026-07-02T09:00Z')
  expect(balance(cy).remainingMinutes).toBe(200 * H)
  await member.ask({ type: 'sick-report', fromDay: '2026-07-02' })
  goTo('2026-07-08T09:00Z')
  // Sickness from 2 to 8 July gives back five working days. Their 40 hours go to the year pot, as
  // the carried pot has expired and they would be lost there.
  expect(balance(cy)).toMatchObject({
    remainingMinutes: 240 * H,
    pots: { year: { remainingMinutes: 240 * H }, carried: { takenMinutes: 40 * H, expiredMinutes: 0 } },
  })
  const reportId = service.sickReports(communityId, cy.id)[0]?.id ?? ''
  // Recovery on the first sick day undoes the whole report, so the 40 hours are charged again.
  await member.ask({ type: 'sick-recovered', reportId, recoveredDay: '2026-07-02' })
  expect(balance(cy).remainingMinutes).toBe(200 * H)
  // Reversing everything returns all 80 hours, which lifts the balance above the year's own 200.
  await hr.ask({ type: 'leave-request-reverse', requestId })
  expect(balance(cy).remainingMinutes).toBe(280 * H)
})

test('leave of last year that is undone after its hours would have expired can be used this year', async () => {
  const { service, communityId, cy, hana, at, goTo, balance } = await companyScene()
  service.seedCarryPolicy(communityId, { expiryMonths: 3 })
  service.setEntitlement(communityId, cy.id, 100 * H, { leaveYear: '2027' })
  // Five days in 2026 cost 40 hours, so 160 are carried into 2027 and expire on 1 April.
  const requestId = service.grantLeave(communityId, cy.id, on('2026-06-01', '2026-06-05'))
  goTo('2027-05-03T09:00Z')
  expect(balance(cy).remainingMinutes).toBe(100 * H)
  await (await at(hana)).ask({ type: 'leave-request-reverse', requestId })
  // The carried figure is recomputed as 200, but only the 160 that could have been used in time
  // count as expired. The 40 that came back late join the 100 of 2027.
  expect(balance(cy)).toMatchObject({
    remainingMinutes: 140 * H,
    pots: { year: { remainingMinutes: 140 * H }, carried: { inMinutes: 200 * H, expiredMinutes: 160 * H } },
  })
})

test('the approver sees that leave overdraws the balance, without the hours that expire before it begins', async () => {
  const { service, communityId, ben, cy, at } = await companyScene()
  service.setEntitlement(communityId, cy.id, 16 * H, { leaveYear: '2025' })
  service.setEntitlement(communityId, cy.id, 8 * H)
  service.seedCarryPolicy(communityId, { expiryMonths: 2 })
  // The leave begins a day after the 16 carried hours expire, so its 16 hours meet only the 8 of
  // this year. Counting the carried hours would show 8 left instead of 8 short.
  service.askLeave(communityId, cy.id, on('2026-03-02', '2026-03-03'))
  const queue = await (await at(ben)).ask({ type: 'leave-request-list-req', scope: 'pending' })
  expect(lastOf(queue, 'leave-requests')?.requests[0]?.balanceAfter).toEqual([
    { leaveYear: '2026', remainingMinutes: -8 * H },
  ])
})

test('a policy applies from the next year end; only a longer term applies at once, to what is left', async () => {
  const { service, communityId, ada, cy, at, goTo, balance } = await companyScene()
  service.setEntitlement(communityId, cy.id, 24 * H, { leaveYear: '2025' })
  service.seedCarryPolicy(communityId, { expiryMonths: 3, extraExpiryMonths: 60 })
  const owner = await at(ada)
  const policy = { type: 'leave-carry-policy-set', enabled: true, deficit: true, capMinutes: 10 * H } as const
  // A shorter term leaves the running expiry date alone, and the new cap does not touch hours that
  // were already carried.
  await owner.ask({ ...policy, expiryMonths: 1 })
  expect(balance(cy).pots?.carried).toMatchObject({ remainingMinutes: 24 * H, expiresOn: '2026-04-01' })
  const answers = await owner.ask({ ...policy, expiryMonths: 6 })
  // The frame does not mention extraExpiryMonths, so the stored 60 must survive the change.
  expect(lastOf(answers, 'community-upsert')?.community.leaveCarry).toMatchObject({
    expiryMonths: 6,
    extraExpiryMonths: 60,
  })
  expect(balance(cy).pots?.carried?.expiresOn).toBe('2026-07-01')
  goTo('2026-07-01T09:00Z')
  // The term is lengthened again on the day the hours expire, which is too late to bring them
  // back.
  await owner.ask({ ...policy, expiryMonths: 12 })
  expect(balance(cy).pots?.carried).toMatchObject({ remainingMinutes: 0, expiredMinutes: 24 * H })
  goTo('2027-01-01T12:00Z')
  // At the next year end the whole policy counts: of 200 hours the cap keeps 10, and twelve months
  // run to 1 January 2028.
  expect(balance(cy).pots?.carried).toMatchObject({
    inMinutes: 200 * H,
    cappedMinutes: 190 * H,
    expiresOn: '2028-01-01',
  })
})

test('a payout is recorded once, at most what is left, and payroll adds up and is logged', async () => {
  const { service, communityId, vacationId: typeId, cy, hana, at } = await companyScene()
  service.setEntitlement(communityId, cy.id, 24 * H, { leaveYear: '2025' })
  // Charged to the year pot on purpose, so that all 24 carried hours are still there to pay out.
  service.grantLeave(communityId, cy.id, { ...on('2026-01-12'), pot: 'year' })
  const hr = await at(hana)
  const payout = { type: 'leave-payout-add', userId: cy.id, leaveYear: '2026', minutes: 20 * H, payoutId: 'p' } as const
  await hr.ask(payout)
  // The same payout id again is answered with the single payout that is stored.
  expect(await hr.ask(payout)).toMatchObject([{ payouts: [{ id: 'p' }] }])
  // A new id is a new payout, and only 24 - 20 = 4 hours are left for it.
  expect(await hr.ask({ ...payout, payoutId: 'q' })).toMatchObject([
    { error: 'Only 4h of carried hours is left.', ref: cy.id },
  ])
  const payroll = lastOf(await hr.ask({ type: 'leave-payroll-req', leaveYear: '2026' }), 'leave-payroll')
  // 24 carried plus 200, less 8 taken and 20 paid out, leaves 196.
  expect(payroll?.rows.find(({ userId }) => userId === cy.id)).toMatchObject({
    carriedInMinutes: 24 * H,
    byType: [{ typeId, minutes: 8 * H }],
    paidOutMinutes: 20 * H,
    remainingMinutes: 196 * H,
  })
  // The newest entry comes first, so the export stands before the payout.
  expect(service.auditLog(communityId).slice(0, 2)).toMatchObject([
    { action: 'leave.export', actorId: hana.id, detail: '2026 · 5 members' },
    { action: 'leave.payout', targetId: cy.id, detail: '2026 · recorded 20h' },
  ])
  const removed = await hr.ask({ type: 'leave-payout-delete', payoutId: 'p' })
  // Removing the payout gives its 20 hours back to the balance.
  expect(lastOf(removed, 'leave-balance')).toMatchObject({ payouts: [], remainingMinutes: 216 * H })
})

test('payroll keeps what was charged apart from what was free, when a type was switched in between', async () => {
  const { service, communityId, unpaidId: typeId, cy, hana, at } = await companyScene()
  const hr = await at(hana)
  // Granted while the type is still free, so these 16 hours stay uncharged after the switch below.
  service.grantLeave(communityId, cy.id, { ...on('2026-01-12', '2026-01-13'), typeId })
  await hr.ask({ type: 'leave-type-set', typeId, name: 'Care leave', deductsFromBalance: true })
  expect(service.auditLog(communityId)[0]?.detail).toBe('Care leave · renamed from Unpaid leave · now deducts')
  service.grantLeave(communityId, cy.id, { ...on('2026-01-19'), typeId })
  const payroll = lastOf(await hr.ask({ type: 'leave-payroll-req', leaveYear: '2026' }), 'leave-payroll')
  const { byType = [] } = payroll?.rows.find(({ userId }) => userId === cy.id) ?? {}
  // Payroll gives a type's two columns different ids, so the flag has to be looked up in the list
  // of types sent along.
  const charged = byType.map(({ typeId: id, minutes }) => [
    payroll?.types.find((type) => type.id === id)?.deductsFromBalance,
    minutes,
  ])
  expect(charged).toEqual([
    [true, 8 * H],
    [false, 16 * H],
  ])
})

test('those above an absent approver are told so, and a request that has waited 14 days nudges once', async () => {
  const { service, communityId, ben, cy, hana, at, goTo, device } = await companyScene()
  // The approver is on leave when the request comes in, which is what marks them as away on it and
  // escalates it to HR.
  service.grantLeave(communityId, ben.id, on('2026-01-05'))
  const [hr, oldClient] = [await at(hana), await device(hana)]
  service.askLeave(communityId, cy.id, on('2026-02-02'))
  expect(service.leaveRequests(communityId, cy.id)[0]?.awayDeciderIds).toEqual([ben.id])
  // Steps day by day across the 14-day mark, so a nudge that repeated on the following day would
  // show up.
  for (const day of ['18', '19', '20']) goTo(`2026-01-${day}T10:00Z`)
  expect(await hr.takeOnly('time-notice')).toMatchObject([{ kind: 'escalated' }, { kind: 'nudge', ageDays: 14 }])
  // The same person's older client must not be sent notices at all.
  expect(await oldClient.takeOnly('time-notice')).toEqual([])
})

test('the writer gets the balance also for an entitlement that is stored already, and for a far year’s last figure', async () => {
  const { cy, hana, at } = await companyScene()
  const hr = await at(hana)
  const entitlement = { type: 'leave-entitlement-set', userId: cy.id, leaveYear: '2026', minutes: H } as const
  await hr.ask(entitlement)
  // The second, identical frame changes nothing, yet the writer still gets a balance.
  expect(await hr.ask(entitlement)).toMatchObject([{ type: 'leave-balance', entitlementMinutes: H }])

  const allowance = { type: 'sick-allowance-set', userId: cy.id, leaveYear: '2030' } as const
  await hr.ask({ ...allowance, minutes: H })
  // Null removes the only figure stored for 2030. The writer must still get that year's balance,
  // now with the default allowance.
  expect(await hr.ask({ ...allowance, minutes: null })).toMatchObject([
    { leaveYear: '2030', sick: { allowanceFrom: 'default' } },
  ])
})
