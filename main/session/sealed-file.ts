import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { deleteStateFile, readStateFile, writeStateFile } from '../state-file.ts'
import type { SecretStore } from './secret-store.ts'

/** `unreadable`: the disk or the secret store failed just now, and the file may be perfectly good. */
export type SealedRead<Value> = { at: 'absent' } | { at: 'unreadable'; error: string } | { at: 'value'; value: Value }

interface SealedFormat<Value> {
  /** What stands beside `data` in the file. */
  marker: { enc: true } | { v: 1 }
  /** Null for a text that isn't this file's. */
  parse(text: string): Value | null
  /** What becomes of a file that isn't marked as encrypted. Without this, the mark isn't consulted. */
  unencrypted?: 'read' | 'refuse'
  maxFileChars?: number
  /** A file that is proven bad reads as absent, and is deleted unless this is set. */
  keepWhenBad?: true
}

export interface WriteWarnings {
  noStore?: string
  /** The error's message follows it. */
  failed: string
}

/** A state file encrypted by the secret store. No call fails; its owner makes them all through one chain. */
export interface SealedFile<Value> {
  read(): Promise<SealedRead<Value>>
  /** False when nothing was written; an older file then stays. */
  write(text: string, warnings: WriteWarnings): Promise<boolean>
  remove(): Promise<void>
}

export const removeOrWarn = (path: string): Promise<void> =>
  deleteStateFile(path).catch((error) => console.warn(`[auth] could not delete: ${errorText(error)}`))

export function sealedFile<Value>(path: string, store: SecretStore, format: SealedFormat<Value>): SealedFile<Value> {
  const remove = () => removeOrWarn(path)

  /** Null when the file is proven bad. */
  async function unseal(fileText: string): Promise<string | null> {
    if (fileText.length > (format.maxFileChars ?? Infinity)) return null
    const record = parseJson(fileText)
    if (!isRecord(record) || typeof record.data !== 'string') return null
    const bytes = Buffer.from(record.data, 'base64')
    if (record.enc || !format.unencrypted) return store.decrypt(bytes)
    return format.unencrypted === 'read' ? bytes.toString('utf8') : null
  }

  async function read(): Promise<SealedRead<Value>> {
    const file = await readStateFile(path)
    if (file.at !== 'text') return file
    try {
      const text = await unseal(file.text)
      const value = text === null ? null : format.parse(text)
      if (value !== null) return { at: 'value', value }
    } catch (error) {
      return { at: 'unreadable', error: errorText(error) }
    }
    if (!format.keepWhenBad) await remove()
    return { at: 'absent' }
  }

  async function write(text: string, warnings: WriteWarnings): Promise<boolean> {
    if (!(await store.isAvailable())) {
      if (warnings.noStore) console.warn(warnings.noStore)
      return false
    }
    try {
      const data = (await store.encrypt(text)).toString('base64')
      await writeStateFile(path, JSON.stringify({ ...format.marker, data }))
      return true
    } catch (error) {
      console.warn(`${warnings.failed} ${errorText(error)}`)
      return false
    }
  }

  return { read, write, remove }
}
