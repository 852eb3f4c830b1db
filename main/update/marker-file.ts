import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { log } from '../log.ts'
import { OWNER_ONLY } from '../state-file.ts'

/**
 * A small note from one run to the next. Written at once and in place, since the program is about to quit: a torn
 * one reads as none. Nothing here throws.
 */
export function markerFile(path: string) {
  function attempt(verb: string, change: () => void): boolean {
    try {
      change()
      return true
    } catch (error) {
      log('warn', `could not ${verb} ${basename(path)}: ${errorText(error)}`)
      return false
    }
  }

  function read(): Record<string, unknown> | null {
    try {
      const content = parseJson(readFileSync(path, 'utf8'))
      return isRecord(content) ? content : null
    } catch {
      return null
    }
  }

  const remove = () => void attempt('remove', () => rmSync(path, { force: true }))

  return {
    read,
    remove,
    write: (content: object) =>
      attempt('write', () => writeFileSync(path, JSON.stringify(content), { mode: OWNER_ONLY })),
    /** Reads it for the last time. */
    take() {
      const content = read()
      remove()
      return content
    },
  }
}
