// The service as a process of its own, ended without warning.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'rolldown'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { BUILD_SETTINGS } from '../shared/build-settings.ts'
import type { ServerFrame } from '../shared/frames/index.ts'
import { startService } from './index.ts'
import { helloWith, openClient } from './testing/client.ts'
import { dataFolder } from './testing/data-folder.ts'
import { scene } from './testing/scene.ts'

// The first test runs one process after another, ten rounds in all, which can take far longer than
// Vitest's default limit.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 60_000 })

const KILLS = 10
const SENDS_IN_FLIGHT = 20

/**
 * Made when the module loads, because `bundle` is derived from it; `afterAll` removes the folder
 * with its content.
 */
const bundleDir = mkdtempSync(join(tmpdir(), 'palvorin-service-bundle-'))
const bundle = join(bundleDir, 'service.mjs')

beforeAll(async () => {
  // Node runs the result directly from the temporary folder, so it has to be a single file, and
  // `__BUILD_SETTINGS__` has to be replaced with its JSON text here.
  await build({
    input: join(import.meta.dirname, 'main.ts'),
    platform: 'node',
    transform: { define: { __BUILD_SETTINGS__: JSON.stringify(BUILD_SETTINGS) } },
    output: { file: bundle, codeSplitting: false },
  })
})
afterAll(() => rmSync(bundleDir, { recursive: true }))

/** A data folder in which Ada and Ben are friends and Ada is signed in. */
async function seededFolder() {
  const folder = dataFolder()
  const { service, ada, ben, clock } = await scene({ dataDir: folder.dataDir })
  // Comes before the sign-in, so that the token is issued at the real present time.
  clock.jump(Date.now() - clock.now())
  const { token } = service.signIn(ada.id)
  // Has to finish before a child process opens the same folder, since closing rewrites the
  // journal.
  await service.close()
  return { ...folder, ada, ben, token }
}

async function startProcess(dataDir: string) {
  const child = spawn(process.execPath, [bundle, '--data', dataDir], { stdio: ['ignore', 'pipe', 'ignore'] })
  // Subscribed at once, so that an early exit isn't missed. The code is null when a signal ended
  // the process.
  const exited = once(child, 'exit').then(([code]) => code)
  const kill = () => {
    child.kill('SIGKILL')
    return exited
  }
  onTestFinished(kill)
  // If the process ends before it prints anything, `output` is the exit code, the pattern finds no
  // address, and the error below shows that code.
  const output = await Promise.race([once(child.stdout, 'data'), exited])
  const url = /ws:\S+/.exec(String(output))?.[0]
  if (!url) throw new Error(`the service didn't start: ${output}`)
  return { url, kill, exited }
}

/** Keeps the service busy with sends, and kills it after a random number of echoes. Returns the echoed ids. */
async function sendUntilKilled(dataDir: string, token: string, toUserId: string): Promise<string[]> {
  const { url, kill, exited } = await startProcess(dataDir)
  // From 1 to 60, so a round can't end before at least one message was echoed.
  const killAfter = 1 + Math.floor(Math.random() * 60)
  const echoed: string[] = []
  const socket = new WebSocket(url)
  const closed = new Promise((resolve) => socket.once('close', resolve))
  // Each body takes 6000 bytes in UTF-8, two for each character.
  const sendOne = () => socket.send(JSON.stringify({ type: 'dm-send', toUserId, body: 'é'.repeat(3000) }))
  // The kill may reset the connection; the close follows.
  socket.on('error', () => {})
  socket.on('message', (data) => {
    const frame: ServerFrame = JSON.parse(String(data))
    if (frame.type !== 'dm') return
    // `push` returns the new length, so the kill happens once. Echoes that still arrive afterwards
    // are counted too, because the service had already sent them.
    if (echoed.push(frame.message.id) === killAfter) kill()
    sendOne()
  })
  await once(socket, 'open')
  socket.send(JSON.stringify(helloWith(token)))
  for (let count = 0; count < SENDS_IN_FLIGHT; count++) sendOne()
  // Waiting for the close collects the last echoes; waiting for the exit keeps two processes from
  // using the folder at once.
  await Promise.all([closed, exited])
  return echoed
}

test('killed at random moments of a stream of sends, the service has every message that it echoed', async () => {
  const { dataDir, ada, ben, token } = await seededFolder()
  const echoed: string[] = []
  // Every round starts on the folder as the previous kill left it, so recovery is tested again and
  // again.
  for (let round = 0; round < KILLS; round++) echoed.push(...(await sendUntilKilled(dataDir, token, ben.id)))

  const service = await startService({ dataDir })
  onTestFinished(service.close)
  const stored = service.thread(ada.id, ben.id).map(({ id }) => id)
  expect(echoed.length).toBeGreaterThanOrEqual(KILLS)
  // Stored messages without an echo are allowed. The echoed ones must all be there, once each and
  // in the order of their echoes.
  expect(stored.filter((id) => echoed.includes(id))).toEqual(echoed)
})

test('after a kill, a token that was issued works and a token that was signed out doesn’t', async () => {
  const { dataDir, ada, token } = await seededFolder()
  const { url, kill } = await startProcess(dataDir)
  const post = (path: string, body: object) =>
    fetch(url.replace('ws', 'http') + path, { method: 'POST', body: JSON.stringify(body) })
  const issued = JSON.parse(await (await post('/auth/login', ada)).text())
  await post('/auth/logout', { token })
  // Both answers have arrived by now; only answered requests are expected to survive.
  await kill()

  const client = await openClient((await startProcess(dataDir)).url)
  client.send(helloWith(token))
  expect(await client.take()).toEqual([{ type: 'auth-failed', reason: 'invalid' }])
  client.send(helloWith(issued.token))
  expect(await client.takeOnly('auth-ok')).toHaveLength(1)
})

test('a request that can’t be written is not answered, and the service ends', async () => {
  const { dataDir, file, token } = await seededFolder()
  const { url, exited } = await startProcess(dataDir)
  // The process has already loaded the folder, so it is the writing of the logout that fails, not
  // the start.
  rmSync(file)
  const logout = fetch(`${url.replace('ws', 'http')}/auth/logout`, { method: 'POST', body: JSON.stringify({ token }) })
  await expect(logout).rejects.toThrow()
  // A process ended by a signal would give null, so 1 shows that it ended by itself.
  expect(await exited).toBe(1)
})
