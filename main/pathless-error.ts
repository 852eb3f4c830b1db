import { basename } from 'node:path'
import { errorText } from '../shared/errors.ts'
import { isRecord } from '../shared/json.ts'

/** A failure in words that the page may hear: of a file that the system's error names, only the name is left. */
export function pathlessErrorText(error: unknown): string {
  const paths = isRecord(error) ? [error.path, error.dest].filter((path) => typeof path === 'string') : []
  return paths.reduce((text, path) => text.replaceAll(path, () => basename(path)), errorText(error))
}
