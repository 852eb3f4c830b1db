import type { Locator } from 'playwright'
import { test } from 'vitest'
import { previousLeaveYear } from '../../shared/time/leave/window.ts'
import { blocks } from '../../shared/time/test-blocks.ts'
import { audit } from '../support/accessibility.ts'
import {
  borrowSignedIn,
  button,
  expect,
  mondayInJune,
  openContracts,
  openLeavePane,
  photograph,
  settingRow,
  settingsTab,
  sharedService,
  thisLeaveYear,
} from '../support/index.ts'

const NAMES = ['Bartholomew Featherstonehaugh-Cholmondeley of the Northern Quays', 'سلمى عبد الرحمن', '陈美玲']

async function company() {
  const service = await sharedService()
  const [mirel, hanne] = [service.createAccount('Mirel'), service.createAccount('Hanne')]
  const { communityId } = service.createCompany(mirel.id, { name: 'Tidewater Yard', memberIds: [hanne.id] })
  const [leaveYear, userId] = [thisLeaveYear(), hanne.id]
  service.addCrowd(communityId, NAMES.length, (number) => NAMES[number - 1] ?? '')
  service.addLeaveType(communityId, 'إجازة رعاية الوالدين', false)
  service.addHolidayCalendar(communityId, { name: 'Harbour days', days: {} })
  service.addWorkingRules(communityId)
  service.seedCarryPolicy(communityId, { capMinutes: 4800, expiryMonths: 12 })
  service.setEntitlement(communityId, userId, 2400, { leaveYear: previousLeaveYear(leaveYear) })
  service.setContract(communityId, userId, { hours: '8-12 12.5-16.5', effectiveFrom: `${Number(leaveYear) + 1}-03-01` })
  for (const week of [0, 1]) service.grantLeave(communityId, userId, { fromDay: mondayInJune(week) })
  const about = { communityId, userId }
  service.sendTimeFrame(mirel.id, {
    type: 'leave-payout-add',
    ...about,
    leaveYear,
    minutes: 240,
    payoutId: crypto.randomUUID(),
  })
  service.sendTimeFrame(mirel.id, {
    type: 'schedule-deviation-set',
    ...about,
    changes: [{ dayKey: `${previousLeaveYear(leaveYear)}-12-01`, blocks: blocks('9-12') }],
  })
  return { service, page: (await borrowSignedIn(service, mirel)).page }
}

test('the Leave pane and a member’s contracts', async () => {
  const { service, page } = await company()
  const { barriers, examine } = audit()
  async function look(name: string, top?: Locator) {
    await top?.evaluate((element) => element.scrollIntoView())
    await examine(page, name)
    await photograph(page, `time-hr-${name}`)
  }
  await openLeavePane(page, 'Tidewater Yard')
  await button(page, 'Edit Unpaid leave').click()
  await look('types')
  await page.getByLabel('Keep ended sick reports for').selectOption('1')
  await look('policy', settingRow(page, 'community.leaveCarryCap'))
  await page.getByLabel(/^Hanne’s leave for/).fill('180')
  await look('table', page.getByLabel('Leave year'))
  await button(page, 'Hanne’s details').click()
  await button(page, 'Record sick for Hanne').click()
  await look('details', page.getByRole('rowheader', { name: 'Hanne' }))

  const dialog = await openContracts(page, 'Hanne')
  await dialog.getByText(/^Corrected/).waitFor()
  await look('contracts')
  await button(page, /^Replace the schedule from 2020/).click()
  await dialog.getByLabel('Contracted hours a week').fill('36')
  await dialog.getByLabel('Mon end').fill('13:00')
  await look('form', dialog.getByRole('form'))
  await button(page, 'Save schedule').click()
  await button(page, 'Save and re-price leave').waitFor()
  await look('preview')

  await page.keyboard.press('Escape')
  service.setFeatures({ leaveSetupList: false })
  service.faults.drop()
  await settingsTab(page, 'Leave').click()
  await page.getByLabel('Member', { exact: true }).selectOption({ label: 'Hanne' })
  await page.getByText(/^Hanne has/).waitFor()
  await look('one-member', settingRow(page, 'community.leavePayroll'))
  expect(barriers).toEqual([])
})
