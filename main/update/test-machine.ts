// A machine with an installed copy and a feed, for the tests of updating. Its files are real.
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { stringify } from 'yaml'
import type { UpdateStatus } from '../../bridge/records.ts'
import { manualClock } from '../../shared/manual-clock.ts'
import { newUpdateKey, signRelease } from '../../shared/update-signing.ts'
import { logTo } from '../log.ts'
import { testFolder } from '../test-folder.ts'
import type { UpdateHost } from './host.ts'
import { createUpdater } from './updater.ts'

export const MINUTE = 60_000
const key = newUpdateKey()

export const systemError = (code: string) => Object.assign(new Error(`spawn ${code}`), { code })

export function testMachine() {
  const userDataDir = testFolder()
  const clock = manualClock()
  const feed = new Map<string, string>()
  const logged: string[] = []
  logTo({ append: (line) => logged.push(line), tail: () => '' })
  const consoleWarnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => consoleWarnings.mockRestore())
  const fetch = vi.fn<UpdateHost['fetch']>(async (url) => {
    const body = feed.get(url.slice(url.lastIndexOf('/') + 1))
    return new Response(body, { status: body === undefined ? 404 : 200 })
  })
  const startDetached = vi.fn<UpdateHost['startDetached']>(async () => {})

  function publish(version: string, { signedWith = key.secretKey, served = `installer ${version}` } = {}) {
    const file = `Setup-${version}.exe`
    const manifest = signRelease({ version, file, installer: Buffer.from(`installer ${version}`) }, signedWith)
    feed.set(file, served).set('latest.yml', stringify(manifest))
  }

  /** One run of the program, up to the moment before it decides about an install at launch. */
  function launch(changes: Partial<UpdateHost> = {}) {
    const pushes: UpdateStatus[] = []
    const quit = vi.fn()
    const updater = createUpdater({
      ...{ userDataDir, clock, fetch, startDetached, quit },
      ...{ version: '1.0.0', exe: 'Palvorin.exe', argv: [], trustedKeys: [key.publicKey] },
      copyKind: () => 'installed',
      idleSeconds: () => 0,
      hasFocus: () => false,
      push: (status) => pushes.push(status),
      ...changes,
    })
    onTestFinished(updater.teardown)
    /** What the page has heard since this was last asked. */
    const heard = () => pushes.splice(0).map((status) => Object.values(status).join(' '))
    return { ...updater, quit, heard }
  }

  /** A run that has staged 2.0.0. */
  async function staged(changes: Partial<UpdateHost> = {}) {
    publish('2.0.0')
    const run = launch(changes)
    run.setup()
    await run.runCheck()
    run.heard()
    return run
  }

  const path = (...parts: string[]) => join(userDataDir, ...parts)
  const generations = () => (existsSync(path('verified-update')) ? readdirSync(path('verified-update')) : [])
  const installer = path('verified-update', '1', 'Setup-2.0.0.exe')
  return { clock, feed, fetch, startDetached, logged, publish, launch, staged, path, generations, installer }
}
