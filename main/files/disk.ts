// Small steps on the disk that the media store and saved files share.
import { createHash, type Hash } from 'node:crypto'
import { createReadStream, type Stats } from 'node:fs'
import { type FileHandle, rename, rm, stat } from 'node:fs/promises'
import { retryWhileHeld } from '../state-file.ts'

const HASH_READ_BYTES = 2 ** 20

export const succeeds = (step: Promise<unknown>): Promise<boolean> =>
  step.then(
    () => true,
    () => false,
  )

export const statOf = (path: string): Promise<Stats | null> => stat(path).catch(() => null)

export const isFile = async (path: string): Promise<boolean> => (await statOf(path))?.isFile() === true

/** Returns whether it is gone. Never fails: what stays is tried again by the next clean-up. */
export const remove = (path: string): Promise<boolean> =>
  succeeds(retryWhileHeld(() => rm(path, { force: true, recursive: true })))

/** Takes the place of whatever file is at `to`, in one step. */
export const move = (from: string, to: string): Promise<void> => retryWhileHeld(() => rename(from, to))

export const closeQuietly = (handle: FileHandle | undefined): Promise<boolean> =>
  succeeds(Promise.resolve(handle?.close()))

/** A hash that has taken the file's content, and can take more. */
export async function hashOfFile(path: string): Promise<Hash> {
  const hash = createHash('sha256')
  for await (const chunk of createReadStream(path, { highWaterMark: HASH_READ_BYTES })) hash.update(chunk)
  return hash
}
