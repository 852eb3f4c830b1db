import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { systemClock } from '../../shared/clock.ts'
import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'

const SAVE_DELAY_MS = 250

type Tables = Map<string, Map<string, unknown>>

export interface Store {
  stored: Tables
  transient: Tables
  /** The gateway and the router call it after whatever they handled, so no domain has to. */
  saveSoon(): void
  flush(): void
}

function tableIn<Row>(tables: Tables, name: string): Map<string, Row> {
  const table = tables.get(name) ?? new Map()
  tables.set(name, table)
  return table
}

/** Declares rows by key that outlive a restart. They are plain JSON, and are changed in place. */
export const storedTable =
  <Row>(name: string) =>
  ({ store }: { store: Store }) =>
    tableIn<Row>(store.stored, name)

/** Declares rows by key that never reach the disk. */
export const transientTable =
  <Row>(name: string) =>
  ({ store }: { store: Store }) =>
    tableIn<Row>(store.transient, name)

/** For tables whose rows grow old in the order in which they were added. */
export function dropOldest<Row>(table: Map<string, Row>, shouldGo: (row: Row) => boolean): void {
  for (const [key, row] of table) {
    if (!shouldGo(row)) return
    table.delete(key)
  }
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    if (isRecord(error) && error.code === 'ENOENT') return '{}'
    throw error
  }
}

/** A damaged file stops the start: beginning empty would overwrite it. */
function load(file: string): Tables {
  const damaged = new Error(`${file} is damaged; move it away to start afresh`)
  const content = parseJson(readText(file))
  if (!isRecord(content)) throw damaged
  return new Map(
    Object.entries(content).map(([name, rows]) => {
      if (!Array.isArray(rows)) throw damaged
      return [name, new Map(rows)]
    }),
  )
}

function writeWhole(file: string, text: string) {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  writeFileSync(`${file}.tmp`, text, { mode: 0o600, flush: true })
  renameSync(`${file}.tmp`, file)
}

/** Without a file the state lives in memory only. */
export function openStore(file: string | undefined, log: (line: string) => void): Store {
  const stored: Tables = file ? load(file) : new Map()
  let written = ''
  let cancelSave: (() => void) | undefined

  function flush() {
    cancelSave?.()
    cancelSave = undefined
    if (!file) return
    const text = JSON.stringify(Object.fromEntries([...stored].map(([name, rows]) => [name, [...rows]])))
    if (text !== written) writeWhole(file, text)
    written = text
  }

  function flushOrLog() {
    try {
      flush()
    } catch (error) {
      log(`could not save: ${errorText(error)}`)
    }
  }

  return {
    stored,
    transient: new Map(),
    flush,
    saveSoon() {
      // The disk keeps real time, whichever clock the service runs on.
      if (file) cancelSave ??= systemClock.after(SAVE_DELAY_MS, flushOrLog)
    },
  }
}
