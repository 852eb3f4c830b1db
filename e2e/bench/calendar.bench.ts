// A company's calendar with many events and many members.
import { test } from 'vitest'
import { HOUR_MS, startOfDay, todayKey } from '../../shared/days.ts'
import { addDaysLocal } from '../../shared/time/local-days.ts'
import {
  borrowSignedIn,
  button,
  expect,
  median,
  openCalendar,
  printFigure,
  sharedService,
  showView,
} from '../support/index.ts'
import { countDraws, drawnBy, timed } from './measure.ts'

const EVENTS = 2000
const EVENTS_A_DAY = 8
const MEMBERS = 200
const ROUNDS = 5
const VIEWS = ['Day', 'Week', 'Month', 'Year', 'Schedule', 'Team'] as const

async function busyCompany() {
  const service = await sharedService()
  const ada = service.createAccount('Ada')
  const memberIds = Array.from({ length: MEMBERS - 1 }, (_, number) => service.createAccount(`Member ${number}`).id)
  const { id } = service.createCommunity(ada.id, { name: 'Yard', kind: 'company', memberIds })
  const sketches = Array.from({ length: EVENTS }, (_, number) => ({
    title: `Meeting ${number}`,
    startsAt:
      addDaysLocal(startOfDay(Date.now()), Math.floor(number / EVENTS_A_DAY) - 30) +
      (8 + (number % EVENTS_A_DAY)) * HOUR_MS,
  }))
  const today = service.createEvents(ada.id, id, sketches).find(({ startsAt }) => startsAt > startOfDay(Date.now()))

  async function open(initScript?: string) {
    const { page } = await borrowSignedIn(service, ada, { initScript })
    await openCalendar(page, 'Yard')
    await expect(button(page, /^Meeting/).first()).toBeAttached()
    return page
  }
  return { service, id, memberIds, eventId: today?.id ?? '', open }
}

test('changing the view', async () => {
  const page = await (await busyCompany()).open()
  for (const view of VIEWS) {
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await showView(page, view === 'Day' ? 'Month' : 'Day')
      times.push(await timed(page, 'click', () => showView(page, view)))
    }
    printFigure(
      `${view} view, ${EVENTS} events${view === 'Team' ? `, ${MEMBERS} members` : ''}`,
      median(times),
      'ms',
      50,
    )
  }
})

test('what one change redraws', async () => {
  const { service, id, memberIds, eventId, open } = await busyCompany()
  const days = await open(`(${countDraws})('bands')`)
  const rename = (title: string) => () => service.updateEvent(eventId, { title })
  printFigure('Days redrawn for one changed event, week', await drawnBy(days, rename('Moved')), '', 1)

  const cells = await open(`(${countDraws})('hiddenBars')`)
  await showView(cells, 'Month')
  printFigure('Days redrawn for one changed event, month', await drawnBy(cells, rename('Moved again')), '', 1)

  const rows = await open(`(${countDraws})('isEdited')`)
  await showView(rows, 'Team')
  const mark = { communityId: id, nonce: 'bench', fromDay: todayKey(), toDay: todayKey(), part: 'day' } as const
  const markHome = () =>
    service.sendTimeFrame(memberIds[0] ?? '', { type: 'work-location-set', ...mark, location: { kind: 'home' } })
  printFigure('Team rows redrawn for one changed work place', await drawnBy(rows, markHome), '', 1)
})
