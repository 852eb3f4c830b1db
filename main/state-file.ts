import { mkdir, open, readFile, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { isRecord } from '../shared/json.ts'
import { pathlessErrorText } from './pathless-error.ts'

export const OWNER_ONLY = 0o600

/** `unreadable` says nothing about the content: the file may be locked for a moment, and must be left alone. */
type StateFileRead = { at: 'absent' } | { at: 'unreadable'; error: string } | { at: 'text'; text: string }

/** What Windows reports while a virus scanner or the indexer has the file open. */
const HELD_CODES = ['EPERM', 'EBUSY', 'EACCES']
/** 630 ms in all, so that several held files in a row still fit into the 3 s that quitting waits. */
const RETRY_WAITS_MS = [10, 20, 40, 80, 160, 320]

const temporaryOf = (path: string) => `${path}.tmp`

export const codeOf = (error: unknown) => (isRecord(error) ? String(error.code) : '')

export async function retryWhileHeld<Result>(attempt: () => Promise<Result>): Promise<Result> {
  for (const waitMs of RETRY_WAITS_MS) {
    try {
      return await attempt()
    } catch (error) {
      if (!HELD_CODES.includes(codeOf(error))) throw error
      await sleep(waitMs)
    }
  }
  return attempt()
}

const remove = (path: string) => retryWhileHeld(() => rm(path, { force: true }))

export async function readStateFile(path: string): Promise<StateFileRead> {
  try {
    return { at: 'text', text: await readFile(path, 'utf8') }
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? { at: 'absent' } : { at: 'unreadable', error: pathlessErrorText(error) }
  }
}

/**
 * Whenever the process dies, the file holds the old text or the new one. Fails when it can't be written.
 * The caller keeps writes to one path from overlapping.
 */
export async function writeStateFile(path: string, text: string): Promise<void> {
  const temporary = temporaryOf(path)
  await mkdir(dirname(path), { recursive: true })
  // A leftover would keep its own permissions.
  await remove(temporary)
  const file = await retryWhileHeld(() => open(temporary, 'wx', OWNER_ONLY))
  try {
    await file.writeFile(text)
    await file.sync()
  } finally {
    await file.close()
  }
  await retryWhileHeld(() => rename(temporary, path))
}

/** Also removes what an interrupted write left. An absent file is no failure. */
export async function deleteStateFile(path: string): Promise<void> {
  await Promise.all([path, temporaryOf(path)].map(remove))
}
