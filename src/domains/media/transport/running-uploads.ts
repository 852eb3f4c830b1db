// This device's copies of what is still being uploaded. If the program ends meanwhile, they belong to no message, and the
// next start removes them. It touches no others: the only copies of Direct-only files lie beside them.
import { isRecord } from '../../../../shared/json.ts'
import { readStored, writeText } from '../../../ground/prefs/index.ts'
import { type MediaStore, tidily } from './store.ts'

const STORAGE_KEY = 'pv.uploading.v1'

interface Copy {
  mediaId: string
  ext: string
}

const isCopy = (value: unknown): value is Copy =>
  isRecord(value) && typeof value.mediaId === 'string' && typeof value.ext === 'string'

const running = new Set<Copy>()

const save = () => writeText(STORAGE_KEY, running.size > 0 ? JSON.stringify([...running]) : null)

export async function whileUploading<Result>(copies: readonly Copy[], upload: () => Promise<Result>): Promise<Result> {
  for (const copy of copies) running.add(copy)
  save()
  try {
    return await upload()
  } finally {
    for (const copy of copies) running.delete(copy)
    save()
  }
}

/** Call it at the start, before any upload. */
export async function removeAbandonedCopies(store: Pick<MediaStore, 'delete'>): Promise<void> {
  const abandoned = readStored(STORAGE_KEY, (stored) => (Array.isArray(stored) ? stored.filter(isCopy) : []))
  for (const { mediaId, ext } of abandoned) await tidily(store.delete(mediaId, ext))
  save()
}
