import { test } from 'vitest'
import { blocks } from '../../shared/time/test-blocks.ts'
import { audit } from '../support/accessibility.ts'
import {
  askSheet,
  button,
  choose,
  companyDay,
  companyDayLabel,
  companyInMarch,
  endDayAt,
  expect,
  fillLeave,
  leaveChip,
  photograph,
  timeCard,
} from '../support/index.ts'

const ARABIC = 'عبد الرحمن بن خالد النجار'
const LONG_NOTE = 'My sister is getting married in Porto, and I promised to drive our grandmother there and back again.'

test('a member’s own time, and asking for leave or other hours', async () => {
  const { service, communityId, unpaidId, mia, abe, calendarOf } = await companyInMarch({
    member: 'Mia',
    approver: ARABIC,
  })
  service.addHolidayCalendar(communityId, { days: { [companyDay(24)]: 'Founders’ Day' } })
  service.seedCarryPolicy(communityId, { expiryMonths: 6 })
  service.setEntitlement(communityId, mia.id, 20 * 60, { leaveYear: companyDay(-365).slice(0, 4) })
  service.grantLeave(communityId, mia.id, { fromDay: companyDay(-7), typeId: unpaidId }, abe.id)
  service.grantLeave(communityId, mia.id, { fromDay: companyDay(4) }, abe.id)
  service.askHours(communityId, mia.id, { [companyDay(14)]: '9-15', [companyDay(15)]: '9-19' }, '牙医预约')
  service.askLeave(communityId, mia.id, { fromDay: companyDay(7), toDay: companyDay(9), note: LONG_NOTE })
  const page = await calendarOf(mia)
  const { barriers, examine } = audit()
  async function look(name: string) {
    await photograph(page, `time-member-${name}`)
    await examine(page, name)
  }

  await leaveChip(page).click()
  await expect(timeCard(page, 'My requests')).toContainText('Hours change')
  await look('home')
  await button(page, 'Statement').click()
  await button(page, 'Report sick').click()
  await look('sick-form')
  await button(page, 'Report sick').click()
  await button(page, 'Back tomorrow').waitFor()
  await look('off-sick')
  await button(page, 'Cancel leave').click()
  await look('requests')

  await fillLeave(page, 21, 36)
  await look('ask')
  await askSheet(page).getByLabel('Last day').fill(companyDay(21))
  await button(page, 'Morning').click()
  await look('ask-morning')
  await button(page, 'Shorter day').click()
  await page.getByLabel('Which day').fill(companyDay(22))
  await button(page, 'Make it shorter').click()
  await look('shorter')
  await button(page, 'Swap hours').click()
  await endDayAt(page, 21, '23:00')
  await endDayAt(page, 22, '11:00')
  await look('swap')
  await page.keyboard.press('Escape')

  await button(page, 'Community options').click()
  await choose(page, 'My working hours')
  await page.getByText('What I have asked for').first().waitFor()
  await look('settings')
  expect(barriers).toEqual([])
})

test('moving hours on flexible rules', async () => {
  const { service, communityId, mia, calendarOf } = await companyInMarch({ member: 'Mia', approver: ARABIC })
  const earlyDay = { dayKey: companyDay(2), blocks: blocks('5-13') }
  service.addWorkingRules(communityId)
  service.sendTimeFrame(mia.id, {
    type: 'schedule-deviation-set',
    communityId,
    userId: mia.id,
    changes: [earlyDay],
  })
  service.addWorkingRules(communityId, {
    name: 'Daytime',
    window: Array.from({ length: 7 }, () => blocks('7-20')),
    core: Array.from({ length: 7 }, () => blocks('10-12')),
    maxBlocksPerDay: 2,
    minBlockMinutes: 60,
  })
  const page = await calendarOf(mia)
  const { barriers, examine } = audit()
  async function look(name: string) {
    await photograph(page, `time-flexible-${name}`)
    await examine(page, name)
  }

  await button(page, /^05:00–13:00, your working hours on/).click()
  await page.getByText(/was planned before your working rules changed/).waitFor()
  await look('outside')
  await button(page, `Change ${companyDayLabel(2)}`).click()
  await page.getByLabel(`${companyDayLabel(2)} start`).fill('11:00')
  await page.getByLabel(`${companyDayLabel(2)} end`).fill('21:00')
  await look('refused')
  await page.getByLabel(`${companyDayLabel(2)} start`).fill('08:00')
  await page.getByLabel(`${companyDayLabel(2)} end`).fill('16:00')
  await look('direct')
  await button(page, 'Apply the change').click()
  await page.getByText('Your hours are changed.').waitFor()
  await look('applied')
  await endDayAt(page, 2, '14:00')
  await endDayAt(page, 3, '19:00')
  await look('request')
  expect(barriers).toEqual([])
})
