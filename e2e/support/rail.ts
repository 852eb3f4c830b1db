import type { Page } from 'playwright'
import { button } from './controls.ts'
import { expect } from './expect.ts'
import { conversationRow } from './friends.ts'

export const communityRail = (page: Page) =>
  page.getByRole('navigation', { name: 'Communities and unread direct messages' })

/** By the start of its name, which goes on to tell what is unread. */
export const railIcon = (page: Page, name: string) =>
  communityRail(page).getByRole('button', { name: new RegExp(`^${name}(,|$)`) })

export const backButton = (page: Page, place: string) => button(page, `Back to ${place}`)

export const openRowMenu = (page: Page, name: string) => conversationRow(page, name).click({ button: 'right' })

export const expectOpen = (page: Page, name: string) =>
  expect(conversationRow(page, name)).toHaveAttribute('aria-current', 'page')
