import { beforeAll, test } from 'vitest'
import { audit, barriersOn } from '../support/accessibility.ts'
import { atEnd, expect, kitSections, openKit } from '../support/index.ts'

let openSection: Awaited<ReturnType<typeof openKit>>

beforeAll(async () => {
  openSection = await openKit()
})

test('the check itself finds a nameless button, and faint words on a gradient', async () => {
  const page = await openSection('controls')
  atEnd(() => page.close())
  await page.getByRole('button', { name: 'Primary' }).evaluate((button) => {
    button.style.color = 'silver'
    button.after(document.createElement('button'))
  })
  const barriers = (await barriersOn(page)).join('\n')
  expect(barriers).toContain('button-name')
  expect(barriers).toContain('“Primary” has a contrast of 2.')
})

test('no barriers in the UI kit', async () => {
  const { barriers, examine } = audit()
  for await (const { section, page } of kitSections(openSection)) await examine(page, section)
  expect(barriers).toEqual([])
})

test('nothing moves for someone who asked for less motion', async () => {
  const page = await openSection('controls')
  atEnd(() => page.close())
  const moving = () => page.evaluate(() => document.getAnimations().length)
  await expect.poll(moving).toBeGreaterThan(0)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await expect.poll(moving).toBe(0)
})
