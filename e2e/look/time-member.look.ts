import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import {
  askSheet,
  button,
  choose,
  companyDay,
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
