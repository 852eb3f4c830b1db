import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DAY_MS } from '../../shared/days.ts'
import { manualClock } from '../../shared/manual-clock.ts'
import { playedCopies } from '../files/test-copies.ts'
import { testFolder } from '../test-folder.ts'
import { createMediaStore } from './store.ts'

const BYTES = Buffer.from('abcdef')
const SHA = createHash('sha256').update(BYTES).digest('hex')
const announce = (mediaId: string) => [mediaId, 'file', 'received', 6, SHA]

function setUp(root = testFolder()) {
  const clock = manualClock(Date.now())
  const target = join(testFolder(), 'copy')
  const { desktop, copies } = playedCopies(target)
  const store = createMediaStore(root, copies, clock)
  onTestFinished(() => store.writes.closeAll())
  const names = (folder: string) => (existsSync(join(root, folder)) ? readdirSync(join(root, folder)) : [])
  function plant(path: string, ageMs = 0) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), 'abc')
    const seconds = (clock.now() - ageMs) / 1000
    utimesSync(join(root, path), seconds, seconds)
  }
  return { ...store, media: store.handlers, root, clock, target, desktop, names, plant }
}

test.each([
  [['../m', 'png', BYTES, 'own'], 'invalid media id/ext/origin'],
  [['m', 'bin', BYTES, 'own'], 'invalid media id/ext/origin'],
  [['m', 'png', BYTES, 'quarantine'], 'invalid media id/ext/origin'],
  [['m', 'png', 'abc', 'own'], 'expected binary chunk'],
  [['m', 'png', Buffer.of(), 'own'], 'media payload out of range'],
])('bad write %# is refused', async (args, message) => {
  await expect(setUp().media.write(...args)).rejects.toThrow(message)
})

test('an item is never seen half written, and only its owner can read it', async () => {
  const { media, root } = setUp()
  const writing = media.write('m', 'PNG', Buffer.alloc(8 * 2 ** 20), 'own')
  let seen = null
  while (!seen) seen = await media.read('m', 'png', 'received')
  await writing
  expect([seen.mime, seen.bytes.byteLength]).toEqual(['image/png', 8 * 2 ** 20])
  expect(['own', 'own/m.png'].map((path) => statSync(join(root, path)).mode & 0o077)).toEqual([0, 0])
})

test('an unsorted item moves to its side when it is read', async () => {
  const { media, names, plant } = setUp()
  plant('m.file')
  expect(await media.readRange('m', 'file', 'own', 1, 9)).toEqual(Uint8Array.of(98, 99))
  expect(names('own')).toEqual(['m.file'])
  await expect(media.readRange('m', 'file', 'own', 0, 8 * 2 ** 20 + 1)).rejects.toThrow('invalid range')
  expect(await media.readRange('other', 'file', 'own', -1, 0)).toBeNull()
})

test('an unsent copy can be read only from the quarantine, for a week', async () => {
  const { media, clock, names, plant, sweepQuarantine } = setUp()
  for (const path of ['received/m_1.png', 'own/m_1.png', 'received/m2.png', 'quarantine/stray']) plant(path)
  await media.unsent(['m_1', '../x'], true)
  await media.unsent(['m2'], 1)
  await sweepQuarantine()
  expect([names('own'), names('received'), names('quarantine')]).toEqual([[], [], [`${clock.now()}_m_1.png`]])
  expect([await media.has('m_1', 'png', 'received'), await media.export('m_1', 'png', '')]).toEqual([false, false])
  expect(await media.readQuarantined('m_1', 'PNG')).toEqual(Buffer.from('abc'))
  clock.advance(7 * DAY_MS)
  expect(await media.readQuarantined('m_1', 'png')).toBeNull()
  await sweepQuarantine()
  expect(names('quarantine')).toEqual([])
})

test('an unsent copy that is too large for a report goes at once', async () => {
  const { media, root, names, plant } = setUp()
  plant('received/m.file')
  truncateSync(join(root, 'received/m.file'), 32 * 2 ** 20 + 1)
  await media.unsent(['m'], true)
  expect(['received', 'quarantine'].flatMap(names)).toEqual([])
})

test('no write that is under way or comes later brings an unsent item back', async () => {
  const { media, clock, names } = setUp()
  const { id } = await media.writeResume(...announce('m'))
  const refused = expect(media.write('m', 'png', BYTES, 'received')).rejects.toThrow('media was unsent')
  await Promise.all([media.unsent(['m'], false), refused])
  await expect(media.writeAppend(id, BYTES)).rejects.toThrow('no such write')
  expect(['received', '.staging', '.direct-partial'].flatMap(names)).toEqual([])
  clock.advance(15 * 60_000)
  await expect(media.writeBegin(...announce('m'))).rejects.toThrow('media was unsent')
  await media.write('m', 'png', BYTES, 'received')
})

