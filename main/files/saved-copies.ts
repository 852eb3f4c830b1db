// The rules for every file that leaves the program for a place that the person picks.
import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { open, writeFile } from 'node:fs/promises'
import { basename, dirname, join, parse } from 'node:path'
import { stripNameInvisible, viewableFileName } from '../../shared/media/file-names.ts'
import { extForMime } from '../../shared/media/store-names.ts'
import { cutText } from '../../shared/text.ts'
import { createChain } from '../session/chain.ts'
import { move, remove, statOf, succeeds } from './disk.ts'

const MAX_EXPORT_NAME_LEN = 200
/** Short enough that a part file's name fits into 255 bytes in any script. */
const MAX_PART_STEM_LEN = 80
const ZONE_INTERNET = '[ZoneTransfer]\r\nZoneId=3\r\n'

export interface SaveDesktop {
  /** The system's save dialog. Null when it is cancelled, or when there is no window to hold it. */
  askForPath(defaultPath: string): Promise<string | null>
  showInFolder(path: string): void
  platform: NodeJS.Platform
}

/** Where the person wants a copy, and the file there that they agreed to replace. */
export interface SavePlace {
  path: string
  replaces: string | null
}

/** Tells a file from another one at the same path. Null when there is none. */
async function fileAt(path: string): Promise<string | null> {
  const status = await statOf(path)
  return status && `${status.size}/${status.mtimeMs}`
}

async function freePathBeside(path: string): Promise<string> {
  const { dir, name, ext } = parse(path)
  for (let copy = 1; ; copy++) {
    const free = join(dir, `${name} (${copy})${ext}`)
    if (!(await statOf(free))) return free
  }
}

const cleanStem = (name: string) =>
  stripNameInvisible(name)
    .replace(/[/\\]/g, '_')
    .replace(/^\.+/, '')
    .replace(/(?<![.\s])[.\s]+$/, '')
    .trim() || 'received-file'

function withExtension(stem: string, mime: string): string {
  const ext = extForMime(mime)
  return ext === 'bin' ? stem : viewableFileName(stem, ext)
}

/** The name that the save dialog suggests. A long one keeps its extension. */
export function exportTarget(given: unknown, mime = ''): string {
  const name = withExtension(cleanStem(typeof given === 'string' ? given : ''), mime)
  if (name.length <= MAX_EXPORT_NAME_LEN) return name
  const dot = name.lastIndexOf('.')
  const tail = dot > 0 && name.length - dot < MAX_EXPORT_NAME_LEN ? name.slice(dot) : ''
  return cutText(name, MAX_EXPORT_NAME_LEN - tail.length) + tail
}

/** Beside the target, so that a rename can put it in place; unique, so that it is nobody else's file. */
export const partPathBeside = (target: string): string =>
  join(dirname(target), `${cutText(basename(target), MAX_PART_STEM_LEN)}.${randomBytes(4).toString('hex')}.part`)

export type SavedCopies = ReturnType<typeof createSavedCopies>

export function createSavedCopies(desktop: SaveDesktop) {
  let lastSaveDir = ''
  let isAsking = false
  const puts = createChain()
  const copying = new Set<Promise<string>>()
  const quitting = new AbortController()

  /** Opens in the folder that was picked last. The second click of a double click opens no second dialog. */
  async function choosePlace(name: unknown, mime?: string): Promise<SavePlace | null> {
    if (isAsking) return null
    isAsking = true
    try {
      const path = await desktop.askForPath(join(lastSaveDir, exportTarget(name, mime)))
      if (!path) return null
      lastSaveDir = dirname(path)
      return { path, replaces: await fileAt(path) }
    } finally {
      isAsking = false
    }
  }

  /** Windows then warns before it runs the file. Not every file system can hold the mark. */
  async function markFromInternet(path: string): Promise<void> {
    if (desktop.platform === 'win32') await succeeds(writeFile(`${path}:Zone.Identifier`, ZONE_INTERNET))
  }

  /** Moves a whole file to its place, or beside a file that came there since the person chose. Returns its path. */
  const put = (part: string, { path, replaces }: SavePlace): Promise<string> =>
    puts.run(async () => {
      const found = await fileAt(path)
      const free = found === null || found === replaces ? path : await freePathBeside(path)
      await move(part, free)
      await markFromInternet(free)
      return free
    })

  async function copy(source: string, place: SavePlace): Promise<string> {
    const part = partPathBeside(place.path)
    const file = await open(part, 'wx')
    try {
      await writeFile(file, createReadStream(source, { highWaterMark: 2 ** 20 }), { signal: quitting.signal })
        .then(() => file.sync())
        .finally(() => file.close())
      return await put(part, place)
    } catch (error) {
      await remove(part)
      throw error
    }
  }

  return {
    choosePlace,
    put,
    showInFolder: desktop.showInFolder,

    /** A file that is at the place stays whole until the copy is. */
    copyTo(source: string, place: SavePlace): Promise<string> {
      const copied = copy(source, place).finally(() => copying.delete(copied))
      copying.add(copied)
      return copied
    },

    isCopying: () => copying.size > 0,

    /** At quit: what is half copied goes. */
    async endCopies(): Promise<void> {
      quitting.abort()
      await Promise.allSettled(copying)
    },
  }
}
