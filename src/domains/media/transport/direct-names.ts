// The file names of Direct-only items. They travel only from device to device, so this is the one place that has them.
import { safeFileName } from '../../../../shared/media/file-names.ts'
import { readStored, writeText } from '../../../ground/prefs/index.ts'

const STORAGE_KEY = 'pv.directNames.v1'
const MAX_NAMES = 2000

/** By media id, oldest first. */
let cache: Map<string, string> | undefined

const cleanDirectName = (name: unknown): string | null =>
  typeof name === 'string' && name.trim() !== '' ? safeFileName(name) : null

function entryOf(pair: unknown): [string, string][] {
  const [mediaId, stored]: unknown[] = Array.isArray(pair) ? pair : []
  const name = cleanDirectName(stored)
  return typeof mediaId === 'string' && name ? [[mediaId, name]] : []
}

function loadDirectNames(): Map<string, string> {
  cache ??= new Map(readStored(STORAGE_KEY, (stored) => (Array.isArray(stored) ? stored.flatMap(entryOf) : [])))
  return cache
}

const save = () => writeText(STORAGE_KEY, JSON.stringify([...loadDirectNames()]))

export const directNameOf = (mediaId: string): string | null => loadDirectNames().get(mediaId) ?? null

export function rememberDirectName(mediaId: string, rawName: unknown): void {
  const name = cleanDirectName(rawName)
  if (!name) return
  const names = loadDirectNames()
  names.delete(mediaId)
  names.set(mediaId, name)
  for (const oldest of [...names.keys()].slice(0, -MAX_NAMES)) names.delete(oldest)
  save()
}

export function forgetDirectNames(mediaIds: readonly string[]): void {
  if (mediaIds.filter((mediaId) => loadDirectNames().delete(mediaId)).length > 0) save()
}

export function clearDirectNames(): void {
  cache = new Map()
  writeText(STORAGE_KEY, null)
}
