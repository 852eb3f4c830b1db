// The state on disk: one line for each transaction, holding the JSON list of its changes.
import {
  closeSync,
  constants,
  fdatasyncSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { dirname } from 'node:path'
import { isRecord, parseJson } from '../../shared/json.ts'

/** Without a row, the key was deleted. */
export type Change = [table: string, key: string, row?: unknown]

const isChange = (value: unknown): value is Change =>
  Array.isArray(value) && typeof value[0] === 'string' && typeof value[1] === 'string'

function readIfPresent(file: string): Buffer {
  try {
    return readFileSync(file)
  } catch (error) {
    if (isRecord(error) && error.code === 'ENOENT') return Buffer.alloc(0)
    throw error
  }
}

function withFile(path: string, flags: string | number, use: (fd: number) => void) {
  const fd = openSync(path, flags)
  try {
    use(fd)
  } finally {
    closeSync(fd)
  }
}

/** A last line without its newline was never answered, and is left out. Any other damaged line throws. */
export function* readJournal(file: string): Generator<Change> {
  const bytes = readIfPresent(file)
  for (let start = 0, line = 1; ; line++) {
    const end = bytes.indexOf('\n', start)
    if (end < 0) return
    const changes = parseJson(bytes.toString('utf8', start, end))
    if (!Array.isArray(changes) || !changes.every(isChange)) {
      throw new Error(`${file} is damaged in line ${line}; move it away to start afresh`)
    }
    yield* changes
    start = end + 1
  }
}

/** Returns once the line is on the disk. Throws if the file is gone: a new one would lack all earlier rows. */
export function appendToJournal(file: string, changesAsJson: string[]): void {
  withFile(file, constants.O_WRONLY | constants.O_APPEND, (fd) => {
    writeFileSync(fd, `[${changesAsJson.join(',')}]\n`)
    fdatasyncSync(fd)
  })
}

/** A crash leaves either the old file or the new one. */
export function rewriteJournal(file: string, rows: Change[]): void {
  const text = rows.map((row) => `${JSON.stringify([row])}\n`).join('')
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  writeFileSync(`${file}.tmp`, text, { mode: 0o600, flush: true })
  renameSync(`${file}.tmp`, file)
  // Later lines go into the new file, so the rename must outlast a power cut. Windows can't flush a folder.
  if (process.platform !== 'win32') withFile(dirname(file), 'r', fsyncSync)
}
