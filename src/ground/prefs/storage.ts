// Storage that is missing or full never reaches the person: a read gives the default, a write is dropped.
import { isRecord, parseJson } from '../../../shared/json.ts'
import type { Reader } from './readers.ts'

export function readText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** `null` removes the key. */
export function writeText(key: string, text: string | null): void {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch (error) {
    console.warn(`[prefs] could not store ${key}`, error)
  }
}

/** `read` gets `undefined` when nothing is stored or the text doesn't parse. */
export const readStored = <Value>(key: string, read: Reader<Value>): Value => read(parseJson(readText(key) ?? ''))

export const writeStored = (key: string, value: unknown): void => writeText(key, JSON.stringify(value))

/** Leaves every other stored field as it is, also those that only a newer version knows. */
export function mergeStored(key: string, fields: object): void {
  const stored = readStored(key, (value) => (isRecord(value) ? value : {}))
  writeStored(key, { ...stored, ...fields })
}
