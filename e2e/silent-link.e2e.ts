/*
 * Swallows one person's link without closing it, suspends and resumes that computer, and expects a
 * new hello well before pings alone would reveal the loss, with nothing typed meanwhile lost or
 * left waiting.
 */
import { test } from 'vitest'
import { adaAndBea, expect, messagesOnScreen, waitingRows, writeMessage } from './support/index.ts'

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
  // The service stored the post while the first message was still stuck on the dead link, so the
  // post leads on both screens.
  const said = ['Are you there?', 'Closing the lid.', 'Awake again.']
  for (const { page } of [sleeper, reader]) await expect(messagesOnScreen(page)).toHaveText(said)
  await expect(waitingRows(sleeper.page)).toHaveCount(0)
})
