import jsQR from 'jsqr'
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { helloWith, openClient } from '../../service/testing/client.ts'
import { atEnd, atHome, button, expect, mainWindow, openSettings, settingRow } from '../support/index.ts'

/** What a camera reads from the picture on the screen. */
async function scan(picture: Locator): Promise<string> {
  const png = [...(await picture.screenshot())]
  const { pixels, width, height } = await picture.evaluate(async (_, png) => {
    const image = await createImageBitmap(new Blob([new Uint8Array(png)]))
    const { width, height } = image
    const canvas = new OffscreenCanvas(width, height).getContext('2d')
    canvas?.drawImage(image, 0, 0)
    return { pixels: [...(canvas?.getImageData(0, 0, width, height).data ?? [])], width, height }
  }, png)
  return jsQR(Uint8ClampedArray.from(pixels), width, height)?.data ?? 'unreadable'
}

test('a phone signs in with the code on the screen, and "Sign out" on its row ends its connection', async () => {
  const { service, self, client, page } = await atHome('Ada')
  service.publishAndroidApp('2.1', new Uint8Array(1536))
  await openSettings(page, 'Devices & sign-in')
  await expect(settingRow(page, 'devices.sessions')).toContainText('Can open your pictures since today')
  const download = await scan(page.getByRole('img', { name: 'QR code linking to the app download' }))
  expect((await (await fetch(download)).arrayBuffer()).byteLength).toBe(1536)

  const { url, code } = JSON.parse(await scan(page.getByRole('img', { name: 'QR code to sign in on your phone' })))
  const isProtected = async () => (await mainWindow(client))?.contentProtected
  expect(await isProtected()).toBe(true)
  const login = service.redeemLinkCode(code)
  const phone = await openClient(url)
  atEnd(phone.close)
  phone.send(helloWith(login?.token, { platform: 'android' }))
  expect(await phone.takeOnly('auth-ok')).toMatchObject([{ self: { id: self.id } }])
  await expect(page.getByText('Your phone is signed in.')).toBeVisible()
  expect(service.redeemLinkCode(code)).toBeUndefined()
  await expect.poll(isProtected).toBe(false)

  await button(page, 'Sign out Android phone').click()
  await expect(page.getByText('You’re not signed in anywhere else.')).toBeVisible()
  expect(await phone.takeOnly('rejected')).toEqual([{ type: 'rejected', reason: 'session-revoked' }])
  phone.send(helloWith(login?.token))
  expect(await phone.take()).toMatchObject([{ type: 'auth-failed' }])
})
