import type { Page } from 'playwright'
import { todayKey } from '../../shared/days.ts'
import { addCalendarDays, weekdayOfDayKey } from '../../shared/time/calendar-days.ts'
import { openCommunity, openCommunitySettings } from './communities.ts'
import { button } from './controls.ts'
import { settingsTab } from './settings.ts'

export const thisLeaveYear = () => todayKey().slice(0, 4)

/** A Monday of this year, so many weeks after the first in June. */
export function mondayInJune(week = 0): string {
  const first = `${thisLeaveYear()}-06-01`
  return addCalendarDays(first, ((8 - weekdayOfDayKey(first)) % 7) + 7 * week)
}

export async function openLeavePane(page: Page, communityName: string) {
  await openCommunity(page, communityName)
  await openCommunitySettings(page)
  await settingsTab(page, 'Leave').click()
  await page.getByRole('table').waitFor()
}

/** From the open community settings. Returns the dialog. */
export async function openContracts(page: Page, name: string) {
  await settingsTab(page, 'Org chart').click()
  await button(page, new RegExp(`^${name}.s contract`)).click()
  return page.getByRole('dialog', { name: `Working schedule — ${name}` })
}
