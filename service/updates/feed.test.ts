/*
 * Publishes an Android app and follows its manifest to the file over HTTP.
 */
import { expect, test } from 'vitest'
import { scene } from '../testing/scene.ts'

test("the phone app's manifest is missing until one is published, and then leads to its file", async () => {
  const { service } = await scene()
  const manifest = () => fetch(`${service.httpUrl}/updates/android/latest.json`)
  expect((await manifest()).status).toBe(404)

  service.publishAndroidApp('1.2 beta', Buffer.from('the app'))
  const { apkUrl, ...rest } = JSON.parse(await (await manifest()).text())
  // 'the app' is seven bytes. The space in the version name also tests the encoded path.
  expect(rest).toEqual({ versionName: '1.2 beta', size: 7 })
  expect(await (await fetch(apkUrl)).text()).toBe('the app')
})
