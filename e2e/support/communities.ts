import type { Page } from 'playwright'
import { expect } from './expect.ts'
import { railIcon } from './rail.ts'
import { settingsTab } from './settings.ts'

export const channelList = (page: Page) => page.getByRole('navigation', { name: 'Channels' })

/** The rows of the text channels, in their order. */
export const channelRows = (page: Page) =>
  channelList(page).getByRole('list', { name: 'Text channels' }).locator('.row')

export const channelRow = (page: Page, name: string) =>
  channelRows(page).filter({ has: page.getByText(name, { exact: true }) })

export const channelView = (page: Page, name: string) =>
  page.getByRole('region', { name: `Channel #${name}`, exact: true })

export const memberList = (page: Page) => page.getByRole('region', { name: 'Community members and bots' })

export const memberRow = (page: Page, name: string) =>
  memberList(page).getByRole('button', { name: new RegExp(`^${name}[,.]`) })

export const joinDialog = (page: Page) => page.getByRole('dialog', { name: 'Join a community' })

export async function addCommunity(page: Page, way: 'Create a community' | 'Join with a code') {
  await railIcon(page, 'Add a community').click()
  await page.getByRole('menuitem', { name: way }).click()
}

export async function lookUpInvite(page: Page, codeOrLink: string) {
  await page.getByRole('textbox', { name: 'Invite code or link' }).fill(codeOrLink)
  await page.keyboard.press('Enter')
}

export async function openCommunity(page: Page, name: string) {
  await railIcon(page, name).click()
  await expect(channelList(page)).toBeVisible()
}

export async function openChannel(page: Page, name: string) {
  await channelRow(page, name).click()
  await expect(channelView(page, name)).toBeVisible()
}

/** Opens the member's menu and chooses these entries, one after the other. */
export async function manageMember(page: Page, name: string, ...entries: string[]) {
  await memberRow(page, name).hover()
  await memberList(page)
    .getByRole('button', { name: `Manage ${name}` })
    .click()
  for (const entry of entries) await page.getByRole('menuitem', { name: entry }).click()
}

/** Opens the settings of the open community at Overview, which takes the right to manage it. */
export async function openCommunitySettings(page: Page) {
  await page.getByRole('button', { name: 'Community options' }).click()
  await page.getByRole('menuitem', { name: 'Community settings' }).click()
  await expect(page.getByRole('textbox', { name: 'Community name' })).toBeVisible()
}

export async function openCommunityPane(page: Page, name: string) {
  await openCommunitySettings(page)
  await settingsTab(page, name).click()
}
