// The page's side of the main process's media store.
import type { Bridge } from '../../../../bridge/api.ts'
import type { Bytes, MediaOrigin } from '../../../../bridge/records.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { FILE_STORE_EXT, storeExtFor } from '../../../../shared/media/store-names.ts'
import type { OwnBytes } from '../../../../shared/media/web-crypto.ts'

export type MediaStore = Bridge['media']

export const asBytes = (bytes: Bytes): Uint8Array => (bytes instanceof Uint8Array ? bytes : new Uint8Array(bytes))

/** The store refuses an item whose message was unsent. */
export const isUnsentRefusal = (error: unknown): boolean => errorText(error).includes('unsent')

/** For a clean-up after another failure, which is the one to report. */
export const tidily = (step: Promise<unknown>): Promise<unknown> =>
  step.catch((error) => console.warn('[media] clean-up failed:', errorText(error)))

export interface StoredFile {
  mediaId: string
  origin: MediaOrigin
  bytes: number
  sha256: string
}

/** Files what `fill` appends, if it has the announced size and hash. After any failure nothing is left. */
export async function writeFile<Result>(
  store: MediaStore,
  { mediaId, origin, bytes, sha256 }: StoredFile,
  fill: (append: (slice: OwnBytes) => Promise<void>) => Promise<Result>,
): Promise<Result> {
  const writeId = await store.writeBegin(mediaId, FILE_STORE_EXT, origin, bytes, sha256)
  try {
    const result = await fill((slice) => store.writeAppend(writeId, slice))
    await store.writeFinish(writeId)
    return result
  } catch (error) {
    await tidily(store.writeAbort(writeId))
    throw error
  }
}

export async function discardOwnCopies(store: MediaStore, attachments: readonly AttachmentDescriptor[]): Promise<void> {
  for (const attachment of attachments) await tidily(store.delete(attachment.mediaId, storeExtFor(attachment)))
}
