// From an address and a key to a checked copy in the media store.
import { concatBytes } from '@noble/hashes/utils.js'
import { errorText } from '../../../../shared/errors.ts'
import { createDecryptor } from '../../../../shared/media/chunks.ts'
import { EnvelopeError } from '../../../../shared/media/envelope-error.ts'
import {
  chunkCountForSize,
  ciphertextTotalSize,
  isReadableFile,
  MAX_CHUNKS_PER_IMAGE,
} from '../../../../shared/media/layout.ts'
import { exactBytes, sha256Hex } from '../../../../shared/media/web-crypto.ts'
import { decryptingSink } from './decrypting-sink.ts'
import type { MediaUrl } from './ports.ts'
import { isUnsentRefusal, type MediaStore, type StoredFile, writeFile } from './store.ts'
import {
  type DownloadDeps,
  downloadCipher,
  fileOverallMs,
  MAX_FILE_RESUMES,
  type StreamOptions,
  streamCipher,
  WrongObjectError,
} from './stream-cipher.ts'

/** "failed" is final; "retry" may go better the next time. */
type DownloadOutcome = 'ready' | 'failed' | 'retry' | 'deleted'

interface Download extends StoredFile, Pick<MediaUrl, 'url' | 'keyEnvelope' | 'servedAs'> {
  store: MediaStore
  deps?: DownloadDeps
}

/** The store found other bytes than were described. Not "download incomplete", which is the network's failure. */
const WRONG_CONTENT = /hash mismatch|payload incomplete|out of range/

/** Fetching it again can't help. */
export const isBrokenObject = (error: unknown) => error instanceof WrongObjectError || error instanceof EnvelopeError

const decryptorFor = ({ servedAs, mediaId, keyEnvelope }: Download) =>
  createDecryptor({ transferId: servedAs ?? mediaId, keyEnvelope })

/** `onBroken` is called when the object is not the picture that was described. */
export async function downloadPictureToStore(
  download: Download & { ext: string; onBroken(): void },
): Promise<DownloadOutcome> {
  const { mediaId, ext, origin, bytes, sha256, url, store, deps } = download
  try {
    const decryptor = decryptorFor(download)
    const count = chunkCountForSize(bytes, decryptor.chunkSize)
    if (count > MAX_CHUNKS_PER_IMAGE) {
      console.warn(`[media] refusing ${mediaId}: ${count} chunks exceeds ${MAX_CHUNKS_PER_IMAGE}`)
      return 'failed'
    }
    const ciphertext = await downloadCipher(url, ciphertextTotalSize(bytes, decryptor.chunkSize), deps)
    const chunks: Uint8Array[] = []
    await decryptingSink(decryptor, bytes, (chunk) => chunks.push(chunk))(ciphertext)
    decryptor.assertComplete()
    const picture = exactBytes(concatBytes(...chunks))
    if ((await sha256Hex(picture)) !== sha256) throw new WrongObjectError('the picture has another hash')
    await store.write(mediaId, ext, picture, origin)
    return 'ready'
  } catch (error) {
    if (isUnsentRefusal(error) && !isBrokenObject(error)) return 'deleted'
    console.warn('[media] download failed for', mediaId, errorText(error))
    if (!isBrokenObject(error)) return 'retry'
    download.onBroken()
    return 'failed'
  }
}

interface FileDownload extends Download, Pick<StreamOptions, 'signal' | 'refreshUrl'> {
  onProgress?(fraction: number): void
}

/** Holds one chunk at a time. Unless the outcome is "ready", nothing is left in the store. */
export async function downloadFileToStore(download: FileDownload): Promise<DownloadOutcome | 'cancelled'> {
  const { mediaId, bytes, url, store, signal, refreshUrl, onProgress, deps } = download
  try {
    const decryptor = decryptorFor(download)
    const { chunkSize } = decryptor
    if (!isReadableFile(bytes, chunkSize)) return 'failed'

    const total = ciphertextTotalSize(bytes, chunkSize)
    const options = { overallMs: fileOverallMs(total), maxResumes: MAX_FILE_RESUMES, signal, refreshUrl }
    await writeFile(store, download, async (append) => {
      const decrypt = decryptingSink(decryptor, bytes, append)
      let received = 0
      const sink = async (piece: Uint8Array) => {
        await decrypt(piece)
        received += piece.length
        onProgress?.(received / total)
      }
      await streamCipher(url, total, sink, options, deps)
      decryptor.assertComplete()
    })
    return 'ready'
  } catch (error) {
    if (signal?.aborted) return 'cancelled'
    if (isBrokenObject(error) || WRONG_CONTENT.test(errorText(error))) return 'failed'
    if (isUnsentRefusal(error)) return 'deleted'
    console.warn('[media] file download failed for', mediaId, errorText(error))
    return 'retry'
  }
}
