/*
 * Takes update checks from the feed to the staged installer on a test machine, whose feed, clock
 * and log the tests control. A launch is one run of the program, and several launches can share a
 * machine's disk. What the page is told is read through `heard()`, which gives only what came
 * since it was last read, so the order of these readings matters.
 */
import { readFileSync, rmSync, statSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { httpOriginOf, PRODUCTION_SERVER_URL, RELAY_SERVER_URL } from '../../shared/server.ts'
import { newUpdateKey } from '../../shared/update-signing.ts'
import type { UpdateHost } from './host.ts'
import { MINUTE, testMachine } from './test-machine.ts'

const manifestAt = (server: string) => `${httpOriginOf(server)}/updates/latest.yml`

/**
 * Stands for a server that takes the request and falls silent: it settles only when the signal
 * aborts, with the signal's reason.
 */
const neverAnswer: UpdateHost['fetch'] = (_url, { signal }) =>
  new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)))

test('a release is staged once, and a newer one takes its place', async () => {
  const machine = testMachine()
  machine.publish('2.0.0')
  const run = machine.launch()
  // The second call joins the check that the first began, so each message comes once.
  await Promise.all([run.runCheck(), run.runCheck()])
  expect(run.heard()).toEqual(['downloading 2.0.0', 'downloading 2.0.0 100', 'downloaded 2.0.0'])
  expect(readFileSync(machine.installer, 'utf8')).toBe('installer 2.0.0')

  await run.runCheck()
  // The staged version and digest match the manifest, so the check only repeats that the update is
  // ready and makes no new copy.
  expect([run.heard(), machine.generations()]).toEqual([['downloaded 2.0.0'], ['1']])

  machine.publish('2.1.0')
  await run.runCheck()
  // The copy in generation 1 is pruned once generation 2 is staged.
  expect([run.heard().at(-1), machine.generations()]).toEqual(['downloaded 2.1.0', ['2']])
})

test('the next start stages the same release without downloading it again', async () => {
  const machine = testMachine()
  await machine.staged()
  // With the installer gone from the feed, a download would fail. The release can then come only
  // from the cached download, which outlives the wiping of staged copies at a start.
  machine.feed.delete('Setup-2.0.0.exe')
  const run = machine.launch()
  run.setup()
  await run.runCheck()
  expect(run.heard()).toEqual(['downloaded 2.0.0'])
})

// The version is compared before the signature, so these end quietly. The beta counts as older
// than 1.0.0 itself.
test.each(['0.9.0', '1.0.0', '1.0.0-beta.2'])('a properly signed %s is no update of 1.0.0', async (version) => {
  const machine = testMachine()
  machine.publish(version)
  const run = machine.launch()
  await run.runCheck()
  expect([run.heard(), machine.generations()]).toEqual([[], []])
})

test("a stranger's release is never downloaded, is logged once, and hides no update that is ready", async () => {
  const machine = testMachine()
  const run = await machine.staged()
  // The signature is well made, but its key isn't among those this copy trusts.
  machine.publish('3.0.0', { signedWith: newUpdateKey().secretKey })
  await run.runCheck()
  await run.runCheck()
  const ready = 'downloaded 2.0.0'
  // The second check meets the same manifest and says "unchanged" instead of the reason. After
  // each refusal the staged 2.0.0 is announced again, so the page ends on what it can install.
  expect(run.heard()).toEqual(['unverified 3.0.0 unknown-key', ready, 'unverified 3.0.0 unchanged', ready])
  expect(machine.logged.filter((line) => line.includes('REFUSED'))).toHaveLength(1)
  // The installer's name holds its version, so a request for it would show up here.
  expect(machine.fetch.mock.calls.join()).not.toContain('3.0.0')
})

test('a changed download is refused, and fetched anew at the next check', async () => {
  const machine = testMachine()
  // Both texts are 15 bytes long, so the size agrees and only the hash can tell them apart.
  machine.publish('2.0.0', { served: 'installer 2.0.1' })
  const run = machine.launch()
  await run.runCheck()
  expect([run.heard().at(-1), machine.generations()]).toEqual(['unverified 2.0.0 hash-mismatch', []])
  expect(await run.restart()).toEqual({ ok: false, code: 'not-ready' })

  machine.publish('2.0.0')
  // The refused bytes are still in the cache, but they fail the hash again and are overwritten by
  // a new download.
  await run.runCheck()
  expect(run.heard().at(-1)).toBe('downloaded 2.0.0')
})

