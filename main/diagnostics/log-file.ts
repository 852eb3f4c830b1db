import { appendFileSync, readFileSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { OWNER_ONLY } from '../state-file.ts'

export const MAX_LOG_BYTES = 2 ** 20

export interface LogFile {
  append(line: string): void
  tail(bytes: number): string
}

/** Synchronous, so that lines never interleave and the last one before a crash is on the disk. */
export function openLogFile(dir: string, now: () => number): LogFile {
  const path = join(dir, 'palvorin.log')
  let logBytes = statSync(path, { throwIfNoEntry: false })?.size ?? 0

  return {
    append(line) {
      const stamped = `${new Date(now()).toISOString()} ${line}\n`
      try {
        appendFileSync(path, stamped, { mode: OWNER_ONLY })
        logBytes += Buffer.byteLength(stamped)
        if (logBytes <= MAX_LOG_BYTES) return
        logBytes = 0
        renameSync(path, `${path}.1`)
      } catch {
        // There is nowhere left to say that the log can't be written.
      }
    },
    tail(bytes) {
      try {
        return readFileSync(path).subarray(-bytes).toString()
      } catch {
        return ''
      }
    },
  }
}
