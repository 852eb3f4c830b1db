// The noise engine in the built page, under its content policy, as the other person hears it.
import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  answerRing,
  borrowCaller,
  expect,
  expectMediaFrom,
  newFriendOf,
  openSettings,
  sharedService,
} from '../support/index.ts'

declare const watched: { connections: RTCPeerConnection[] }

/** From now on every microphone of this page hisses. */
const hiss = (page: Page) =>
  page.evaluate(() => {
    const context = new AudioContext()
    const buffer = context.createBuffer(1, 2 * context.sampleRate, context.sampleRate)
    buffer.copyToChannel(
      Float32Array.from({ length: buffer.length }, () => 0.3 * (Math.random() - 0.5)),
      0,
    )
    const source = new AudioBufferSourceNode(context, { buffer, loop: true })
    source.start()
    navigator.mediaDevices.getUserMedia = async () => {
      const microphone = context.createMediaStreamDestination()
      source.connect(microphone)
      return microphone.stream
    }
  })

const heardLevel = (page: Page) =>
  page.evaluate(async () => {
    const report = await watched.connections.at(-1)?.getStats()
    return [...(report?.values() ?? [])].find(({ type, kind }) => type === 'inbound-rtp' && kind === 'audio')
      ?.audioLevel
  })

test('noise reaches the other person in "Off", and more than 20 dB lower in "Strong"', async () => {
  const service = await sharedService()
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')
  const [a, b] = [await borrowCaller(service, ada), await borrowCaller(service, bea)]
  await hiss(a.page)
  await openSettings(a.page, 'Calls')
  await a.page.getByRole('radio', { name: 'Off', exact: true }).check()
  await a.page.keyboard.press('Escape')
  await a.page.getByRole('button', { name: 'Call Bea', exact: true }).click()
  await answerRing(service, b, ada)
  await expectMediaFrom(b.page, 1, 'audio')
  await expect.poll(() => heardLevel(b.page)).toBeGreaterThan(0.1)

  await openSettings(a.page, 'Calls')
  await a.page.getByRole('radio', { name: 'Strong' }).check()
  await expect.poll(() => heardLevel(b.page)).toBeLessThan(0.01)
  await expect(a.page.getByText('Noise suppression could not start')).toBeHidden()

  await a.page.getByRole('radio', { name: 'Off', exact: true }).check()
  await expect.poll(() => heardLevel(b.page)).toBeGreaterThan(0.1)
})
