// What a long day leaves behind in the page: messages, pictures and calls, round after round.
import { test } from 'vitest'
import {
  albumSender,
  callBea,
  conversationRow,
  expect,
  hangUp,
  messageList,
  printFigure,
  twoCallers,
} from '../support/index.ts'

const ROUNDS = 20
const WARM_UP_ROUNDS = 5
const MESSAGES = 100

/** What an ended call must not leave behind, by Chromium's names. Any leak is at least one for each round. */
const COUNTED = {
  listeners: 'JSEventListeners',
  connections: 'RTCPeerConnections',
}

/** Runs in the page. */
async function picture() {
  const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
  const grain = new ImageData(crypto.getRandomValues(new Uint8ClampedArray(64 * 64 * 4)), 64)
  canvas.getContext('2d')?.drawImage(await createImageBitmap(grain), 0, 0, 640, 480)
  return canvas.toDataURL('image/jpeg', 0.8).replace(/^.*,/, '')
}

test('messages, pictures and calls', async () => {
  const { service, ada, bea, a, b } = await twoCallers()
  const { page } = a
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const sendAlbum = await albumSender(service, bea, ada)
  let sent = 0

  async function heldAfter(rounds: number) {
    for (let round = 0; round < rounds; round++) {
      await callBea(a, b)
      await hangUp(a)
      await hangUp(b)
      await conversationRow(page, 'Bea').click()
      for (let count = 0; count < MESSAGES; count++) service.post(bea.id, ada.id, `Message **${++sent}**`)
      const buffer = Buffer.from(await page.evaluate(picture), 'base64')
      await sendAlbum([{ name: `${sent}.jpg`, mimeType: 'image/jpeg', buffer }])
      await expect(messageList(page).getByText(`Message ${sent}`, { exact: true })).toBeVisible()
    }
    await session.send('HeapProfiler.collectGarbage')
    const { usedSize, backingStorageSize } = await session.send('Runtime.getHeapUsage')
    const { metrics } = await session.send('Performance.getMetrics')
    const count = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN
    return { bytes: usedSize + backingStorageSize, count }
  }

  const before = await heldAfter(WARM_UP_ROUNDS)
  const after = await heldAfter(ROUNDS)
  const messages = ROUNDS * MESSAGES
  printFigure(
    `Growth over ${ROUNDS} calls and pictures, ${messages} messages`,
    (after.bytes - before.bytes) / 2 ** 20,
    'MiB',
  )
  printFigure('  nodes', after.count('Nodes') - before.count('Nodes'), '')
  for (const [name, metric] of Object.entries(COUNTED))
    printFigure(`  ${name}`, after.count(metric) - before.count(metric), '', ROUNDS - 1)
}, 900_000)
