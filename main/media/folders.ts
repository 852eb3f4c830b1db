import { mkdir, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { MediaTally } from '../../bridge/records.ts'
import { remove, statOf } from '../files/disk.ts'

/** The store holds plaintext, so its folders are the user's alone. */
const OWNER_ONLY_FOLDER = 0o700

/** One after the other, a store of many thousand items would take minutes to clear. */
const FILES_AT_ONCE = 32

const MEDIA_STORE_DIRS = {
  own: 'own',
  received: 'received',
  /** Items from before the split into own and received. Never written. */
  unsorted: '',
  quarantine: 'quarantine',
  staging: '.staging',
  partials: '.direct-partial',
}

type Folder = keyof typeof MEDIA_STORE_DIRS

interface FoundFile {
  path: string
  size: number
  modifiedAt: number
}

export const tallyOf = (files: readonly FoundFile[]): MediaTally => ({
  count: files.length,
  bytes: files.reduce((sum, { size }) => sum + size, 0),
})

async function forAll<Item, Result>(items: readonly Item[], step: (item: Item) => Promise<Result>): Promise<Result[]> {
  const results: Result[] = []
  for (let at = 0; at < items.length; at += FILES_AT_ONCE) {
    results.push(...(await Promise.all(items.slice(at, at + FILES_AT_ONCE).map(step))))
  }
  return results
}

/** Counts only the files that did go. */
export async function removeAll(files: readonly FoundFile[]): Promise<MediaTally> {
  const gone = await forAll(files, ({ path }) => remove(path))
  return tallyOf(files.filter((_, at) => gone[at]))
}

export type Folders = ReturnType<typeof foldersAt>

export function foldersAt(root: string) {
  const pathOf = (folder: Folder, name = '') => join(root, MEDIA_STORE_DIRS[folder], name)

  /** A folder that can't be listed is empty. */
  const namesIn = (folder: Folder): Promise<string[]> => readdir(pathOf(folder)).catch(() => [])

  /** The path of a file to come. Folders are made only when something is put there. */
  async function placeFor(folder: Folder, name: string): Promise<string> {
    await mkdir(pathOf(folder), { recursive: true, mode: OWNER_ONLY_FOLDER })
    return pathOf(folder, name)
  }

  /** The regular files directly in these folders. */
  async function filesIn(...folders: Folder[]): Promise<FoundFile[]> {
    const names = await Promise.all(folders.map(namesIn))
    const paths = folders.flatMap((folder, at) => names[at]?.map((name) => pathOf(folder, name)) ?? [])
    const found = await forAll(paths, async (path) => ({ path, status: await statOf(path) }))
    return found.flatMap(({ path, status }) =>
      status?.isFile() ? [{ path, size: status.size, modifiedAt: status.mtimeMs }] : [],
    )
  }

  return { pathOf, namesIn, placeFor, filesIn }
}
