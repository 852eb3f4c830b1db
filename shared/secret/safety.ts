// The digits that people compare: a safety number for two accounts, and the numbers of one device.

import { sha256, sha512 } from '@noble/hashes/sha2.js'
import { b64u, compareBytes, concat, fromB64, lp, utf8 } from './bytes.ts'
import { ensure } from './error.ts'
import { lpId } from './ids.ts'
import { LABEL_FINGERPRINT, LABEL_SAFETY, SAFETY_SCAN_QR_PREFIX } from './labels.ts'
import { KEY_BYTES } from './limits.ts'

/** Makes the search for another key with the same digits that many times dearer. */
const SAFETY_ITERATIONS = 5200
const HALF_BYTES = 30
const GROUP_BYTES = 5
const GROUP_DIGITS = 5
/**
 * 30 bytes in groups of 5 make 6 groups for each party, so 12 in a safety number.
 */
const HALF_GROUPS = HALF_BYTES / GROUP_BYTES
const DEVICE_GROUPS = 4

interface SafetyParty {
  userId: string
  aikPub: string
}

function half({ userId, aikPub }: SafetyParty): Uint8Array {
  const id = lpId(userId, 'safety number party')
  const aik = fromB64(aikPub, KEY_BYTES, 'aikPub')
  let digest = sha512(concat(lp(LABEL_SAFETY), id, aik))
  // Each round needs the digest of the one before, so the rounds cannot be skipped or run side by
  // side.
  for (let round = 0; round < SAFETY_ITERATIONS; round++) digest = sha512(concat(digest, aik))
  return digest.slice(0, HALF_BYTES)
}

/**
 * Byte order differs from JavaScript's own string order: U+FF5E sorts before an emoji in UTF-8 but
 * after it in UTF-16 units. Both sides must use the same order to get the same digits.
 */
const cmpUtf8 = (a: string, b: string) => compareBytes(utf8(a), utf8(b))

function ordered(a: SafetyParty, b: SafetyParty): [Uint8Array, Uint8Array] {
  // Equal IDs would leave the order to the arguments, and the two sides could then differ.
  ensure(a.userId !== b.userId, 'bad-input', 'safety number parties')
  return cmpUtf8(a.userId, b.userId) < 0 ? [half(a), half(b)] : [half(b), half(a)]
}

function digitGroup(bytes: Uint8Array, index: number): string {
  const group = bytes.subarray(index * GROUP_BYTES, (index + 1) * GROUP_BYTES)
  // Multiplies instead of shifting, since 40 bits overflow the 32-bit operators but fit a number
  // exactly. Bytes 0, 0, 1, 134, 167 give 100007, which becomes 7 and is padded to '00007'.
  const value = group.reduce((sum, byte) => sum * 256 + byte, 0)
  return String(value % 10 ** GROUP_DIGITS).padStart(GROUP_DIGITS, '0')
}

const digitGroups = (bytes: Uint8Array, count: number): string[] =>
  Array.from({ length: count }, (_, index) => digitGroup(bytes, index))

/** Twelve groups, the same whichever party comes first. */
export function safetyNumber(a: SafetyParty, b: SafetyParty): string[] {
  const [first, second] = ordered(a, b)
  return digitGroups(first, HALF_GROUPS).flatMap((group, index) => [group, digitGroup(second, index)])
}

export const safetyScanQr = (displaying: SafetyParty, other: SafetyParty): string =>
  `${SAFETY_SCAN_QR_PREFIX}${displaying.userId}:${b64u(concat(...ordered(displaying, other)))}`

/**
 * The contact is the one displaying, so the arguments are swapped: a user's own code does not
 * match.
 */
export const safetyScanQrMatches = (scanned: unknown, own: SafetyParty, contact: SafetyParty): boolean =>
  typeof scanned === 'string' && scanned === safetyScanQr(contact, own)

export const deviceFingerprint = (edPub: string): string[] =>
  digitGroups(sha256(concat(lp(LABEL_FINGERPRINT), fromB64(edPub, KEY_BYTES, 'edPub'))), DEVICE_GROUPS)
