/*
 * Photographs Bea's page of a conversation between two people, after showEveryKind has filled it
 * from both pages. The pictures in it are painted by sunset on a canvas in the browser, so the
 * test needs no image files.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { adaAndBea, photograph, showEveryKind } from '../support/index.ts'

async function sunset(page: Page, sky: string) {
  // The callback runs in the browser: the colour has to go in as an argument, and the pixels come
  // back as base64 text.
  const base64 = await page.evaluate((sky) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 800 })
    const surface = canvas.getContext('2d')
    if (!surface) throw new Error('no drawing surface')
    const shapes = {
      [sky]: 'M0 0h1200v800H0z',
      '#fff3d6': 'M450 500a170 170 0 0 1 340 0',
      '#1d4e6b': 'M0 500h1200v300H0z',
    }
    // The shapes are painted in the order written, and the sky has to be first because it covers
    // the whole canvas.
    for (const [fillStyle, path] of Object.entries(shapes)) Object.assign(surface, { fillStyle }).fill(new Path2D(path))
    return canvas.toDataURL().replace(/^.*,/, '')
  }, sky)
  return { name: `${sky}.png`, mimeType: 'image/png', buffer: Buffer.from(base64, 'base64') }
}

test('a conversation with pictures, a file, a voice note and the tray', async () => {
  const { borrowAda, borrowBea } = await adaAndBea()
  const [adas, { page }] = [await borrowAda(), await borrowBea()]
  await showEveryKind(adas.page, page, await Promise.all(['salmon', 'skyblue', 'plum'].map((sky) => sunset(page, sky))))
  await photograph(page, 'media-thread')
})
