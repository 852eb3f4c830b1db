// A device signs the header and the hash of the ciphertext, so the vault can sign without seeing the message.

import { sha256 } from '@noble/hashes/sha2.js'
import { b64Bytes, b64u, canonicalBytes, concat, fromB64, utf8 } from '../bytes.ts'
import { ensure, orNull } from '../error.ts'
import { CTX_MSG_SIG, CTX_MSG_SIG_V2 } from '../labels.ts'
import { HASH_BYTES, SECRET_CT_B64_MAX, SECRET_CT_B64_MIN, SECRET_CT_V2_B64_MAX, SIG_BYTES } from '../limits.ts'
import { signCtx, verifyCtx } from '../signature.ts'
import { isV2Header } from './header.ts'
import { ENVELOPE_V2_VERSION, type EnvelopeVersion, type SecretEnvelope } from './types.ts'

const labelFor = (header: Uint8Array) => (isV2Header(header) ? CTX_MSG_SIG_V2 : CTX_MSG_SIG)

function messageSigBytes(header: Uint8Array, ctHash: Uint8Array): Uint8Array {
  ensure(ctHash.length === HASH_BYTES, 'bad-input', 'ct hash')
  return concat(header, ctHash)
}

export const signMessage = (edSk: Uint8Array, header: Uint8Array, ctHash: Uint8Array): string =>
  b64u(signCtx(edSk, labelFor(header), messageSigBytes(header, ctHash)))

export const verifyMessageHash = (edPub: Uint8Array, header: Uint8Array, ctHash: Uint8Array, sig: unknown): boolean =>
  orNull(() => verifyCtx(edPub, fromB64(sig, SIG_BYTES, 'sig'), labelFor(header), messageSigBytes(header, ctHash))) ===
  true

export const verifyMessage = (edPub: Uint8Array, header: Uint8Array, ct: Uint8Array, sig: unknown): boolean =>
  verifyMessageHash(edPub, header, sha256(ct), sig)

/** The bytes of a well-formed ciphertext of that version, else null. */
export function ctBytes(ct: unknown, version: EnvelopeVersion): Uint8Array | null {
  const maxLength = version === ENVELOPE_V2_VERSION ? SECRET_CT_V2_B64_MAX : SECRET_CT_B64_MAX
  if (typeof ct !== 'string' || ct.length < SECRET_CT_B64_MIN || ct.length > maxLength) return null
  return b64Bytes(ct, maxLength)
}

export const ctHashB64 = (ct: string): string =>
  b64u(sha256(canonicalBytes(ct, 'bad-input', 'ct is not base64url', 'ct not canonical base64url')))

/** The identity of one envelope. The wraps are left out: each device gets other ones. */
export const envelopeDigest = ({ header, ct, sig }: Pick<SecretEnvelope, 'header' | 'ct' | 'sig'>): string =>
  b64u(sha256(utf8(`${header}.${ct}.${sig}`)))
