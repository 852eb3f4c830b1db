import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { testFolder } from '../test-folder.ts'
import { createHashSessions } from './hash-sessions.ts'
import { createReceipts } from './receipts.ts'
import { exportTarget } from './saved-copies.ts'
import { Saves } from './saves.ts'
import { playedCopies } from './test-copies.ts'

const sha = (text: string) => createHash('sha256').update(text).digest('hex')

function setUp() {
  const [folder, clock] = [testFolder(), manualClock()]
  const [target, receiptsFile] = [join(folder, 'plan.pdf'), join(testFolder(), 'receipts.json')]
  const { desktop, copies } = playedCopies(target)
  const saves = new Saves(copies, createReceipts(receiptsFile, clock), clock)
  onTestFinished(() => saves.closeAll())
  const grant = async () => (await saves.choose('plan.pdf'))?.id
  async function writing(text: string) {
    const id = await grant()
    expect(await saves.open(id, true)).toBe(0)
    await saves.append(id, Buffer.from(text))
    return id
  }
  const restarted = () => createReceipts(receiptsFile, clock)
  return { folder, target, clock, desktop, copies, saves, grant, writing, receiptsFile, restarted }
}

test.each([
  ['photo', 'image/jpeg', 'photo.jpeg'],
  ['photo.png', 'image/jpeg', 'photo.png'],
  ['photo.hta', 'image/png', 'photo.hta.png'],
  ['../../x', undefined, '_.._x'],
  [' . .', undefined, 'received-file'],
  [7, 'image/gif', 'received-file.gif'],
  ['a'.repeat(300), 'image/webp', `${'a'.repeat(195)}.webp`],
  [`a.${'b'.repeat(300)}`, undefined, `a.${'b'.repeat(198)}`],
])('%j of the type %s is offered as %j', (name, mime, suggested) => {
  expect(exportTarget(name, mime)).toBe(suggested)
})

test('a save goes on where it stopped, and is found again after a restart', async () => {
  const { folder, target, desktop, saves, grant, writing, restarted } = setUp()
  const id = await writing('abc')
  await saves.abort(id, false)
  expect(await saves.open(id, true)).toBe(3)
  await saves.append(id, Buffer.from('def'))
  expect(await saves.hash(id)).toBe(sha('abcdef'))
  await saves.finalize(id, 't1')
  expect([readdirSync(folder), readFileSync(target, 'utf8')]).toEqual([['plan.pdf'], 'abcdef'])
  expect(await restarted().find('t1')).toBe(target)
  await expect(saves.open(id, true)).rejects.toThrow('unknown save target')
  await grant()
  expect(desktop.askForPath.mock.calls.flat()).toEqual(['plan.pdf', target])
})

test('a save goes on only after what its last attempt still writes', async () => {
  const { saves, writing } = setUp()
  const id = await writing('')
  const slowly = saves.append(id, Buffer.alloc(32 * 2 ** 20))
  void saves.abort(id, false)
  expect(await saves.open(id, true)).toBe(32 * 2 ** 20)
  await slowly
})

test("two saves to one target touch neither each other's bytes nor another program's part file", async () => {
  const { folder, target, saves, writing } = setUp()
  writeFileSync(`${target}.part`, 'theirs')
  const [one, two] = [await writing('one'), await writing('two')]
  await saves.abort(one, true)
  await saves.finalize(two, undefined)
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual(['two', 'theirs'])
})

test('a save replaces the file that was there when its place was picked, and none that came since', async () => {
  const { folder, target, saves, writing, restarted } = setUp()
  writeFileSync(target, 'the old file')
  const ids = [await writing('one'), await writing('two')]
  await Promise.all(ids.map((id, at) => saves.finalize(id, `t${at}`)))
  expect(readdirSync(folder)).toEqual(['plan (1).pdf', 'plan.pdf'])
  const saved = [await restarted().find('t0'), await restarted().find('t1')]
  expect(saved.map((path) => path && readFileSync(path, 'utf8'))).toEqual(['one', 'two'])
})

test('a double click opens one save dialog', async () => {
  const { desktop, grant } = setUp()
  expect(await Promise.all([grant(), grant()])).toEqual([expect.any(String), undefined])
  expect(desktop.askForPath).toHaveBeenCalledOnce()
})

test('a save that fails at its last step leaves the old file', async () => {
  const { folder, target, saves, writing } = setUp()
  const id = await writing('new')
  for (const part of readdirSync(folder)) rmSync(join(folder, part))
  writeFileSync(target, 'old')
  await expect(saves.finalize(id, 't1')).rejects.toEqual(new Error('commit save target failed'))
  expect(readFileSync(target, 'utf8')).toBe('old')
})

