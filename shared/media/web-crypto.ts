// The platform's cryptography, which works beside the page's thread.
import { bytesToHex } from '@noble/hashes/utils.js'

export type OwnBytes = Uint8Array<ArrayBuffer>

const fillsItsBuffer = (bytes: Uint8Array): bytes is OwnBytes =>
  bytes.buffer instanceof ArrayBuffer && bytes.byteLength === bytes.buffer.byteLength

/** Copies a view of a larger buffer: handing it over as it is would send the whole buffer. */
export const exactBytes = (bytes: Uint8Array): OwnBytes => (fillsItsBuffer(bytes) ? bytes : new Uint8Array(bytes))

export const randomBytes = (count: number): OwnBytes => crypto.getRandomValues(new Uint8Array(count))

export const sha256Hex = async (bytes: Uint8Array): Promise<string> =>
  bytesToHex(new Uint8Array(await crypto.subtle.digest('SHA-256', exactBytes(bytes))))

/** AES-GCM with a tag of 16 bytes, in one direction. The key is imported once, at the first use. */
export function aesGcm(rawKey: Uint8Array, use: 'encrypt' | 'decrypt') {
  const importKey = () => crypto.subtle.importKey('raw', exactBytes(rawKey), 'AES-GCM', false, [use])
  let key: ReturnType<typeof importKey> | undefined

  return async (nonce: Uint8Array, aad: Uint8Array, data: Uint8Array): Promise<OwnBytes> => {
    key ??= importKey()
    const algorithm = { name: 'AES-GCM', iv: exactBytes(nonce), additionalData: exactBytes(aad) }
    return new Uint8Array(await crypto.subtle[use](algorithm, await key, exactBytes(data)))
  }
}
