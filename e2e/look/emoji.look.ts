/*
 * Photographs the emoji: every game's results and the picker in a popover from the kit, then the
 * picker inside the status editor of a signed-in person. The picker is one page carried from state
 * to state, so each step starts from what the last one left open.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { atHome, expect, openKit, openStatusEditor, photograph } from '../support/index.ts'

/**
 * Waits for the images, which would otherwise be missing from some pictures. A failed image counts
 * as complete too, so it can't hold up the wait.
 */
async function photographLoaded(page: Page, name: string) {
  await page.waitForFunction(() => [...document.images].every((image) => image.complete))
  await photograph(page, name)
}

test('the games, and the picker in a popover', async () => {
  const open = await openKit('emoji')
  const games = await open('games')
  await expect(games.getByText('Strike!')).toBeVisible()
  await photographLoaded(games, 'emoji-games')

  const page = await open('picker')
  // `exact` keeps 'wink' from matching longer names, and `first` copes with an emoji listed more
  // than once.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await press('Emoji')
  for (const name of ['joy', 'wink', 'heart_eyes']) await press(name)
  await page.keyboard.press('Escape')
  // Opened again after three picks, so the picture shows a picker that has been used.
  await press('Emoji')
  await page.keyboard.press('ArrowDown')
  await photographLoaded(page, 'emoji-picker')

  await press('People & body')
  await press('Skin tone: Default')
  await page.getByRole('menuitemradio', { name: 'Medium-dark' }).click()
  // The button is named after the chosen tone, so finding it under the new name also proves that
  // the choice was taken.
  await press('Skin tone: Medium-dark')
  await photographLoaded(page, 'emoji-picker-tones')

  await page.keyboard.press('Escape')
  await page.getByRole('textbox').fill('nothing of that name')
  await photographLoaded(page, 'emoji-picker-empty')
})

test('the picker in the status editor', async () => {
  const { page } = await atHome('Mirel')
  await openStatusEditor(page)
  await page.getByRole('button', { name: 'Pick an emoji' }).click()
  await expect(page.getByRole('button', { name: 'grinning', exact: true })).toBeVisible()
  await photographLoaded(page, 'emoji-status')
  await page.getByRole('button', { name: 'sunglasses' }).click()
  await photographLoaded(page, 'emoji-status-picked')
})