test('a full disk is told in words, and the save goes on once there is room', async () => {
  const { target, saves, writing } = setUp()
  const id = await writing('abc')
  const anyFile = await open(import.meta.filename)
  await anyFile.close()
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  for (const step of ['writeFile', 'sync']) {
    const failing = vi.spyOn(Object.getPrototypeOf(anyFile), step).mockRejectedValueOnce(full)
    onTestFinished(() => failing.mockRestore())
  }
  await expect(saves.append(id, Buffer.from('def'))).rejects.toThrow(/^the disk is full$/)
  await expect(saves.finalize(id, 't1')).rejects.toThrow(/^the disk is full$/)
  expect(await saves.open(id, true)).toBe(3)
  await saves.append(id, Buffer.from('def'))
  await saves.finalize(id, 't1')
  expect(readFileSync(target, 'utf8')).toBe('abcdef')
})

test('a save that is dropped while it opens leaves nothing', async () => {
  const { folder, saves, grant } = setUp()
  const id = await grant()
  const refused = expect(saves.open(id, false)).rejects.toThrow('save target cancelled')
  await Promise.all([saves.abort(id, true), refused])
  expect(readdirSync(folder)).toEqual([])
})

test('a save that is given up while its whole file gets to its place is kept', async () => {
  const { folder, target, saves, writing, restarted } = setUp()
  const id = await writing('whole')
  await Promise.all([saves.finalize(id, 't1'), saves.abort(id, false), saves.abort(id, true)])
  expect([readdirSync(folder), readFileSync(target, 'utf8')]).toEqual([['plan.pdf'], 'whole'])
  expect(await restarted().find('t1')).toBe(target)
})

test('at the end, a file that is whole still gets to its place, and a half one goes', async () => {
  const { folder, target, saves, writing, restarted } = setUp()
  const whole = await writing('whole')
  await writing('ha')
  const finalized = saves.finalize(whole, 't1')
  expect(saves.isBusy()).toBe(true)
  await saves.closeAll()
  expect([readdirSync(folder), saves.isBusy()]).toEqual([['plan.pdf'], false])
  expect(await restarted().find('t1')).toBe(target)
  await finalized
})

test('a quit takes what is half copied with it', async () => {
  const { folder, target, copies, receiptsFile } = setUp()
  writeFileSync(receiptsFile, 'a file to copy')
  const ended = expect(copies.copyTo(receiptsFile, { path: target, replaces: null })).rejects.toThrow('aborted')
  expect(copies.isCopying()).toBe(true)
  await copies.endCopies()
  expect([readdirSync(folder), copies.isCopying()]).toEqual([[], false])
  await ended
})

test('an idle grant goes with its bytes, and one that is being written stays', async () => {
  const { folder, clock, saves, grant, writing } = setUp()
  const [idle, busy] = [await writing('a'), await writing('b')]
  await saves.abort(idle, false)
  clock.advance(3_600_001)
  await grant()
  await expect(saves.hash(idle)).rejects.toThrow('unknown save target')
  expect([await saves.hash(busy), readdirSync(folder).length]).toEqual([sha('b'), 1])
})

test('a receipt goes when its file was deleted, and stays while its drive is away', async () => {
  const { folder, receiptsFile, restarted } = setUp()
  mkdirSync(join(folder, 'here'))
  const receipt = (transferId: string, at: number) => ({ transferId, path: join(folder, transferId, 'x'), at })
  const items = [receipt('here', 1), null, receipt('../bad', 2), receipt('away', 3), receipt('here', 4)]
  writeFileSync(receiptsFile, JSON.stringify({ v: 1, items }))
  const receipts = restarted()
  expect(await receipts.ids()).toEqual(['away', 'here'])
  expect([await receipts.find('here'), await receipts.find('away')]).toEqual([null, null])
  expect(await restarted().ids()).toEqual(['away'])
})

test('the seventeenth hashing ends the one that was fed longest ago', () => {
  const hashes = createHashSessions(manualClock())
  const [fed, starved] = Array.from({ length: 16 }, hashes.begin)
  hashes.feed(fed, Buffer.from('abc'))
  hashes.begin()
  expect(() => hashes.feed(fed, 'abc')).toThrow('expected binary chunk')
  expect(hashes.end(fed)).toBe(sha('abc'))
  expect(() => hashes.end(starved)).toThrow('unknown hash session')
})
