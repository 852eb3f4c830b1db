import type { Page } from 'playwright'
import { test } from 'vitest'
import { todayKey } from '../../shared/days.ts'
import { addCalendarDays } from '../../shared/time/calendar-days.ts'
import { HOURS_OFFLINE } from '../../shared/time/hours/changes.ts'
import { workWeekOf } from '../../shared/time/places/policy.ts'
import { audit } from '../support/accessibility.ts'
import {
  answer,
  borrowSignedIn,
  button,
  expect,
  openCalendar,
  openCommunity,
  openCommunityPane,
  photograph,
  settingsTab,
  sharedService,
} from '../support/index.ts'

const LONG_NAME = 'Maximiliana Wolfeschlegelsteinha'
const OUTING = workWeekOf(addCalendarDays(todayKey(), 21))[2] ?? ''
/** Two toggles whose names say what their state means, in other words than they show. */
const TOGGLE_NAME = /label-content-name-mismatch: .*aria-label="(Split \w+day into|Stop using )/

async function yard() {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  const hire = (name: string) => service.createAccount(name).id
  const [teun, maxi, abd] = [hire('Teun'), hire(LONG_NAME), hire('عبد الرحمن بن عبد العزيز')]
  const { communityId } = service.createCompany(mirel.id, { name: 'Tidewater Yard', memberIds: [teun, maxi, abd] })
  service.addCrowd(communityId, 2, (number) => `王芳 ${number}`)
  service.setPosition(communityId, mirel.id, { title: 'Master builder', startDate: '2019-04-01' })
  service.setPosition(communityId, teun, { title: 'Foreman', department: 'Hulls', managerId: mirel.id })
  service.setPosition(communityId, maxi, {
    title: 'Varnisher '.repeat(6).trim(),
    department: 'Finishing',
    managerId: teun,
  })
  service.setPosition(communityId, abd, { title: 'نجار سفن', managerId: teun, startDate: '2024-09-16' })
  const officeId = service.addOffice(communityId, 'Yard office', 'Europe/Amsterdam')
  service.addOffice(communityId, 'The drawing loft above the old rope walk')
  service.addOffice(communityId, '上海船厂', 'Asia/Shanghai')
  service.addWorkingRules(communityId, { name: 'Flex with stand-up', maxBlocksPerDay: 3 })
  service.addWorkingRules(communityId, { name: 'Slipway', flex: false }, false)
  service.addHolidayCalendar(communityId, { name: 'Netherlands', country: 'NL' })
  service.grantLeave(communityId, teun, { fromDay: OUTING })
  const head = { communityId, nonce: 'seed' }
  const office = { kind: 'office', officeId } as const
  service.sendTimeFrame(mirel.id, {
    type: 'work-pattern-set',
    ...head,
    days: [
      { weekday: 1, part: 'day', location: office },
      { weekday: 2, part: 'am', location: { kind: 'home' } },
      { weekday: 2, part: 'pm', location: office },
    ],
  })
  service.sendTimeFrame(mirel.id, {
    type: 'work-location-set',
    ...head,
    fromDay: addCalendarDays(todayKey(), -1),
    toDay: addCalendarDays(todayKey(), 1),
    part: 'day',
    location: { kind: 'away', place: 'Auckland', zone: 'Pacific/Auckland' },
  })
  const limit = { maxRemoteDays: 2, officeWeekdays: [1], block: false }
  service.sendTimeFrame(mirel.id, { type: 'work-limit-set', ...head, limit })
  const { page } = await borrowSignedIn(service, mirel)
  const switchOff = () =>
    service.sendTimeFrame(mirel.id, { type: 'work-locations-policy-set', ...head, enabled: false })
  /** Two years on, the calendar has one new year to review, and the next falls on Teun's leave. */
  function passTwoYears() {
    const later = (years: number, day: string) => `${Number(todayKey().slice(0, 4)) + years}-${day}`
    service.grantLeave(communityId, teun, { fromDay: later(3, '12-25') })
    service.setClock(Date.parse(later(2, '01-03')))
    service.passTime()
  }
  return { page, switchOff, passTwoYears, goOffline: () => service.faults.keepOffline(mirel.id), ...scenes(page) }
}

function scenes(page: Page) {
  const { barriers, examine } = audit()
  const show = async (name: string) => {
    await page.mouse.move(0, 0)
    await photograph(page, `places-${name}`)
    await examine(page, name)
  }
  return { barriers: () => barriers.filter((barrier) => !TOGGLE_NAME.test(barrier)), show }
}

test('where I work, and my usual week', async () => {
  const { page, switchOff, barriers, show } = await yard()
  await openCalendar(page, 'Tidewater Yard')
  await button(page, 'Hide setup until next time').click()
  await button(page, 'New').click()
  await page.getByRole('menuitem', { name: 'Where I work' }).click()
  await page.getByText(/^It’s /).waitFor()
  await show('day')
  await button(page, 'My usual week…').click()
  await page.getByLabel('Monday', { exact: true }).selectOption('home')
  await show('week')
  await page.keyboard.press('Escape')
  await answer(page, 'Discard')
  switchOff()
  await button(page, 'Layers').click()
  await button(page, 'Clear my marks').waitFor()
  await show('paused')
  expect(barriers()).toEqual([])
})

test('the org chart, the offices and the working rules', async () => {
  const { page, barriers, show } = await yard()
  const pane = (name: string) => settingsTab(page, name).click()
  await openCommunity(page, 'Tidewater Yard')
  await openCommunityPane(page, 'Org chart')
  await button(page, "Edit Teun's position").click()
  await show('org')
  await pane('Office places')
  await button(page, 'Rename 上海船厂').click()
  await show('offices')
  await pane('Working rules')
  await button(page, 'Delete Flex with stand-up').waitFor()
  await button(page, 'New rule set').click()
  await show('rules')
  await pane('Leave')
  await page.getByRole('group', { name: 'Office days' }).evaluate((days) => days.scrollIntoView({ block: 'center' }))
  await show('limit')
  expect(barriers()).toEqual([])
})

test('the public holidays', async () => {
  const { page, passTwoYears, goOffline, barriers, show } = await yard()
  await openCommunity(page, 'Tidewater Yard')
  await openCommunityPane(page, 'Public holidays')
  await button(page, /^Remove /)
    .last()
    .click()
  await button(page, /^Restore /).waitFor()
  await button(page, 'Rename Netherlands').scrollIntoViewIfNeeded()
  await show('holidays')
  await button(page, 'New calendar').click()
  await page.getByLabel('Start from a country').selectOption('DE')
  await page
    .getByLabel(/^How often /)
    .first()
    .selectOption('everyN')
  await show('new-calendar')
  await page.keyboard.press('Escape')
  await page.getByPlaceholder('Company outing').fill('Launch day')
  await page.getByLabel('When it falls').selectOption('once')
  await page.getByLabel('Date', { exact: true }).fill(OUTING)
  await button(page, 'Add day').click()
  await button(page, 'Save and re-price leave').scrollIntoViewIfNeeded()
  await show('company-day')
  passTwoYears()
  await button(page, /^Write out /).click()
  await button(page, 'Save and re-price leave').first().scrollIntoViewIfNeeded()
  await show('years')
  goOffline()
  await page.getByText(HOURS_OFFLINE).waitFor()
  await show('offline')
  expect(barriers()).toEqual([])
})
