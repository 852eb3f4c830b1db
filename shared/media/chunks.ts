// Encrypts and decrypts one object, chunk by chunk. Await each chunk before the next.
import { KEY_BYTES, parseKeyEnvelope, requireChunkSize, serializeKeyEnvelope } from './envelope.ts'
import { EnvelopeError } from './envelope-error.ts'
import { DEFAULT_CHUNK_SIZE, TAG_BYTES } from './layout.ts'
import { aesGcm, type OwnBytes, randomBytes } from './web-crypto.ts'

const NONCE_BYTES = 12

interface Encryptor {
  readonly keyEnvelope: string
  readonly chunkSize: number
  encryptChunk(index: number, plaintext: Uint8Array, isFinal: boolean): Promise<OwnBytes>
}

/**
 * `nextIndex` moves only after a chunk has authenticated, so after a failure it still names the
 * chunk to pass in again.
 */
export interface Decryptor {
  readonly chunkSize: number
  readonly finished: boolean
  readonly nextIndex: number
  decryptChunk(index: number, ciphertext: Uint8Array, isFinal: boolean): Promise<OwnBytes>
  /** Without this, an object cut short between two chunks would pass as whole. */
  assertComplete(): void
}

function requireTransferId(transferId: string): Uint8Array {
  if (transferId === '') throw new EnvelopeError('parse', 'transferId must not be empty')
  return new TextEncoder().encode(transferId)
}

/**
 * Beyond the safe integers `next++` would stop being exact, and BigInt throws on a fraction.
 */
function requireIndex(index: number): number {
  if (!Number.isSafeInteger(index) || index < 0) throw new EnvelopeError('order', `invalid chunk index ${index}`)
  return index
}

/** The index, big-endian. Every object has a key of its own, so no nonce is used twice. */
function nonceForIndex(index: number): Uint8Array {
  // Index 1 gives eleven zero bytes and then 01; the first four bytes stay zero for every index.
  const nonce = new Uint8Array(NONCE_BYTES)
  new DataView(nonce.buffer).setBigUint64(NONCE_BYTES - 8, BigInt(index))
  return nonce
}

/** Index (8, big-endian) | final (1) | transfer id. */
function buildAad(transferId: Uint8Array, index: number, isFinal: boolean): Uint8Array {
  // The transfer id needs no length before it, because what precedes it is always nine bytes wide.
  // Index 1, final, 'm1' gives 0000000000000001, 01, 6d31.
  const aad = new Uint8Array(9 + transferId.length)
  new DataView(aad.buffer).setBigUint64(0, BigInt(index))
  aad[8] = isFinal ? 1 : 0
  aad.set(transferId, 9)
  return aad
}

/**
 * Keeps the order for both directions. `expect` checks without changing anything and `advance` is
 * called after the cipher succeeds, so a refused or failed chunk leaves its turn open. That is
 * also why calls must not overlap: a second call made during the first would still find the old
 * `next`, and in encryption would use its nonce again.
 */
function createTurns(step: string, startIndex: number) {
  const turns = {
    next: requireIndex(startIndex),
    finished: false,
    expect(index: number) {
      // Comes before the index check, since `next` has moved on past the final chunk too.
      if (turns.finished) throw new EnvelopeError('state', `${step} called after the final chunk`)
      if (requireIndex(index) !== turns.next) {
        throw new EnvelopeError('order', `expected chunk ${turns.next}, got ${index}`)
      }
    },
    advance(isFinal: boolean) {
      turns.next++
      turns.finished = isFinal
    },
  }
  return turns
}

const wrongSize = (message: string) => new EnvelopeError('chunk-size', message)

/**
 * Full chunks before the last are what lets a chunk's offset be worked out from its index alone.
 */
function assertFullChunk(length: number, full: number) {
  if (length !== full) throw wrongSize(`non-final chunk must be exactly ${full} bytes, got ${length}`)
}

/**
 * With chunks of 4 bytes, a non-final chunk has exactly 20 and a final one 16 to 20. Just the tag
 * is an empty final chunk, as an empty object has.
 */
function assertChunkLayout(length: number, chunkSize: number, isFinal: boolean) {
  if (length < TAG_BYTES) throw wrongSize(`chunk shorter than the ${TAG_BYTES}-byte tag`)
  if (!isFinal) assertFullChunk(length, chunkSize + TAG_BYTES)
  if (length > chunkSize + TAG_BYTES) throw wrongSize('final chunk exceeds the layout maximum')
}

/** Draws a fresh key. `transferId` binds the chunks to their object. */
export function createEncryptor(options: { transferId: string; chunkSize?: number }): Encryptor {
  const transferId = requireTransferId(options.transferId)
  const chunkSize = requireChunkSize(options.chunkSize ?? DEFAULT_CHUNK_SIZE)
  const key = randomBytes(KEY_BYTES)
  const encrypt = aesGcm(key, 'encrypt')
  const turns = createTurns('encryptChunk', 0)

  return {
    keyEnvelope: serializeKeyEnvelope({ key, chunkSize }),
    chunkSize,
    async encryptChunk(index, plaintext, isFinal) {
      turns.expect(index)
      if (!isFinal) assertFullChunk(plaintext.length, chunkSize)
      if (plaintext.length > chunkSize)
        throw wrongSize(`final chunk exceeds chunkSize ${chunkSize}: ${plaintext.length}`)
      const ciphertext = await encrypt(nonceForIndex(index), buildAad(transferId, index, isFinal), plaintext)
      turns.advance(isFinal)
      return ciphertext
    },
  }
}

/**
 * With a `startIndex` above 0 the chunks before it are never seen here, so `assertComplete` then
 * speaks only for those from there on.
 */
export function createDecryptor(options: { transferId: string; keyEnvelope: string; startIndex?: number }): Decryptor {
  const transferId = requireTransferId(options.transferId)
  const { key, chunkSize } = parseKeyEnvelope(options.keyEnvelope)
  const decrypt = aesGcm(key, 'decrypt')
  const turns = createTurns('decryptChunk', options.startIndex ?? 0)

  return {
    chunkSize,
    // A getter, as a value copied at creation would stay false for good.
    get finished() {
      return turns.finished
    },
    get nextIndex() {
      return turns.next
    },
    async decryptChunk(index, ciphertext, isFinal) {
      turns.expect(index)
      assertChunkLayout(ciphertext.length, chunkSize, isFinal)
      // The `catch` covers decryption alone, so errors of order, state and size keep their own
      // kinds.
      const plaintext = await decrypt(nonceForIndex(index), buildAad(transferId, index, isFinal), ciphertext).catch(
        () => {
          throw new EnvelopeError('auth', `chunk ${index} failed authentication`)
        },
      )
      turns.advance(isFinal)
      return plaintext
    },
    assertComplete() {
      if (!turns.finished) throw new EnvelopeError('incomplete', 'stream ended before the final chunk was seen')
    },
  }
}
