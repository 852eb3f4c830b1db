// The noise engine in the built page, under its content policy, as the other person hears it.
import { test } from 'vitest'
import {
  borrowCaller,
  chooseNoiseSuppression,
  expect,
  expectMediaFrom,
  heardLevel,
  hiss,
  newFriendOf,
  pressInRing,
  sharedService,
} from '../support/index.ts'

test('noise reaches the other person in "Off", and more than 20 dB lower in "Strong"', async () => {
  const service = await sharedService()
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')
  const [a, b] = [await borrowCaller(service, ada), await borrowCaller(service, bea)]
  await hiss(a.page)
  await chooseNoiseSuppression(a.page, 'Off')
  await a.page.keyboard.press('Escape')
  await a.page.getByRole('button', { name: 'Call Bea', exact: true }).click()
  await pressInRing(b.page)
  await expectMediaFrom(b.page, 1, 'audio')
  await expect.poll(() => heardLevel(b.page)).toBeGreaterThan(0.1)

  await chooseNoiseSuppression(a.page, 'Strong')
  await expect.poll(() => heardLevel(b.page)).toBeLessThan(0.01)
  await expect(a.page.getByText('Noise suppression could not start')).toBeHidden()

  await chooseNoiseSuppression(a.page, 'Off')
  await expect.poll(() => heardLevel(b.page)).toBeGreaterThan(0.1)
})
