// A file for a friend who is offline waits on the server, encrypted.
import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import { createDecryptor } from '../../../../shared/media/chunks.ts'
import { ciphertextOffsetForChunk, ciphertextTotalSize } from '../../../../shared/media/layout.ts'
import { throwIfAborted } from '../transport/abort.ts'
import { decryptingSink } from '../transport/decrypting-sink.ts'
import { encryptSource } from '../transport/encrypted-upload.ts'
import { xhrPut } from '../transport/put.ts'
import { blobSource } from '../transport/sources.ts'
import { fileOverallMs, MAX_FILE_RESUMES, streamCipher } from '../transport/stream-cipher.ts'
import type { Attempt } from './attempt.ts'

type RelayIn = ServerFrameOf<'file-relay-in'>

/** Each attempt encrypts under a fresh key. */
export async function uploadToRelay(attempt: Attempt, file: File, grant: ServerFrameOf<'file-relay-grant'>) {
  const { signal, send, update } = attempt
  const { transferId, url, headers } = grant
  try {
    const { keyEnvelope, body } = await encryptSource(transferId, blobSource(file), { signal })
    await xhrPut(url, headers, body, attempt.onProgress, signal)
    throwIfAborted(signal)
    send({ type: 'file-relay-done', transferId, cipherSize: body.size, keyEnvelope })
    update({ phase: 'ready', progress: 1 })
  } catch (error) {
    update({ phase: 'failed', error: `upload failed: ${error}` })
  }
}

/** Goes on after the last whole chunk that an earlier attempt wrote. */
async function fetchInto(attempt: Attempt, saveId: string, url: string, { transferId, keyEnvelope, size }: RelayIn) {
  const { signal } = attempt
  const disk = attempt.context.disk()
  const { chunkSize } = createDecryptor({ transferId, keyEnvelope })
  let written = await disk.writeOpen(saveId, true)
  if (written > 0 && (written >= size || written % chunkSize !== 0)) written = await disk.writeOpen(saveId, false)

  const startIndex = written / chunkSize
  const decryptor = createDecryptor({ transferId, keyEnvelope, startIndex })
  const sink = decryptingSink(decryptor, size, async (plaintext) => {
    throwIfAborted(signal)
    await disk.writeAppend(saveId, plaintext)
    written += plaintext.length
    attempt.onProgress(written, size)
  })
  const total = ciphertextTotalSize(size, chunkSize)
  await streamCipher(url, total, sink, {
    overallMs: fileOverallMs(total),
    maxResumes: MAX_FILE_RESUMES,
    startAt: ciphertextOffsetForChunk(chunkSize, startIndex),
    refreshUrl: attempt.renewUrl,
    signal,
  })
  decryptor.assertComplete()
}

export async function downloadFromRelay(attempt: Attempt, saveId: string, url: string, relayIn: RelayIn | undefined) {
  const { context, signal, send, update } = attempt
  try {
    if (!relayIn) throw new Error('the file’s key is missing')
    await fetchInto(attempt, saveId, url, relayIn)
    const sha256 = await context.disk().hash(saveId)
    throwIfAborted(signal)
    if (sha256 !== relayIn.sha256) {
      await attempt.discard(saveId)
      return update({ phase: 'failed', error: 'sha256 mismatch' })
    }
    await attempt.commit(saveId)
    throwIfAborted(signal)
    send({ type: 'file-relay-ack', transferId: relayIn.transferId })
    update({ phase: 'completed', progress: 1 })
  } catch (error) {
    update({ phase: 'failed', error: `download failed: ${error}`, resumable: true })
  }
}
