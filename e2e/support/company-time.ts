// A company whose service and clients live in the first week of next March, so that no test meets the turn of a year.
import type { Page } from 'playwright'
import type { Service, TestAccount } from '../../service/index.ts'
import {
  calendarDayFromDayNumber,
  calendarDayLabel,
  dayNumber,
  weekStartDayNumber,
} from '../../shared/time/calendar-days.ts'
import { openCalendar } from './calendar.ts'
import { button } from './controls.ts'
import { sharedService } from './service.ts'
import { borrowSignedIn } from './shared-client.ts'
import { accountButton, startSignedIn } from './sign-in.ts'

const MONDAY = weekStartDayNumber(dayNumber(new Date().getFullYear() + 1, 3, 8))

/** Today is day 0, a Monday. */
export const companyDay = (day: number) => calendarDayFromDayNumber(MONDAY + day)
export const companyDayLabel = (day: number) => calendarDayLabel(companyDay(day))

const shiftedDate = (shiftMs: number) => `globalThis.Date = class extends Date {
  constructor(...fields) { super(...(fields.length > 0 ? fields : [Date.now()])) }
  static now() { return super.now() + ${shiftMs} }
}`

/** Sets the service's clock, by default to 08:00 on day 0. Returns how to sign in with a page that has the same time. */
export function liveInMarch(service: Service, moment = `${companyDay(0)}T08:00`) {
  const now = new Date(moment).getTime()
  const initScript = shiftedDate(now - Date.now())
  service.setClock(now)
  return {
    borrow: (account: TestAccount) => borrowSignedIn(service, account, { initScript }),
    async startInZone(account: TestAccount, zone: string) {
      const { page } = await startSignedIn(service, account, { env: { TZ: zone } })
      await page.addInitScript(initScript)
      await page.reload()
      await accountButton(page).waitFor()
      return page
    },
  }
}

/** Mia is a plain member, and Abe decides her requests. */
export async function companyInMarch(names = { member: 'Mia', approver: 'Abe' }) {
  const service = await sharedService()
  const { borrow } = liveInMarch(service)
  const owner = service.createAccount('Olga')
  const [mia, abe] = [service.createAccount(names.member), service.createAccount(names.approver)]
  const company = service.createCompany(owner.id, {
    name: 'Tidewater Yard',
    memberIds: [mia.id],
    approverIds: [abe.id],
  })

  async function calendarOf(account: TestAccount) {
    const { page } = await borrow(account)
    await openCalendar(page, 'Tidewater Yard')
    return page
  }
  return { service, owner, mia, abe, ...company, calendarOf }
}

export const leaveChip = (page: Page) => button(page, / — My time/)

export const timeCard = (page: Page, name: 'Sick' | 'Leave' | 'My requests') =>
  page.getByRole('region', { name, exact: true })

export const askSheet = (page: Page) => page.getByRole('dialog', { name: 'Ask for time off' })

/** From the open My time column. */
export async function fillLeave(page: Page, firstDay: number, lastDay = firstDay) {
  await button(page, 'Ask for time off').click()
  await askSheet(page).getByLabel('Kind of leave').selectOption({ label: 'Vacation' })
  await askSheet(page).getByLabel('First day').fill(companyDay(firstDay))
  await askSheet(page).getByLabel('Last day').fill(companyDay(lastDay))
}

/** In an open hours editor: adds the day, and gives it another end. */
export async function endDayAt(page: Page, day: number, end: string) {
  await page.getByLabel('Add a day').fill(companyDay(day))
  await button(page, 'Add').click()
  await page.getByLabel(`${companyDayLabel(day)} end`).fill(end)
}
