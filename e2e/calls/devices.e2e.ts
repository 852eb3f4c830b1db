// Microphone, camera and loudness between whole clients, as the other person gets them.
import type { Page } from 'playwright'
import { test } from 'vitest'
import { SK } from '../../src/ground/prefs/keys.ts'
import {
  button,
  callBea,
  callTile,
  endCapture,
  expect,
  expectMediaFrom,
  expectPicture,
  expectSilence,
  friendsEntry,
  hangUp,
  heardTones,
  miniView,
  openCaptures,
  paintCaptures,
  pressInCall,
  pressInRing,
  toasts,
  twoCallers,
} from '../support/index.ts'

const TONE = { hz: 700, level: 0.2 }
const TALK_KEY = { accelerator: 'F8', vk: 119, label: 'F8' }

const playTone = (page: Page) =>
  page.evaluate(({ hz, level }) => {
    const context = new AudioContext()
    const oscillator = new OscillatorNode(context, { frequency: hz })
    const microphone = context.createMediaStreamDestination()
    oscillator.connect(new GainNode(context, { gain: level })).connect(microphone)
    oscillator.start()
    navigator.mediaDevices.getUserMedia = async () => microphone.stream
  }, TONE)

test('a friend at 150 % is heard at 150 %, also in a minimised call, whose corner is remembered', async () => {
  const { a, b } = await twoCallers({ [SK.prefs]: { nsMode: 'off' } })
  const percent = async () => Math.round((10 * ((await heardTones(b.page, [TONE.hz]))[0] ?? 0)) / TONE.level) * 10
  await playTone(a.page)
  await callBea(a, b)
  await expect.poll(percent).toBe(100)

  await callTile(b.page, 'Ada').click({ button: 'right' })
  await b.page.getByRole('slider', { name: 'Voice' }).fill('1.5')
  await b.page.keyboard.press('Escape')
  await friendsEntry(b.page).click()
  await miniView(b.page).hover()
  await expect.poll(percent).toBe(150)

  await button(b.page, 'Move mini view up').click()
  await hangUp(a)
  await b.restart()
  await button(b.page, 'Call Ada').click()
  await pressInRing(a.page)
  await expect(callTile(b.page, 'Ada')).toBeVisible()
  await friendsEntry(b.page).click()
  await expect(button(b.page, 'Move mini view down')).toBeAttached()
})

test('a microphone that ends is reopened; a camera that ends is off, and said so once', async () => {
  const { a, b } = await twoCallers()
  await paintCaptures(a.page, { camera: 'red' })
  await callBea(a, b)
  await pressInCall(a.page, 'Turn on camera')
  await expectPicture(callTile(b.page, 'Ada'), 'red')
  await expectMediaFrom(b.page, 1, 'audio')

  await endCapture(a.page, 'video')
  await expect(toasts(a.page).getByText('Your camera disconnected — turned it off.')).toHaveCount(1)
  await expect(button(a.page, 'Turn on camera')).toBeVisible()
  await expect(callTile(b.page, 'Ada').locator('video')).toBeHidden()
  await expect(callTile(b.page, 'Ada').locator('.avatar')).toBeVisible()

  // From a silence, so that what is heard afterwards can only come from the new track.
  await pressInCall(a.page, 'Mute microphone')
  await endCapture(a.page, 'audio')
  await expect(toasts(a.page).getByText(/^Your microphone (dropped out|disconnected)/)).toBeVisible()
  await expectSilence(b.page)
  await pressInCall(a.page, 'Unmute microphone')
  await expectMediaFrom(b.page, 1, 'audio')
  expect(await openCaptures(a.page)).toEqual(['audio'])
})

test('push to talk is heard only while its key is down, and someone without a microphone still hears it', async () => {
  const { a, b } = await twoCallers({ [SK.keybinds]: { inputMode: 'ptt', bindings: { pushToTalk: TALK_KEY } } })
  await b.page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('No device', 'NotFoundError'))
  })
  await callBea(a, b)
  await expect(b.page.getByText("No microphone found — others won't hear you")).toBeVisible()
  await a.desk.blurWindow()
  await expectSilence(b.page)
  await a.desk.holdKey(TALK_KEY.vk, true)
  await expectMediaFrom(b.page, 1, 'audio')
  await a.desk.holdKey(TALK_KEY.vk, false)
  await expectSilence(b.page)
})
