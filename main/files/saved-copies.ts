// The rules for every file that leaves the program for a place that the person picks.
import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { open, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { stripNameInvisible, TRAILING_EXT_RE } from '../../shared/media/file-names.ts'
import { extForMime } from '../../shared/media/store-names.ts'
import { cutText } from '../../shared/text.ts'
import { move, remove, succeeds } from './disk.ts'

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

const cleanStem = (name: string) =>
  stripNameInvisible(name)
    .replace(/[/\\]/g, '_')
    .replace(/^\.+/, '')
    .replace(/(?<![.\s])[.\s]+$/, '')
    .trim() || 'received-file'

function withExtension(stem: string, mime: string): string {
  const ext = extForMime(mime)
  return TRAILING_EXT_RE.test(stem) || ext === 'bin' ? stem : `${stem}.${ext}`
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

  /** Opens in the folder that was picked last. */
  async function chooseTarget(name: unknown, mime?: string): Promise<string | null> {
    const target = await desktop.askForPath(join(lastSaveDir, exportTarget(name, mime)))
    if (target) lastSaveDir = dirname(target)
    return target
  }

  /** Windows then warns before it runs the file. Not every file system can hold the mark. */
  async function markFromInternet(path: string): Promise<void> {
    if (desktop.platform === 'win32') await succeeds(writeFile(`${path}:Zone.Identifier`, ZONE_INTERNET))
  }

  /** A file that is at `target` stays whole until the copy is. */
  async function copyTo(source: string, target: string): Promise<void> {
    const part = partPathBeside(target)
    const file = await open(part, 'wx')
    try {
      await writeFile(file, createReadStream(source, { highWaterMark: 2 ** 20 }))
        .then(() => file.sync())
        .finally(() => file.close())
      await move(part, target)
    } catch (error) {
      await remove(part)
      throw error
    }
    await markFromInternet(target)
  }

  return { chooseTarget, markFromInternet, copyTo, showInFolder: desktop.showInFolder }
}
