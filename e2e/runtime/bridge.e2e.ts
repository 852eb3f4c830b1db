import type { Page } from 'playwright'
import { beforeAll, test } from 'vitest'
import { type Client, expect } from '../support/index.ts'
import { expectNote, invoke, startFixture } from './fixture.ts'

let client: Client
beforeAll(async () => {
  client = await startFixture()
})

test('sends, requests and pushes keep their order', async () => {
  const { sent, pushed } = await client.page.evaluate(async () => {
    const pushed: unknown[] = []
    fixture.on('pushed', (bytes) => pushed.push(bytes[0]))
    for (let n = 0; n < 2000; n++) fixture.send('number', n, new Uint8Array(n % 100 === 0 ? 500_000 : 1))
    const [sent] = await Promise.all([fixture.invoke('numbers'), fixture.invoke('push', 2000)])
    return { sent, pushed }
  })
  const counting = [...Array(2000).keys()]
  expect(sent).toEqual(counting)
  expect(pushed).toEqual(counting.map((n) => n % 256))
})

test('8 MiB go there and back unchanged, and 24 MB come as an answer', async () => {
  const seen = await client.page.evaluate(async () => {
    const there = new Uint8Array(8 * 2 ** 20).map((_, at) => at % 251)
    const back = new Uint8Array(await fixture.invoke<ArrayBuffer>('echo', there.buffer))
    const large = await fixture.invoke<Uint8Array>('bytes', 24e6)
    return [there.every((byte, at) => byte === back[at]), large.constructor.name, large.length, large.at(-1)]
  })
  expect(seen).toEqual([true, 'Uint8Array', 24e6, 7])
})

test("a handler's error reaches the bridge script as Electron words it", async () => {
  const message = await client.page.evaluate(() => fixture.invoke('fail').catch((error) => error.message))
  expect(message).toBe("Error invoking remote method 'fail': Error: Nö: “quoted”\nsecond line")
})

test('a member that the runtime lacks throws', async () => {
  await expect(invoke(client, 'lacking')).rejects.toThrow('has no BrowserWindow.setKiosk')
})

test('the page gets the exposed object and nothing of Node', async () => {
  const visible = await client.page.evaluate(() =>
    ['fixture', 'require', 'process', 'module', 'setup', 'preload'].filter((name) => name in window),
  )
  expect(visible).toEqual(['fixture'])
})

test('two windows talk through a port, also when one speaks before the other has loaded, and are told apart', async () => {
  const served = await startFixture({ args: ['--served'] })
  await invoke(served, 'popout')
  await expectNote(served, 'popout heard main 1,2')
  await expectNote(served, 'main heard popout 1,2')

  const popout = await served.otherPage('#popout')
  const whence = (page: Page) => page.evaluate(() => fixture.invoke('whence'))
  expect(await whence(served.page)).toEqual([true, true, 'fixture://page/page.html'])
  expect(await whence(popout)).toEqual([false, true, 'fixture://page/page.html#popout'])
})

test('an answer for a document that has gone never reaches the next one', async () => {
  const fresh = await startFixture()
  await fresh.page.evaluate(() => void fixture.invoke('late', 1000))
  await fresh.desk.crashPage()
  const page = await fresh.attach()
  const waited = await page.evaluate(async () => {
    const from = performance.now()
    await fixture.invoke('late', 1200)
    return performance.now() - from
  })
  expect(waited).toBeGreaterThan(1150)
})
