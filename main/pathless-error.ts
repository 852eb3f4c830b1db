import { basename } from 'node:path'
import { errorText } from '../shared/errors.ts'
import { isRecord } from '../shared/json.ts'

/** An error's text for the page, with every file path cut down to the file's name. */
export function pathlessErrorText(error: unknown): string {
  const paths = isRecord(error) ? [error.path, error.dest].filter((path) => typeof path === 'string') : []
  return paths.reduce((text, path) => text.replaceAll(path, () => basename(path)), errorText(error))
}