test.each([
  ['abc', 'media payload incomplete'],
  ['abcdeX', 'media hash mismatch'],
  ['abcdefg', 'media payload out of range'],
])('a streamed write of %s leaves nothing', async (text, message) => {
  const { media, names } = setUp()
  const id = await media.writeBegin(...announce('m'))
  await expect(media.writeAppend(id, Buffer.from(text)).then(() => media.writeFinish(id))).rejects.toThrow(message)
  expect(['received', '.staging'].flatMap(names)).toEqual([])
})

test('after a restart a partial goes on, and what was staged is gone', async () => {
  const before = setUp()
  await before.media.writeAppend((await before.media.writeResume(...announce('m'))).id, BYTES.subarray(0, 2))
  await before.writes.closeAll()
  before.plant('.staging/left.part')
  const { media, names } = setUp(before.root)
  const { id, offset } = await media.writeResume(...announce('m'))
  await media.writeAppend(id, BYTES.subarray(offset))
  await media.writeFinish(id)
  await media.write('p', 'png', BYTES, 'own')
  expect([offset, ...['received', '.staging', '.direct-partial'].flatMap(names)]).toEqual([2, 'm.file'])
})

test('a receive that begins while the same item is being filed leaves the whole item alone', async () => {
  const { media, root } = setUp()
  const anyFile = await open(import.meta.filename)
  await anyFile.close()
  const syncing = vi.spyOn(Object.getPrototypeOf(anyFile), 'sync').mockImplementationOnce(() => sleep(50))
  onTestFinished(() => syncing.mockRestore())
  const { id } = await media.writeResume(...announce('m'))
  await media.writeAppend(id, BYTES)
  const [, again] = await Promise.all([media.writeFinish(id), media.writeResume(...announce('m'))])
  await media.writeAppend(again.id, BYTES.subarray(0, 2))
  expect(statSync(join(root, 'received/m.file')).size).toBe(6)
})

test('the ninth write ends the one that was used longest ago', async () => {
  const { media, names } = setUp()
  const { id } = await media.writeResume(...announce('kept'))
  for (let more = 0; more < 8; more++) await media.writeBegin(...announce(`m${more}`))
  await expect(media.writeAppend(id, BYTES)).rejects.toThrow('no such write')
  expect(names('.direct-partial')).toEqual(['kept.part'])
})

test('at most sixteen partials are kept, and one of yesterday starts over', async () => {
  const { media, names, plant } = setUp()
  for (let age = 0; age < 16; age++) plant(`.direct-partial/m${age}.part`, age * 1000)
  plant('.direct-partial/old.part', DAY_MS + 1000)
  expect(await media.writeResume(...announce('old'))).toMatchObject({ offset: 0 })
  expect(names('.direct-partial')).toHaveLength(16)
  expect(names('.direct-partial')).not.toContain('m15.part')
})

test('clearing and cleaning up take only what they name', async () => {
  const { media, plant } = setUp()
  for (const path of ['own/a.png', 'received/b.png', 'c.png', 'quarantine/1_d.png']) plant(path, 2 * DAY_MS)
  for (const path of ['received/e.png', '.direct-partial/f.part']) plant(path)
  expect(await media.stats()).toMatchObject({ received: { count: 3 }, own: { count: 1 }, unsorted: { bytes: 3 } })
  expect([await media.cleanup(0), await media.cleanup(DAY_MS)].map(({ count }) => count)).toEqual([0, 1])
  expect(await media.clear('received')).toEqual({ count: 2, bytes: 9 })
  expect(await media.stats()).toMatchObject({ received: { count: 0 }, own: { count: 1 }, unsorted: { count: 0 } })
})

test('an export that fails is no cancelled one, and leaves the old file alone', async () => {
  const { media, desktop, target, plant } = setUp()
  plant('own/m.png')
  writeFileSync(target, 'the old file')
  desktop.askForPath
    .mockResolvedValueOnce(null)
    .mockImplementationOnce(() => media.delete('m', 'png').then(() => target))
  expect(await media.export('m', 'png', 'cat')).toBe(false)
  await expect(media.export('m', 'png', 'cat')).rejects.toThrow('export failed')
  expect([readdirSync(dirname(target)), statSync(target).size]).toEqual([['copy'], 12])
})
