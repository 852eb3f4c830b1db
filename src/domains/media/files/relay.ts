// A file for a friend who is offline waits on the server, encrypted.
import { pause } from '../../../../shared/clock.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import { createDecryptor } from '../../../../shared/media/chunks.ts'
import { ciphertextOffsetForChunk, ciphertextTotalSize, isReadableFile } from '../../../../shared/media/layout.ts'
import { throwIfAborted, unlessAborted } from '../transport/abort.ts'
import { decryptingSink } from '../transport/decrypting-sink.ts'
import { isBrokenObject } from '../transport/download.ts'
import { encryptSource } from '../transport/encrypted-upload.ts'
import { xhrPut } from '../transport/put.ts'
import { blobSource } from '../transport/sources.ts'
import { fileOverallMs, MAX_FILE_RESUMES, streamCipher, WrongObjectError } from '../transport/stream-cipher.ts'
import type { Attempt } from './attempt.ts'
import { UNREADABLE_TEXT } from './context.ts'
import type { TransferPatch } from './transfer-map.ts'

type RelayIn = ServerFrameOf<'file-relay-in'>
type RelayGrant = ServerFrameOf<'file-relay-grant'>

/**
 * Three pauses make up to four tries, because `putUntilTaken` tries once more after the loop. The
 * pauses alone add up to 155 seconds.
 */
const UPLOAD_PAUSES_MS = [5_000, 30_000, 120_000]

/** Every try sends the same bytes: whichever arrives whole fits the key. */
async function putUntilTaken({ context, signal, onProgress, renewGrant }: Attempt, grant: RelayGrant, body: Blob) {
  let { url, headers } = grant
  for (const pauseMs of UPLOAD_PAUSES_MS) {
    try {
      // The `await` is needed: without it a rejected upload would skip this catch and never be
      // retried.
      return await xhrPut(url, headers, body, onProgress, signal)
    } catch (error) {
      // An aborted upload rejects as well, and must end here instead of being tried again.
      throwIfAborted(signal)
      console.warn('[file] the upload is tried again:', errorText(error))
    }
    await unlessAborted(pause(context.clock, pauseMs), signal)
    const renewed = await unlessAborted(renewGrant(body.size), signal)
    // Without a renewed grant the next try uses the old address and headers.
    if (renewed) ({ url, headers } = renewed)
  }
  // Nothing catches this last failure here; `uploadToRelay` turns it into the error text.
  return xhrPut(url, headers, body, onProgress, signal)
}

export async function uploadToRelay(attempt: Attempt, file: File, grant: RelayGrant) {
  const { context, signal, send, update } = attempt
  const { transferId } = grant
  const encrypted = await encryptSource(transferId, blobSource(file), { signal }).catch(() => null)
  // Comes before the null check, since an abort may also make the encryption fail and would then
  // be reported as an unreadable file.
  if (signal.aborted) return
  if (!encrypted) {
    context.settings().toast(UNREADABLE_TEXT, 'error')
    send({ type: 'file-cancel', transferId })
    return update({ phase: 'cancelled' })
  }
  const { keyEnvelope, body } = encrypted
  const error = await putUntilTaken(attempt, grant, body).then(
    () => null,
    (reason) => `upload failed: ${reason}`,
  )
  if (signal.aborted) return
  // After a failure too, since only its answer may have been lost. If the server finds that the file isn't whole, it ends
  // the transfer for both sides.
  const isAsked = send({ type: 'file-relay-done', transferId, cipherSize: body.size, keyEnvelope })
  // A failed upload whose done frame went out still shows as ready, with the error beside it,
  // while the server decides. It counts as failed at once only if that frame couldn't be sent
  // either.
  const outcome: TransferPatch = error && !isAsked ? { phase: 'failed' } : { phase: 'ready', progress: 1 }
  update(error ? { ...outcome, error } : outcome)
}

/** Goes on after the last whole chunk that an earlier attempt wrote. */
async function fetchInto(attempt: Attempt, saveId: string, url: string, { transferId, keyEnvelope, size }: RelayIn) {
  const { signal } = attempt
  const disk = attempt.context.disk()
  // This first decryptor only tells the chunk size, which is needed to work out where the real one
  // starts.
  const { chunkSize } = createDecryptor({ transferId, keyEnvelope })
  if (!isReadableFile(size, chunkSize)) throw new WrongObjectError('the file’s chunks are out of range')
  let written = await disk.writeOpen(saveId, true)
  // Only whole chunks short of the full size can be continued. With chunks of 1000 bytes and a
  // file of 2500, 2000 saved bytes go on at chunk 2, while 1500 end inside a chunk and the save is
  // opened afresh.
  if (written > 0 && (written >= size || written % chunkSize !== 0)) written = await disk.writeOpen(saveId, false)

  const startIndex = written / chunkSize
  const decryptor = createDecryptor({ transferId, keyEnvelope, startIndex })
  const sink = decryptingSink(decryptor, size, async (plaintext) => {
    // Checked before each write, so that a chunk decrypted after the abort isn't appended to a
    // save that another attempt may be using.
    throwIfAborted(signal)
    await disk.writeAppend(saveId, plaintext)
    written += plaintext.length
    attempt.onProgress(written, size)
  })
  // From here on, sizes and offsets count encrypted bytes, whereas `written` and `size` count
  // plain ones.
  const total = ciphertextTotalSize(size, chunkSize)
  await streamCipher(url, total, sink, {
    overallMs: fileOverallMs(total),
    maxResumes: MAX_FILE_RESUMES,
    startAt: ciphertextOffsetForChunk(chunkSize, startIndex),
    refreshUrl: attempt.renewUrl,
    signal,
  })
  // Throws before the hash and the commit are reached, so an incomplete file is never committed.
  decryptor.assertComplete()
}

/** `tryLater` is called after a failure that may pass, such as a full disk. */
export async function downloadFromRelay(
  attempt: Attempt,
  saveId: string,
  url: string,
  relayIn: RelayIn | undefined,
  tryLater: () => void,
) {
  const { context, signal, send, update } = attempt
  try {
    // Thrown inside the try, so that a missing key ends as a resumable failure like other download
    // errors.
    if (!relayIn) throw new Error('the file’s key is missing')
    await fetchInto(attempt, saveId, url, relayIn)
    const sha256 = await context.disk().hash(saveId)
    throwIfAborted(signal)
    if (sha256 !== relayIn.sha256) {
      // The save is dropped because a later attempt would otherwise build on the wrong bytes.
      await attempt.discard(saveId)
      return update({ phase: 'failed', error: 'sha256 mismatch' })
    }
    await attempt.commit(saveId)
    throwIfAborted(signal)
    // Sent only after the commit: if committing fails, the server hasn't been told that the file
    // arrived.
    send({ type: 'file-relay-ack', transferId: relayIn.transferId })
    update({ phase: 'completed', progress: 1 })
  } catch (error) {
    // An aborted attempt leaves the view alone and schedules no retry.
    if (signal.aborted) return
    update({ phase: 'failed', error: `download failed: ${error}`, resumable: true })
    if (!isBrokenObject(error)) tryLater()
  }
}
