/*
 * Photographs the composer twice over: in a real conversation with a reply under way, and in a kit
 * page that shows awkward texts and the lists for mentions and commands.
 */
import { test } from 'vitest'
import { button, composer, expect, openKit, photograph, pressOnMessage, suggestions } from '../support/index.ts'
import { ANSWER, mirelWithFriends, openIlvo } from '../support/scenes.ts'

test('writing a reply', async () => {
  const { page } = await mirelWithFriends()
  await openIlvo(page)
  await pressOnMessage(page, ANSWER, 'Reply')
  await button(page, 'Formatting').click()
  // Stops in the middle of an emoji's name, so that the suggestions are open in the picture.
  await composer(page).pressSequentially('Thursday, **08:40**, and bring your :glo')
  await expect(suggestions(page).first()).toBeVisible()
  await photograph(page, 'composer-writing')
})

test('awkward texts, the lists and the bar of a command', async () => {
  const page = await (await openKit('composer'))()
  const field = page.getByLabel('Message #harbour')
  await field.waitFor()
  await photograph(page, 'composer-texts')
  // `fill` replaces the whole text, so no list needs closing before the next.
  for (const [name, text] of Object.entries({ mentions: '@', commands: '/', choices: '/tide ' })) {
    await field.fill(text)
    await expect(suggestions(page).first()).toBeVisible()
    await photograph(page, `composer-${name}`)
  }
  await field.fill('/ro')
  await field.press('Enter')
  // Typed key by key, because `fill` would wipe out the command just picked.
  await field.pressSequentially('600 for the last bun')
  await photograph(page, 'composer-command-bar')
})
