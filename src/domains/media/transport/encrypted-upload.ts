import { createEncryptor } from '../../../../shared/media/chunks.ts'
import { chunkRanges } from '../../../../shared/media/layout.ts'
import { FILE_STORE_EXT } from '../../../../shared/media/store-names.ts'
import type { OwnBytes } from '../../../../shared/media/web-crypto.ts'
import type { ByteSource } from '../prepared.ts'
import { type PutHeaders, putCiphertext, xhrPut } from './put.ts'
import { bytesSource, readSlice } from './sources.ts'
import { type MediaStore, tidily, writeFile } from './store.ts'

/** The part of a file's progress that reading and encrypting fill. */
const ENCRYPT_SHARE = 0.15
const COPY_SLICE_BYTES = 4 * 2 ** 20

interface Uploaded {
  keyEnvelope: string
  cipherSize: number
}

interface EncryptWatch {
  signal?: AbortSignal
  /** Awaited for each chunk, with how far the source has been read. */
  onChunk?(plaintext: OwnBytes, end: number): unknown
}

/** Under a fresh key. Each chunk becomes a blob at once, so the page's own memory never holds the whole object. */
export async function encryptSource(transferId: string, source: ByteSource, { signal, onChunk }: EncryptWatch = {}) {
  const encryptor = createEncryptor({ transferId })
  const parts: Blob[] = []
  for (const { index, start, end, isFinal } of chunkRanges(source.size, encryptor.chunkSize)) {
    const plaintext = await readSlice(source, start, end, signal)
    const [ciphertext] = await Promise.all([
      encryptor.encryptChunk(index, plaintext, isFinal),
      onChunk?.(plaintext, end),
    ])
    parts.push(new Blob([ciphertext]))
  }
  return { keyEnvelope: encryptor.keyEnvelope, body: new Blob(parts) }
}

export async function encryptAndPutBytes(
  transferId: string,
  bytes: Uint8Array,
  url: string,
  headers: PutHeaders,
  signal?: AbortSignal,
): Promise<Uploaded> {
  const { keyEnvelope, body } = await encryptSource(transferId, bytesSource(bytes), { signal })
  await putCiphertext(url, headers, body, signal)
  return { keyEnvelope, cipherSize: body.size }
}

interface OwnFile {
  mediaId: string
  source: ByteSource
  sha256: string
  store: MediaStore
  onProgress?(fraction: number): void
  signal?: AbortSignal
}

const ownCopyOf = ({ mediaId, source, sha256 }: OwnFile) => ({
  mediaId,
  origin: 'own' as const,
  bytes: source.size,
  sha256,
})

/** Reads the file once, for the upload and for this device's copy. A failed upload leaves no copy. */
export async function encryptFileAndPut(
  file: OwnFile & { url: string; headers: PutHeaders; put?: typeof xhrPut },
): Promise<Uploaded> {
  const { mediaId, source, store, onProgress, signal, url, headers, put = xhrPut } = file
  const { keyEnvelope, body } = await writeFile(store, ownCopyOf(file), (append) =>
    encryptSource(mediaId, source, {
      signal,
      async onChunk(plaintext, end) {
        await append(plaintext)
        onProgress?.((ENCRYPT_SHARE * end) / source.size)
      },
    }),
  )
  const onSent = (loaded: number, total: number) =>
    onProgress?.(ENCRYPT_SHARE + ((1 - ENCRYPT_SHARE) * loaded) / Math.max(1, total))
  try {
    await put(url, headers, body, onSent, signal)
  } catch (error) {
    await tidily(store.delete(mediaId, FILE_STORE_EXT))
    throw error
  }
  return { keyEnvelope, cipherSize: body.size }
}

/** For Direct only, where nothing is uploaded. */
export function copyFileToStore(file: OwnFile): Promise<void> {
  const { source, store, onProgress, signal } = file
  return writeFile(store, ownCopyOf(file), async (append) => {
    for (const { start, end } of chunkRanges(source.size, COPY_SLICE_BYTES)) {
      await append(await readSlice(source, start, end, signal))
      onProgress?.(end / source.size)
    }
  })
}
