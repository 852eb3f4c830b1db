import type { Page } from 'playwright'
import { test } from 'vitest'
import { blocks } from '../../shared/time/test-blocks.ts'
import {
  askSheet,
  button,
  companyDay,
  companyDayLabel,
  companyInMarch,
  connectAs,
  endDayAt,
  expect,
  fillLeave,
  leaveChip,
  reconnectingBanner,
  timeCard,
} from '../support/index.ts'

async function openFirstAsk(page: Page) {
  await button(page, 'Waiting for you, 1').click()
  await page.getByRole('region', { name: 'To decide' }).getByRole('button').click()
}

async function openSwap(page: Page) {
  await leaveChip(page).click()
  await button(page, 'Ask for time off').click()
  await button(page, 'Swap hours').click()
}

test('leave across a holiday reaches the approver live, and its approval moves the balance and both calendars', async () => {
  const { service, communityId, mia, abe, calendarOf } = await companyInMarch()
  service.addHolidayCalendar(communityId, { days: { [companyDay(3)]: 'Founders’ Day' } })
  const [member, approver] = [await calendarOf(mia), await calendarOf(abe)]
  await expect(leaveChip(member)).toHaveText('≈ 25 days left')

  await leaveChip(member).click()
  await fillLeave(member, 2, 4)
  await expect(askSheet(member).getByRole('list', { name: 'What each day costs' })).toContainText('Founders’ Day')
  await expect(askSheet(member)).toContainText(/This uses 16h.*184h left/)
  await button(member, 'Send request').click()
  await expect(askSheet(member)).toBeHidden()
  await expect(timeCard(member, 'Leave')).toContainText('16h waiting for a decision')

  await openFirstAsk(approver)
  await button(approver, 'Approve').click()
  await expect(leaveChip(member)).toHaveText('≈ 23 days left')
  await expect(timeCard(member, 'My requests')).toContainText(/Approved by Abe.*16h taken from your balance/)
  await expect(button(member, /Vacation/).first()).toBeVisible()
  await expect(button(approver, /Mia.*(away|out)/).first()).toBeVisible()
})

test('a request that is sent twice over a dropped link is stored once', async () => {
  const { service, communityId, mia, calendarOf } = await companyInMarch()
  const page = await calendarOf(mia)
  await leaveChip(page).click()
  await fillLeave(page, 2)
  await expect(askSheet(page)).toContainText('This uses 8h')

  const answer = service.faults.lose({ who: mia.id, type: 'leave-requests' })
  await button(page, 'Send request').click()
  await expect(askSheet(page).getByText(/^No answer from the server yet/)).toBeVisible({ timeout: 30_000 })
  const reconnect = service.faults.keepOffline(mia.id)
  await reconnectingBanner(page).waitFor()
  await button(page, 'Send request').click()
  answer()
  reconnect()

  await expect(askSheet(page)).toBeHidden({ timeout: 30_000 })
  await expect.poll(() => service.faults.received({ type: 'leave-request' })).toHaveLength(2)
  expect(service.leaveRequests(communityId, mia.id)).toHaveLength(1)
})

test('hours that were changed during an outage are priced after the reconnect', async () => {
  const { service, communityId, mia, owner, calendarOf } = await companyInMarch()
  const page = await calendarOf(mia)
  await leaveChip(page).click()
  await fillLeave(page, 2, 3)
  await expect(askSheet(page)).toContainText('This uses 16h')

  const reconnect = service.faults.keepOffline(mia.id)
  await reconnectingBanner(page).waitFor()
  service.setContract(communityId, mia.id, { hours: '9-15' })
  const changes = [{ dayKey: companyDay(3), blocks: blocks('9-12') }]
  service.sendTimeFrame(owner.id, { type: 'schedule-deviation-set', communityId, userId: mia.id, changes })
  reconnect()
  await expect(askSheet(page)).toContainText('This uses 9h', { timeout: 30_000 })
})

test('cancelled leave gives back the balance and the day’s earlier hours, and its approver is told', async () => {
  const { service, communityId, mia, abe, owner, calendarOf } = await companyInMarch()
  const changes = [{ dayKey: companyDay(2), blocks: blocks('10-14') }]
  service.sendTimeFrame(owner.id, { type: 'schedule-deviation-set', communityId, userId: mia.id, changes })
  service.grantLeave(communityId, mia.id, { fromDay: companyDay(2) }, abe.id)
  const approver = await connectAs(service, abe, { timeNotices: true, leaveCancels: true })
  const page = await calendarOf(mia)
  await expect(leaveChip(page)).toHaveText('≈ 24.5 days left')

  await leaveChip(page).click()
  await button(page, 'Cancel leave').click()
  await expect(page.getByText('4h go back to your balance now, and Abe is told.')).toBeVisible()
  await button(page, 'Cancel this leave').click()
  await expect(timeCard(page, 'My requests')).toContainText(/You cancelled this.*approved by Abe · 4h returned/)
  await expect(leaveChip(page)).toHaveText('≈ 25 days left')
  expect(await approver.takeOnly('time-notice')).toMatchObject([{ item: { userId: mia.id } }])

  await fillLeave(page, 2)
  await expect(askSheet(page)).toContainText('This uses 4h')
})

test('two hours that move to Tuesday change both days once the approver accepts', async () => {
  const { mia, abe, calendarOf } = await companyInMarch()
  const [member, approver] = [await calendarOf(mia), await calendarOf(abe)]
  await openSwap(member)
  await endDayAt(member, 2, '15:00')
  await expect(askSheet(member)).toContainText('2h still to place.')
  await endDayAt(member, 1, '19:00')
  await expect(askSheet(member)).toContainText('Balanced — 2h moved across 2 days.')
  await button(member, 'Send for approval').click()
  await expect(askSheet(member)).toBeHidden()

  await openFirstAsk(approver)
  await expect(approver.getByText('09:00–17:00 → 09:00–19:00')).toBeVisible()
  await expect(approver.getByText('09:00–17:00 → 09:00–15:00')).toBeVisible()
  await button(approver, 'Approve').click()
  await expect(timeCard(member, 'My requests')).toContainText('Approved by Abe')
  await expect(button(approver, 'Approve')).toBeHidden()
  await fillLeave(member, 1, 2)
  await expect(askSheet(member).getByRole('listitem')).toHaveText([
    `${companyDayLabel(1)} 10h`,
    `${companyDayLabel(2)} 6h`,
  ])
})

test('leave that lands on an edited day refuses the change and keeps the edits, whatever else changes meanwhile', async () => {
  const { service, communityId, mia, owner, calendarOf } = await companyInMarch()
  const page = await calendarOf(mia)
  await openSwap(page)
  await endDayAt(page, 2, '15:00')
  await endDayAt(page, 1, '19:00')

  const deliver = service.faults.hold({ toward: 'service', type: 'schedule-change-request' })
  await button(page, 'Send for approval').click()
  const changes = [{ dayKey: companyDay(4), blocks: blocks('9-12') }]
  service.sendTimeFrame(owner.id, { type: 'schedule-deviation-set', communityId, userId: mia.id, changes })
  service.grantLeave(communityId, mia.id, { fromDay: companyDay(2) })
  await expect(askSheet(page)).toContainText('8h more than you have taken from another day.')
  deliver()

  await expect(askSheet(page).getByRole('alert')).toContainText(`${companyDay(2)} is time off.`)
  await expect(page.getByLabel(`${companyDayLabel(2)} end`)).toHaveValue('15:00')
  await expect(page.getByLabel(`${companyDayLabel(1)} end`)).toHaveValue('19:00')
})
