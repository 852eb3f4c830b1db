// The recovery key as a person keeps it: its 128 bits and 12 check bits as 28 characters, or a QR code.

import { sha256 } from '@noble/hashes/sha2.js'
import { randomBytes } from '@noble/hashes/utils.js'
import { isRecord, parseJson } from '../../json.ts'
import { concat, lp } from '../bytes.ts'
import { fromCrockford, inGroupsOfFour, plainCrockford, toCrockford } from '../crockford.ts'
import { ensure } from '../error.ts'
import { CTX_RECOVERY_CHECK, RECOVERY_QR_TYPE } from '../labels.ts'
import { SECRET_RECOVERY_CODE_LEN, SECRET_RECOVERY_KEY_BYTES } from '../limits.ts'

/**
 * Compared strictly on reading, so the text "1" doesn't pass for the number.
 */
const QR_VERSION = 1
/**
 * Exactly t, v, u and k. A fifth field makes the QR invalid, even if the four are right.
 */
const QR_FIELD_COUNT = 4

export type RecoveryCodeFault = 'chars' | 'length' | 'checksum'
export type ParsedRecoveryCode = { ok: true; rk: Uint8Array } | { ok: false; reason: RecoveryCodeFault }

export const generateRecoveryKey = (): Uint8Array => randomBytes(SECRET_RECOVERY_KEY_BYTES)

const recoveryCheck = (rk: Uint8Array) => sha256(concat(lp(CTX_RECOVERY_CHECK), rk))

export function encodeRecoveryCode(rk: Uint8Array): string {
  ensure(rk.length === SECRET_RECOVERY_KEY_BYTES, 'bad-input', 'rk length')
  // The whole hash goes in and the length cuts it: 28 characters of 5 bits carry 140 bits, the 128
  // of the key and the first 12 of the hash.
  return toCrockford(concat(rk, recoveryCheck(rk)), SECRET_RECOVERY_CODE_LEN)
}

export const formatRecoveryCode = inGroupsOfFour

/**
 * Reports the first fault in a fixed order: characters, then length, then checksum. Input that
 * isn't a string counts as bad characters.
 */
export function parseRecoveryCode(typed: unknown): ParsedRecoveryCode {
  const code = typeof typed === 'string' ? plainCrockford(typed) : null
  if (code === null) return { ok: false, reason: 'chars' }
  if (code.length !== SECRET_RECOVERY_CODE_LEN) return { ok: false, reason: 'length' }
  // The first 16 bytes are the key. The check bits behind them are dropped here, and tested by
  // encoding the key again.
  const rk = fromCrockford(code).slice(0, SECRET_RECOVERY_KEY_BYTES)
  // Comparing whole codes covers key and check bits at once. With 12 check bits, about one random
  // mistake in 4096 still passes.
  return encodeRecoveryCode(rk) === code ? { ok: true, rk } : { ok: false, reason: 'checksum' }
}

export const buildRecoveryQr = (userId: string, rk: Uint8Array): string =>
  JSON.stringify({ t: RECOVERY_QR_TYPE, v: QR_VERSION, u: userId, k: encodeRecoveryCode(rk) })

export function parseRecoveryQr(scanned: string, userId: string): Uint8Array | null {
  const qr = parseJson(scanned)
  if (!isRecord(qr) || Object.keys(qr).length !== QR_FIELD_COUNT) return null
  if (qr.t !== RECOVERY_QR_TYPE || qr.v !== QR_VERSION || qr.u !== userId) return null
  // `qr.k` can still be of any type here. The parser takes unknown input, so a number ends as null
  // and not as a throw.
  const parsed = parseRecoveryCode(qr.k)
  return parsed.ok ? parsed.rk : null
}
