import { test } from 'vitest'
import { isolate } from '../../shared/bidi.ts'
import { MINUTE_MS } from '../../shared/days.ts'
import {
  button,
  calendarDay,
  companyDay,
  expect,
  goToAnotherProgram,
  liveInMarch,
  openCalendar,
  reconnectingBanner,
  sharedService,
  showView,
} from '../support/index.ts'

const SCHEDULE_DAYS = 30
const AMSTERDAM = 'Europe/Amsterdam'

// New York changes its clocks on days 6 and 244, Amsterdam between days 20 and 27 and on day 237, Kolkata never.
const SITTING_DAYS = [2, 7, 30, 231, 240, 245]
const STARTS = {
  [AMSTERDAM]: ['09:00', '09:00', '09:00', '09:00', '09:00', '09:00'],
  'America/New_York': ['03:00', '04:00', '03:00', '03:00', '04:00', '03:00'],
  'Asia/Kolkata': ['13:30', '13:30', '12:30', '12:30', '13:30', '13:30'],
}

test('a series at nine in Amsterdam is at the right hour in three zones, over both clock changes', async () => {
  const service = await sharedService()
  const { startInZone } = liveInMarch(service, `${companyDay(0)}T12:00Z`)
  const ada = service.createAccount('Ada')
  const { id } = service.createCommunity(ada.id, { name: 'Club' })
  service.createEvent(ada.id, id, {
    title: 'Sync',
    startsAt: Date.parse(`${companyDay(2)}T08:00Z`),
    repeat: { freq: 'weekly', daysOfWeek: 0b1010, startMinute: 540, durationSec: 3600, zone: AMSTERDAM },
  })

  for (const [zone, starts] of Object.entries(STARTS)) {
    const page = await startInZone(ada, zone)
    await openCalendar(page, 'Club')
    await showView(page, 'Schedule')
    let firstShown = 0
    for (const [at, day] of SITTING_DAYS.entries()) {
      for (; firstShown + SCHEDULE_DAYS <= day; firstShown += SCHEDULE_DAYS) await button(page, 'Next').click()
      await expect(calendarDay(page, companyDay(day)), `day ${day} in ${zone}`).toContainText(`${starts[at]} – `)
    }
  }
})

test('a due reminder gives one native notification, none after a "no", and none again after a reconnect', async () => {
  const service = await sharedService()
  const noon = `${companyDay(0)}T12:00Z`
  const { borrow } = liveInMarch(service, noon)
  const after = (minutes: number) => Date.parse(noon) + minutes * MINUTE_MS
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  const { id } = service.createCommunity(ada.id, { memberIds: [bea.id] })
  const plan = (title: string, minutes: number) => service.createEvent(ada.id, id, { title, startsAt: after(minutes) })
  service.answerEvent(bea.id, plan('Drill', 60).id, 'no')
  plan('Sync', 60)
  plan('Lunch', 63)
  const client = await borrow(bea)
  const shown = async () => (await client.desk.record()).everNotified.map(({ body }) => body)
  const soon = (title: string) => `${isolate(title)} starts soon`
  await goToAnotherProgram(client)

  service.setClock(after(50))
  await expect.poll(shown).toEqual([soon('Sync')])

  const heal = service.faults.keepOffline(bea.id)
  await reconnectingBanner(client.page).waitFor()
  service.setClock(after(53))
  heal()
  // Reminders come in the order of their events, so a repeated one would stand before this one.
  await expect.poll(shown).toEqual([soon('Sync'), soon('Lunch')])
})
