import { mkdir, open, readFile, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pathlessErrorText } from './pathless-error.ts'

export const OWNER_ONLY = 0o600

/** `unreadable` says nothing about the content: the file may be locked for a moment, and must be left alone. */
export type StateFileRead = { at: 'absent' } | { at: 'unreadable'; error: string } | { at: 'text'; text: string }

const temporaryOf = (path: string) => `${path}.tmp`

export async function readStateFile(path: string): Promise<StateFileRead> {
  try {
    return { at: 'text', text: await readFile(path, 'utf8') }
  } catch (error) {
    const isAbsent = error instanceof Error && 'code' in error && error.code === 'ENOENT'
    return isAbsent ? { at: 'absent' } : { at: 'unreadable', error: pathlessErrorText(error) }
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
  await rm(temporary, { force: true })
  const file = await open(temporary, 'wx', OWNER_ONLY)
  try {
    await file.writeFile(text)
    await file.sync()
  } finally {
    await file.close()
  }
  await rename(temporary, path)
}

/** Also removes what an interrupted write left. An absent file is no failure. */
export async function deleteStateFile(path: string): Promise<void> {
  await Promise.all([path, temporaryOf(path)].map((file) => rm(file, { force: true })))
}
