import { test } from 'vitest'
import { addCalendarDays, calendarDayLabel } from '../../shared/time/calendar-days.ts'
import { WEEK_DISPLAY_ORDER } from '../../shared/time/hours/weeks.ts'
import { workWeekOf } from '../../shared/time/places/policy.ts'
import {
  answer,
  button,
  companyDay,
  expect,
  leaveChip,
  liveInMarch,
  openCalendar,
  openCommunity,
  openCommunityPane,
  sharedService,
  showView,
  toasts,
} from '../support/index.ts'

/** Ada owns the company, and Bea works there. */
async function company() {
  const service = await sharedService()
  const { borrow } = liveInMarch(service)
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  const { communityId } = service.createCompany(ada.id, { name: 'Yard', memberIds: [bea.id] })
  return { service, communityId, ada, bea, borrow }
}

test('a home morning shows at a colleague’s at once, over the usual week, and a blocking limit holds', async () => {
  const { service, communityId, ada, bea, borrow } = await company()
  const today = companyDay(0)
  const location = { kind: 'office', officeId: service.addOffice(communityId, 'Dock') } as const
  const days = WEEK_DISPLAY_ORDER.map((weekday) => ({ weekday, part: 'day', location }) as const)
  service.sendTimeFrame(bea.id, { type: 'work-pattern-set', communityId, nonce: 'week', days })
  const [{ page: adas }, { page: beas }] = await Promise.all([borrow(ada), borrow(bea)])

  await openCalendar(adas, 'Yard')
  await showView(adas, 'Team')
  await openCalendar(beas, 'Yard')
  await button(beas, 'New').click()
  await beas.getByRole('menuitem', { name: 'Where I work' }).click()
  await expect(button(beas, '🏢 Office')).toHaveAttribute('aria-pressed', 'true')
  await button(beas, 'Morning').click()
  await button(beas, '🏠 Home').click()
  await button(beas, 'Save').click()
  await expect(beas.getByText('Saved.')).toBeVisible()

  await adas.getByRole('button', { name: /Home/ }).click()
  await expect(adas.getByRole('region', { name: /^Bea · / }).getByRole('listitem')).toHaveText([
    /Morning: Home$/,
    /Afternoon: Dock · every \w+day$/,
  ])

  const limit = { maxRemoteDays: 0, officeWeekdays: [], block: true }
  service.sendTimeFrame(ada.id, { type: 'work-limit-set', communityId, nonce: 'limit', limit })
  await button(beas, 'Whole day').click()
  await expect(beas.getByText(/^That makes 1 remote day in the week/)).toBeVisible()
  await expect(button(beas, 'Save')).toBeDisabled()
  const write = { fromDay: today, toDay: today, part: 'day', location: { kind: 'home' } } as const
  expect(() =>
    service.sendTimeFrame(bea.id, { type: 'work-location-set', communityId, nonce: 'raw', ...write }),
  ).toThrow(/asks for at most 0/)
})

test('switched off, marks go everywhere and come back; cleared at a short horizon, they stay away', async () => {
  const { service, communityId, ada, borrow } = await company()
  const [fromDay, toDay] = [companyDay(0), companyDay(0)]
  const location = { kind: 'away', place: 'Lisbon' } as const
  service.sendTimeFrame(ada.id, { type: 'community-schedule-policy-set', communityId, horizonDays: 30 })
  service.sendTimeFrame(ada.id, {
    type: 'work-location-set',
    communityId,
    nonce: 'n',
    fromDay,
    toDay,
    part: 'day',
    location,
  })
  const { page } = await borrow(ada)
  const mark = page.getByRole('button', { name: /Lisbon/ })
  async function flip() {
    await openCommunityPane(page, 'Overview')
    await page.getByRole('checkbox', { name: 'Where people work' }).click()
    await page.keyboard.press('Escape')
  }

  await openCalendar(page, 'Yard')
  await expect(mark).toBeVisible()
  await flip()
  await expect(mark).toHaveCount(0)
  await flip()
  await expect(mark).toBeVisible()
  await flip()
  await button(page, 'Layers').click()
  await button(page, 'Clear my marks').click()
  await answer(page, 'Clear my marks')
  await expect(toasts(page).getByText('Your marks are cleared.')).toBeVisible()
  await flip()
  await button(page, 'New').click()
  await page.getByRole('menuitem', { name: 'Where I work' }).click()
  await expect(page.getByText('You haven’t said where you work on this day.')).toBeVisible()
})

test('a national calendar empties a colleague’s day, and removing that day brings the hours back', async () => {
  const { ada, bea, borrow } = await company()
  // The next of the fixed Dutch holidays that falls on a working day.
  const holiday = Array.from({ length: 400 }, (_, ahead) => addCalendarDays(companyDay(0), ahead + 1)).find(
    (day) => /-(01-01|04-27|12-2[56])$/.test(day) && workWeekOf(day).indexOf(day) < 5,
  )
  if (!holiday) throw new Error('no holiday ahead')
  const [{ page: adas }, { page: beas }] = await Promise.all([borrow(ada), borrow(bea)])
  await openCalendar(beas, 'Yard')
  await showView(beas, 'Week')
  for (let day = companyDay(0); !workWeekOf(day).includes(holiday); day = addCalendarDays(day, 7))
    await button(beas, 'Next').click()
  const hours = beas.locator(`[data-day="${holiday}"]`).getByRole('button', { name: /working hours/i })
  await expect(hours).toBeVisible()

  await openCommunity(adas, 'Yard')
  await openCommunityPane(adas, 'Public holidays')
  await button(adas, 'New calendar').click()
  await adas.getByLabel('Start from a country').selectOption('NL')
  await adas.getByText(/^Public holidays are on by default/).waitFor()
  await button(adas, 'Create calendar').click()
  await expect(button(adas, /^Show the days of/)).toBeFocused()
  await expect(hours).toHaveCount(0)

  await button(adas, holiday.slice(0, 4)).click()
  await button(adas, new RegExp(`^Remove .* on ${calendarDayLabel(holiday)}$`)).click()
  await expect(button(adas, /^Restore /)).toBeFocused()
  await expect(hours).toBeVisible()
})

test('the org chart leads from a contract to the days of whoever has it', async () => {
  const { ada, borrow } = await company()
  const { page } = await borrow(ada)
  await openCommunity(page, 'Yard')
  await openCommunityPane(page, 'Org chart')
  await button(page, "Bea's contract and working hours").click()
  await button(page, /days on the calendar/).click()
  const beas = page.getByRole('region', { name: 'Editing Bea’s calendar' })
  await expect(beas).toBeVisible()

  await openCommunityPane(page, 'Org chart')
  await button(page, /^My contract/).click()
  await button(page, 'Open the calendar').click()
  await expect(leaveChip(page)).toBeVisible()
  await expect(beas).toHaveCount(0)
})
