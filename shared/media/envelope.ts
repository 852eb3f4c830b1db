// A media object's key and chunk size as one short text.
import { b64UrlToBytes, bytesToB64Url } from '../base64url.ts'
import { isRecord, parseJson } from '../json.ts'
import { EnvelopeError } from './envelope-error.ts'

export const KEY_BYTES = 32
const ENVELOPE_VERSION = 1
const ENVELOPE_ALG = 'A256GCM'

/** What it takes to decrypt one media object. */
export interface ContentKey {
  key: Uint8Array
  chunkSize: number
}

/** Wraps and seals carry the chunk size in four bytes. */
export const isValidChunkSize = (size: number): boolean => Number.isInteger(size) && size >= 1 && size < 2 ** 32

export function serializeKeyEnvelope({ key, chunkSize }: ContentKey): string {
  const envelope = { v: ENVELOPE_VERSION, alg: ENVELOPE_ALG, k: bytesToB64Url(key), cs: chunkSize }
  return bytesToB64Url(new TextEncoder().encode(JSON.stringify(envelope)))
}

const unparsable = (message: string) => new EnvelopeError('parse', message)

/** Not `String(value)`, which throws for an object with a field named "toString". */
const shown = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

export function requireChunkSize(size: unknown): number {
  if (typeof size !== 'number' || !isValidChunkSize(size)) throw unparsable(`invalid chunkSize ${shown(size)}`)
  return size
}

/** Refuses everything but the four known fields with their known values. */
export function parseKeyEnvelope(text: unknown): ContentKey {
  if (typeof text !== 'string') throw unparsable('keyEnvelope must be a string')
  const envelope = parseJson(new TextDecoder().decode(b64UrlToBytes(text)))
  if (envelope === undefined) throw unparsable('keyEnvelope is not valid JSON')
  if (!isRecord(envelope)) throw unparsable('keyEnvelope must be a JSON object')

  const names = Object.keys(envelope).sort()
  if (names.length !== 4 || names.join() !== 'alg,cs,k,v') {
    throw unparsable(`unexpected envelope fields: [${names.join(', ')}]`)
  }
  const { v, alg, k, cs } = envelope
  if (v !== ENVELOPE_VERSION) throw unparsable(`unsupported envelope version ${shown(v)}`)
  if (alg !== ENVELOPE_ALG) throw unparsable(`unsupported alg ${shown(alg)}`)
  if (typeof k !== 'string') throw unparsable('k must be a base64url string')
  const chunkSize = requireChunkSize(cs)
  const key = b64UrlToBytes(k)
  if (key.length !== KEY_BYTES) throw unparsable(`key must be ${KEY_BYTES} bytes, got ${key.length}`)
  return { key, chunkSize }
}
