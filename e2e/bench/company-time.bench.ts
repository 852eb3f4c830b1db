// Work places in a large company, and the price of the longest leave.
import type { Page } from 'playwright'
import { test } from 'vitest'
import { todayKey } from '../../shared/days.ts'
import {
  askSheet,
  borrowSignedIn,
  companyInMarch,
  expect,
  fillLeave,
  leaveChip,
  median,
  openCalendar,
  printFigure,
  sharedService,
  showView,
} from '../support/index.ts'
import { countDraws, drawnBy, timed } from './measure.ts'

const PEOPLE = 1000
const ROUNDS = 5
const FRAME_MS = 17

/** Runs in the page, before the program: the arrival of a changed mark becomes an event of the window. */
function announceMarks() {
  globalThis.WebSocket = class extends WebSocket {
    constructor(...fields: ConstructorParameters<typeof WebSocket>) {
      super(...fields)
      this.addEventListener('message', ({ data }) => {
        if (String(data).includes('"work-location-update"')) dispatchEvent(new Event('mark'))
      })
    }
  }
}

/** Runs in the page: from the next mark's arrival until a frame has laid out that place. */
function timeMark(place: string) {
  const ms = new Promise<number>((done) => {
    const look = (start: number) =>
      requestAnimationFrame(() => {
        document.body.getBoundingClientRect()
        const end = performance.now()
        if (document.querySelector(`[aria-label*="${place}"], [title*="${place}"]`)) done(end - start)
        else look(start)
      })
    addEventListener('mark', () => look(performance.now()), { once: true })
  })
  return { ms }
}

async function medianMarkTime(page: Page, name: string, mark: (place: string) => void) {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const watch = await page.evaluateHandle(timeMark, `${name} ${round}`)
    mark(`${name} ${round}`)
    times.push(await watch.evaluate(({ ms }) => ms))
  }
  return median(times)
}

test('one changed mark among 1,000 people', async () => {
  const service = await sharedService()
  const ada = service.createAccount('Ada')
  const { communityId } = service.createCompany(ada.id, { name: 'Yard' })
  const crowd = service.addCrowd(communityId, PEOPLE - 1)
  const days = [1, 3].map((weekday) => ({ weekday, part: 'day', location: { kind: 'home' } }) as const)
  for (const userId of crowd) service.sendTimeFrame(userId, { type: 'work-pattern-set', communityId, nonce: 'n', days })
  const write = { type: 'work-location-set', communityId, fromDay: todayKey(), toDay: todayKey(), part: 'day' } as const
  const markOf = (userId: string) => (place: string) =>
    service.sendTimeFrame(userId, { ...write, nonce: crypto.randomUUID(), location: { kind: 'away', place } })
  const initScript = `(${announceMarks})(); (${countDraws})('isEdited')`
  const { page } = await borrowSignedIn(service, ada, { initScript })
  await openCalendar(page, 'Yard')

  // The month shows one's own marks, and the team everyone's.
  await showView(page, 'Month')
  markOf(ada.id)('Faro')
  await page.getByRole('button', { name: /Faro/ }).waitFor()
  const month = await medianMarkTime(page, 'Lisbon', markOf(ada.id))
  printFigure(`A changed mark is in the month grid, ${PEOPLE} people`, month, 'ms', FRAME_MS)

  await showView(page, 'Team')
  await page.getByTitle(`Member ${PEOPLE - 1}`, { exact: true }).waitFor()
  const markColleague = markOf(crowd[0] ?? '')
  const team = await medianMarkTime(page, 'Porto', markColleague)
  printFigure(`A changed mark is in the team view, ${PEOPLE} people`, team, 'ms', FRAME_MS)
  printFigure(
    `Rows redrawn for one changed mark of ${PEOPLE}`,
    await drawnBy(page, () => markColleague('Braga')),
    '',
    1,
  )
})

test('a key to the price over 92 days', async () => {
  const { service, communityId, owner, mia, calendarOf } = await companyInMarch()
  service.sendTimeFrame(owner.id, { type: 'community-schedule-policy-set', communityId, horizonDays: 120 })
  service.setEntitlement(communityId, mia.id, 600 * 60)
  const page = await calendarOf(mia)
  await leaveChip(page).click()
  await fillLeave(page, 1, 92)
  // From the field's month to its day.
  await askSheet(page).getByLabel('Last day').press('Tab')

  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await page.keyboard.press('ArrowDown')
    await expect(askSheet(page)).toContainText('This uses 520h')
    times.push(await timed(page, 'keydown', () => page.keyboard.press('ArrowUp')))
    await expect(askSheet(page)).toContainText('This uses 528h')
  }
  printFigure('A key to the price over 92 days', median(times), 'ms', FRAME_MS)
})
