import { test } from 'vitest'
import { openKit, photograph } from '../support/index.ts'

test('albums, cards and notes in every state, the gallery, the lightbox and the recorder', async () => {
  const open = await openKit('attachments')
  for (const [section, last] of [
    ['albums', 'Open image'],
    ['pictures', 'Save Tide'],
    ['cards', 'Play Video message'],
  ] as const) {
    const page = await open(section)
    await page.getByRole('button', { name: last }).last().waitFor()
    await photograph(page, `attachments-${section}`)
  }

  const gallery = await open('gallery')
  await gallery.getByRole('button', { name: 'Media gallery' }).click()
  await gallery.getByRole('button', { name: 'Open image' }).last().waitFor()
  await photograph(gallery, 'attachments-gallery')
  await gallery.getByRole('button', { name: 'Open image' }).nth(3).click()
  await gallery.getByRole('button', { name: 'Next image' }).waitFor()
  await photograph(gallery, 'attachments-lightbox')
  await gallery.getByRole('button', { name: 'Next image' }).click({ clickCount: 2 })
  await photograph(gallery, 'attachments-lightbox-expired')

  const page = await open('recorder')
  await page.getByRole('button', { name: 'Record a voice note' }).hover()
  await page.mouse.down()
  await page.getByText(/^0:(0[4-9]|[1-5]\d)$/).waitFor()
  await photograph(page, 'attachments-recording-voice')
  await page.mouse.up()
  await page.getByRole('button', { name: 'Record a video note' }).click()
  await page.getByText(/^0:(0[4-9]|[1-5]\d) \/ 1:00$/).waitFor()
  await photograph(page, 'attachments-recording-video')
  await page.getByRole('button', { name: 'Send video note' }).click()
  await page.getByRole('button', { name: 'Play Video message' }).waitFor()
  await page.getByRole('slider').click()
  await page.getByRole('button', { name: 'Pause Voice message' }).click()
  await photograph(page, 'attachments-notes')
  await page.getByRole('button', { name: 'Play Video message' }).click()
  await page.getByRole('button', { name: 'Pause Video message' }).waitFor()
  await photograph(page, 'attachments-note-with-sound')
})
