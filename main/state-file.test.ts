/*
 * Runs the state file functions on real folders, since modes, links and leftovers are what matters
 * here. Only `rm` and `rename` are made to fail, in the tests about held files, and the retries
 * then wait in real time.
 */
import { mkdirSync, readdirSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { deleteStateFile, readStateFile, writeStateFile } from './state-file.ts'
import { testFolder } from './test-folder.ts'

// With `spy` the real functions go on working, and a test replaces just the calls that should
// fail.
vi.mock('node:fs/promises', { spy: true })
// Drops rejections that a test has queued or set for good, so that none reaches the next test.
afterEach(() => void vi.resetAllMocks())

const failure = (code: string) => Object.assign(new Error(code), { code })

test('an absent file and an unreadable one are told apart', async () => {
  const dir = testFolder()
  expect(await readStateFile(join(dir, 'none.json'))).toEqual({ at: 'absent' })
  // Reading a folder as a file fails with a code other than ENOENT, so it doesn't count as absent.
  expect(await readStateFile(dir)).toMatchObject({ at: 'unreadable' })
})

test('why a file is unreadable can be told to the page', async () => {
  const dir = testFolder()
  // The link points to itself, so following it ends in ELOOP. The expected message names the bare
  // file, without its folder.
  symlinkSync('loop.json', join(dir, 'loop.json'))
  const read = await readStateFile(join(dir, 'loop.json'))
  expect(read).toEqual({ at: 'unreadable', error: expect.stringMatching(/^ELOOP.* 'loop.json'$/) })
})

test('what an interrupted write left neither opens the next file to others nor outlives a delete', async () => {
  const dir = testFolder()
  const path = join(dir, 'state.json')
  // Opened as it is, this leftover would keep mode 644, and the rename would carry that over to
  // the state file.
  writeFileSync(`${path}.tmp`, 'half', { mode: 0o644 })
  await writeStateFile(path, 'whole')
  expect(await readStateFile(path)).toEqual({ at: 'text', text: 'whole' })
  if (process.platform !== 'win32') expect(statSync(path).mode & 0o777).toBe(0o600)

  writeFileSync(`${path}.tmp`, 'half')
  await deleteStateFile(path)
  expect(readdirSync(dir)).toEqual([])
})

test('a write that fails leaves the old text', async () => {
  const path = join(testFolder(), 'state.json')
  await writeStateFile(path, 'old')
  // `rm` without `recursive` refuses a folder, so the write fails before it touches `state.json`.
  mkdirSync(`${path}.tmp`)
  await expect(writeStateFile(path, 'new')).rejects.toThrow()
  expect(await readStateFile(path)).toEqual({ at: 'text', text: 'old' })
})

test.each(['EPERM', 'EBUSY'])('a file that a scanner holds for a moment (%s) is written and deleted', async (code) => {
  const dir = testFolder()
  const path = join(dir, 'state.json')
  vi.mocked(rm).mockRejectedValueOnce(failure(code))
  // Two refusals cost waits of 10 and 20 ms; the third rename is the real one.
  vi.mocked(rename).mockRejectedValueOnce(failure(code)).mockRejectedValueOnce(failure(code))
  await writeStateFile(path, 'new')
  expect(await readStateFile(path)).toEqual({ at: 'text', text: 'new' })

  // Both paths are removed at once, and the first call, for the file itself, is the one refused.
  vi.mocked(rm).mockRejectedValueOnce(failure(code))
  await deleteStateFile(path)
  expect(readdirSync(dir)).toEqual([])
})

test('a file that stays held fails the write in the end', async () => {
  // Six waits allow seven attempts, and the error of the seventh reaches the caller.
  vi.mocked(rename).mockRejectedValue(failure('EBUSY'))
  await expect(writeStateFile(join(testFolder(), 'state.json'), 'new')).rejects.toThrow('EBUSY')
})
