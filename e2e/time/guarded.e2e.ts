// What a member's time keeps from colleagues, and whose day it goes by.
import { test } from 'vitest'
import { REFUSALS } from '../../service/communities/refusals.ts'
import { PERM } from '../../shared/permissions.ts'
import { TIME_REFUSALS } from '../../shared/time/refusals.ts'
import {
  askSheet,
  button,
  companyDay,
  companyInMarch,
  connectAs,
  expect,
  fillLeave,
  leaveChip,
  liveInMarch,
  openCalendar,
  sharedService,
  timeCard,
} from '../support/index.ts'

test('sickness during leave gives the day back, the approver sees it, and no frame tells a colleague', async () => {
  const { service, communityId, mia, abe, calendarOf } = await companyInMarch()
  const dee = service.createAccount('Dee')
  service.addMember(communityId, dee.id)
  const days = { fromDay: companyDay(0), toDay: companyDay(1) }
  service.grantLeave(communityId, mia.id, days, abe.id)
  const colleague = await connectAs(service, dee, { timeNotices: true, sickReportNotices: true, sickSteps: true })
  const [member, approver] = [await calendarOf(mia), await calendarOf(abe)]
  await expect(leaveChip(member)).toHaveText('≈ 23 days left')

  await leaveChip(member).click()
  await button(member, 'Report sick').click()
  await member.getByLabel('Expect to be back').fill(companyDay(4))
  await button(member, 'Report sick').click()
  await expect(timeCard(member, 'Sick')).toContainText('You’re off sick since')
  await expect(leaveChip(member)).toHaveText('≈ 24 days left')

  await button(approver, /^Waiting for you/).click()
  await expect(approver.getByRole('region', { name: 'Off sick' })).toContainText('Mia')
  await button(approver, /^Got it/).click()
  await expect(button(approver, /^Got it/)).toHaveCount(0)

  colleague.send({ type: 'community-roster-req', communityId })
  colleague.send({ type: 'team-absences-req', communityId, ...days })
  const frames = await colleague.take()
  expect(frames).toContainEqual(expect.objectContaining({ type: 'team-absence-update', userId: mia.id }))
  expect(JSON.stringify(frames)).not.toMatch(/sick/i)
})

test('a write on an equal rank or on oneself is refused in the agreed words, and changes nothing', async () => {
  const { service, communityId, mia, abe, calendarOf } = await companyInMarch()
  const requestId = service.askLeave(communityId, mia.id, { fromDay: companyDay(2) })
  const [member, approver] = [await calendarOf(mia), await calendarOf(abe)]
  await button(approver, 'Waiting for you, 1').click()
  await approver.getByRole('region', { name: 'To decide' }).getByRole('button').click()

  // Mia becomes Abe's equal while his approval is on its way.
  const deliver = service.faults.hold({ toward: 'service', type: 'leave-request-decide' })
  await button(approver, 'Approve').click()
  const permissions = PERM.APPROVE_LEAVE | PERM.MANAGE_LEAVE
  service.createRole(communityId, { name: 'Leads', permissions, memberIds: [mia.id, abe.id] })
  deliver()
  await expect(approver.getByText(TIME_REFUSALS.decideLeaveRank).first()).toBeVisible()

  const leaveYear = companyDay(0).slice(0, 4)
  for (const [sender, errors] of [
    [abe, [TIME_REFUSALS.decideLeaveRank, TIME_REFUSALS.setLeaveRank]],
    [mia, [REFUSALS.noRight, REFUSALS.noRight]],
  ] as const) {
    const raw = await connectAs(service, sender)
    raw.send({ type: 'leave-request-decide', communityId, requestId, approve: true })
    raw.send({ type: 'leave-entitlement-set', communityId, userId: mia.id, leaveYear, minutes: 60_000 })
    expect(await raw.takeOnly('community-error')).toMatchObject(errors.map((error) => ({ error })))
  }

  expect(service.leaveBalance(communityId, mia.id)).toMatchObject({ entitlementMinutes: 12_000, usedMinutes: 0 })
  await expect(leaveChip(member)).toContainText('≈ 25 days left')
  await leaveChip(member).click()
  await expect(timeCard(member, 'Leave')).toContainText('8h waiting for a decision')
})

test('with a contract in Auckland and a device in Amsterdam, today and the window follow the contract', async () => {
  const service = await sharedService()
  // Monday afternoon in Amsterdam is early on Tuesday in Auckland.
  const { startInZone } = liveInMarch(service, `${companyDay(0)}T15:00Z`)
  const [owner, mia] = [service.createAccount('Olga'), service.createAccount('Mia')]
  const seed = { name: 'Yard', memberIds: [mia.id], contract: { zone: 'Pacific/Auckland' } }
  const { communityId } = service.createCompany(owner.id, seed)
  const page = await startInZone(mia, 'Europe/Amsterdam')
  await openCalendar(page, 'Yard')
  await leaveChip(page).click()

  await fillLeave(page, 92)
  await expect(button(page, 'Send request')).toBeDisabled()
  await askSheet(page).getByLabel('First day').fill(companyDay(91))
  await askSheet(page).getByLabel('Last day').fill(companyDay(91))
  await expect(askSheet(page)).toContainText('This uses 8h')
  await button(page, 'Send request').click()
  await expect(askSheet(page)).toBeHidden()
  expect(service.leaveRequests(communityId, mia.id)).toMatchObject([{ fromDay: companyDay(91) }])

  await button(page, 'Report sick').click()
  await expect(page.getByLabel('First sick day')).toHaveValue(companyDay(1))
})