test("an endless download doesn't fill the disk", async () => {
  const machine = testMachine()
  machine.publish('2.0.0')
  const endless = new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(10)) })
  // Answers are used up in order: the manifest first, then the body without an end.
  machine.fetch.mockResolvedValueOnce(new Response(machine.feed.get('latest.yml')))
  machine.fetch.mockResolvedValueOnce(new Response(endless))
  const run = machine.launch()
  await run.runCheck()
  expect(run.heard().at(-1)).toBe('unverified 2.0.0 hash-mismatch')
  // The signed size is 15 bytes. The first chunk makes 10, the second 20, and reading stops there
  // because a chunk is written before the total is compared.
  expect(statSync(machine.path('update-cache', 'installer.download')).size).toBe(20)
})

// The first parses to a plain string, the second has a line break inside its version, and the
// third isn't valid YAML.
test.each(['<html>Sign in to this network', 'version: "2.0.0\\nforged log line"', 'a: ['])(
  'a feed that answers %j is an error, after which a staged update is announced while its file is there',
  async (manifest) => {
    const machine = testMachine()
    const run = await machine.staged()
    machine.feed.set('latest.yml', manifest)
    await run.runCheck()
    // Without its file the staged update is no longer ready, so the second error stands alone.
    rmSync(machine.installer)
    await run.runCheck()
    const error = 'error latest.yml describes no release'
    expect(run.heard()).toEqual([error, 'downloaded 2.0.0', error])
  },
)

test('a feed that falls silent is given up, and asked again a quarter of an hour later', async () => {
  const machine = testMachine()
  machine.publish('2.0.0')
  machine.fetch.mockImplementationOnce(neverAnswer)
  const run = machine.launch()
  run.setup()
  await vi.waitFor(() => expect(machine.fetch).toHaveBeenCalled())
  machine.clock.advance(MINUTE)
  // Joins the check that is just failing. A check of its own would get the feed's real answer, as
  // only the first fetch is silent.
  await run.runCheck()
  expect(run.heard()).toEqual(['error latest.yml stopped arriving'])
  // With the minute before, this makes fifteen since the setup. The rest is real disk work, hence
  // the longer wait.
  machine.clock.advance(14 * MINUTE)
  await vi.waitFor(() => expect(run.heard()).toContain('downloaded 2.0.0'), 5000)
})

test('behind the relay, the check of the unreachable production feed gives way', async () => {
  const machine = testMachine()
  machine.publish('2.0.0')
  machine.fetch.mockImplementationOnce(neverAnswer)
  const run = machine.launch()
  run.setup()
  await vi.waitFor(() => expect(machine.fetch).toHaveBeenCalled())
  // The relay has another feed address, so the hanging check is aborted rather than joined. An
  // aborted check reports no error, which is why the page hears only the download.
  run.setServer(RELAY_SERVER_URL)
  await run.runCheck()
  expect(run.heard()).toEqual(['downloading 2.0.0', 'downloading 2.0.0 100', 'downloaded 2.0.0'])

  // A server that isn't an official one carries no feed, so the production feed is asked instead.
  run.setServer('wss://somebody.example.org')
  await run.runCheck()
  const asked = machine.fetch.mock.calls.map(([url]) => url).filter((url) => url.endsWith('.yml'))
  expect(asked).toEqual([PRODUCTION_SERVER_URL, RELAY_SERVER_URL, PRODUCTION_SERVER_URL].map(manifestAt))
})

test('the page gets one check a minute, feed changes included', async () => {
  const machine = testMachine()
  const run = machine.launch()
  run.setServer(RELAY_SERVER_URL)
  // The change of server has used up this minute's check: 59,999 ms later the page is still
  // refused, and 1 ms more lets one request through.
  machine.clock.advance(MINUTE - 1)
  expect(run.requestCheck()).toEqual({ checked: false, reason: 'throttled' })
  machine.clock.advance(1)
  expect([run.requestCheck().checked, run.requestCheck().checked]).toEqual([true, false])
  await run.runCheck()
  expect(machine.logged.at(-1)).toContain('update check failed: the feed answered 404')
})

test.each([
  ['stray', 'not-installed'],
  ['development', 'not-packaged'],
] as const)('a %s copy never asks the feed', async (kind, reason) => {
  const machine = testMachine()
  const run = machine.launch({ copyKind: () => kind })
  run.setup()
  run.setServer(RELAY_SERVER_URL)
  expect(run.requestCheck()).toEqual({ checked: false, reason })
  // Gives work that was already begun a turn to reach the feed, so that the empty list of calls
  // means something.
  await new Promise(setImmediate)
  expect([machine.fetch.mock.calls, machine.clock.pendingTimers()]).toEqual([[], 0])
})
