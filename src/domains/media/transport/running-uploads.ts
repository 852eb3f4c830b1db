// This device's copies of what is being uploaded when the program quits. They belong to no message, and the next start
// removes them. It touches no others: the only copies of Direct-only files lie beside them.
import { isRecord } from '../../../../shared/json.ts'
import { readStored, writeStored, writeText } from '../../../ground/prefs/index.ts'
import { type MediaStore, tidily } from './store.ts'

const STORAGE_KEY = 'pv.uploading.v1'

interface Copy {
  mediaId: string
  ext: string
}

const isCopy = (value: unknown): value is Copy =>
  isRecord(value) && typeof value.mediaId === 'string' && typeof value.ext === 'string'

const running = new Set<Copy>()

export async function whileUploading<Result>(copies: readonly Copy[], upload: () => Promise<Result>): Promise<Result> {
  for (const copy of copies) running.add(copy)
  try {
    return await upload()
  } finally {
    for (const copy of copies) running.delete(copy)
  }
}

/**
 * Call it when the page ends, and not earlier: storage reaches the disk seconds late, so after a crash the list would
 * still name what has been sent meanwhile.
 */
export function noteAbandonedCopies(): void {
  if (running.size > 0) writeStored(STORAGE_KEY, [...running])
}

/** Call it at the start, before any upload. */
export async function removeAbandonedCopies(store: Pick<MediaStore, 'delete'>): Promise<void> {
  const abandoned = readStored(STORAGE_KEY, (stored) => (Array.isArray(stored) ? stored.filter(isCopy) : []))
  writeText(STORAGE_KEY, null)
  for (const { mediaId, ext } of abandoned) await tidily(store.delete(mediaId, ext))
}
