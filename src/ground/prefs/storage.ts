// Storage that is missing or full shows no error: a read returns the default, a write is dropped.
import { isRecord, parseJson } from '../../../shared/json.ts'
import type { Reader } from './readers.ts'

export function readText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function storedKeys(): string[] {
  try {
    return Object.keys(localStorage)
  } catch {
    return []
  }
}

/** `null` removes the key. Returns whether storage took the change. */
export function writeText(key: string, text: string | null): boolean {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
    return true
  } catch (error) {
    console.warn(`[prefs] could not store ${key}`, error)
    return false
  }
}

/** `read` gets `undefined` when nothing is stored or the text doesn't parse. */
export const readStored = <Value>(key: string, read: Reader<Value>): Value => read(parseJson(readText(key) ?? ''))

export const writeStored = (key: string, value: unknown): void => void writeText(key, JSON.stringify(value))

/** Leaves every other stored field as it is, also those that only a newer version knows. */
export function mergeStored(key: string, fields: object): void {
  const stored = readStored(key, (value) => (isRecord(value) ? value : {}))
  writeStored(key, { ...stored, ...fields })
}
