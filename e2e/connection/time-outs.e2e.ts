// Reconnecting. These tests mostly wait for a real clock.
import { test } from 'vitest'
import { adaAndBea, expect, messagesOnScreen, reconnectingBanner, waitingRows, writeMessage } from '../support/index.ts'

const PAUSES_MS = [1000, 2000, 4000, 8000, 16_000, 30_000]
const EARLY_MS = 50
const LATE_MS = 1900 // room for a busy machine, and too little for a last pause of 32 s

test('a refusing server is tried after 1, 2, 4, 8, 16 and 30 s', async () => {
  const { service, startAda } = await adaAndBea()
  const { page } = await startAda()
  const { tries } = service.faults.refuseConnections()
  const droppedAt = Date.now()
  service.faults.drop()
  await expect(reconnectingBanner(page)).toBeVisible()
  await expect.poll(() => tries.length, { timeout: 90_000 }).toBe(PAUSES_MS.length)

  const pauses = tries.map((at, index) => at - (tries[index - 1] ?? droppedAt))
  const nameOf = (pause: number, index: number) => {
    const meant = PAUSES_MS[index] ?? 0
    return pause > meant - EARLY_MS && pause < meant + LATE_MS ? meant : pause
  }
  expect(pauses.map(nameOf)).toEqual(PAUSES_MS)
})

const NEW_SOCKET_WITHIN_MS = 15_000 // the pings alone would take more than a minute to notice

test('a wake finds the link dead, and what was typed meanwhile arrives over a new one', async () => {
  const { service, ada, bea, startAda, startBea } = await adaAndBea()
  const [sleeper, reader] = await Promise.all([startAda(), startBea()])
  const hellos = () => service.faults.received({ who: ada.id, type: 'hello' }).length
  const before = hellos()

  service.faults.blackHole(ada.id)
  await writeMessage(sleeper.page, 'Closing the lid.')
  await sleeper.desk.suspend()
  service.post(bea.id, ada.id, 'Are you there?')
  expect(hellos()).toBe(before)

  await sleeper.desk.resume()
  await Promise.all([
    expect.poll(hellos, { timeout: NEW_SOCKET_WITHIN_MS }).toBe(before + 1),
    writeMessage(sleeper.page, 'Awake again.'),
  ])
  const said = ['Are you there?', 'Closing the lid.', 'Awake again.']
  for (const { page } of [sleeper, reader]) await expect(messagesOnScreen(page)).toHaveText(said)
  await expect(waitingRows(sleeper.page)).toHaveCount(0)
})
