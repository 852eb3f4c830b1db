import type { Page } from 'playwright'
import { test } from 'vitest'
import { EMOJIS } from '../../shared/emoji/catalogue.ts'
import { ANIMATED_EMOJI, animatedEmojiStopFrame, twemojiFilename } from '../../shared/emoji/files.ts'
import { applySkinTone, SKIN_TONES } from '../../shared/emoji/skin-tones.ts'
import { barriersOn } from '../support/accessibility.ts'
import {
  atHome,
  conversationRow,
  expect,
  newFriendOf,
  openStatusEditor,
  startService,
  startSignedIn,
  statusEditor,
  submitMessage,
} from '../support/index.ts'

async function pressKeys(page: Page, ...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key)
}

async function openPicker(page: Page) {
  await openStatusEditor(page)
  await pressKeys(page, 'Shift+Tab', 'Enter')
  await expect(page.getByRole('textbox', { name: 'Search emoji' })).toBeFocused()
}

test('a status emoji is picked by keyboard alone, in a skin tone that survives a restart', async () => {
  const service = await startService()
  const client = await startSignedIn(service, service.createAccount('Ada'))
  await openPicker(client.page)
  await pressKeys(client.page, 'Tab', 'Enter')
  await expect(client.page.getByRole('menuitemradio', { name: 'Default' })).toBeFocused()
  await pressKeys(client.page, 'ArrowUp', 'Enter')
  await expect(client.page.getByRole('button', { name: 'Skin tone: Dark' })).toBeFocused()

  const page = await client.restart()
  await openPicker(page)
  expect(await barriersOn(page)).toEqual([])
  await page.keyboard.type('wave')
  await pressKeys(page, 'ArrowDown', 'Enter')
  const chosen = statusEditor(page).getByRole('button', { name: 'Change emoji' })
  await expect(chosen).toBeFocused()
  await expect(chosen.getByAltText('👋🏿')).toBeVisible()
})

test('the page can load the picture of every emoji in every tone, and every animation', async () => {
  const { page } = await atHome('Ada')
  const forms = EMOJIS.flatMap(({ char }) => SKIN_TONES.map((_, tone) => applySkinTone(char, tone)))
  const names = [...new Set(forms.map(twemojiFilename))]
  const unloadable = await page.evaluate(async (names) => {
    const failed: string[] = []
    const loadRest = async () => {
      for (let name = names.pop(); name; name = names.pop()) {
        const image = Object.assign(new Image(), { src: `./twemoji/${name}.png` })
        await image.decode().catch(() => failed.push(image.src))
      }
    }
    await Promise.all(Array.from({ length: 32 }, loadRest))
    return failed
  }, names)
  expect(names.length).toBeGreaterThan(3000)
  expect(unloadable).toEqual([])

  const texts = await page.evaluate(
    (names) => Promise.all(names.map((name) => palvorin.emoji.readAnim(name))),
    [...ANIMATED_EMOJI],
  )
  expect(texts.filter((text) => !text || animatedEmojiStopFrame(JSON.parse(text)) === 0)).toEqual([])
})

test('an emoji in a message plays under the pointer, and stands still under reduced motion', async () => {
  const { service, self, page } = await atHome('Ada')
  service.post(newFriendOf(service, self, 'Bea').id, self.id, 'Ahoy 👋🏽')
  await conversationRow(page, 'Bea').click()
  const emoji = page.locator('.md-content .emoji-anim')
  await emoji.hover()
  const pose = () => emoji.locator('g:has(> image)').getAttribute('transform')
  const first = await pose()
  await expect.poll(pose).not.toBe(first)

  await page.emulateMedia({ reducedMotion: 'reduce' })
  await expect(emoji.getByAltText('👋🏽')).toBeVisible()
  await expect(emoji.locator('svg')).toHaveCount(0)
  await page.emulateMedia({ reducedMotion: null })
  await expect(emoji.locator('svg')).toBeVisible()
})

test('a die that is sent shows the roll of the service, in place of its emoji', async () => {
  const { service, self, page } = await atHome('Ada')
  const bea = newFriendOf(service, self, 'Bea')
  service.post(bea.id, self.id, 'Your turn')
  await conversationRow(page, 'Bea').click()
  await submitMessage(page, '🎲')
  const roll = page.getByRole('img', { name: /^dice roll/ })
  await expect(roll.locator('[data-face]')).toHaveCount(6)
  await expect(roll).toHaveAccessibleName(`dice roll, result ${service.thread(bea.id, self.id)[1]?.dice?.value}`)
  await expect(page.locator('.md-content')).toHaveText(['Your turn'])
})
