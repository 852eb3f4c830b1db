const RANDOM_RANGE = 2 ** 40
const RANDOM_DIGITS = 8 // 2^40 - 1 in base 36

/**
 * Names one send, so that the server applies it once however often it is written. `prefix` is empty for a direct
 * message, "g" for a group and "c" for a channel; each sender counts its own `sequence` from 1.
 */
export function mintSendNonce(prefix: string, sequence: number, now = Date.now(), random = Math.random): string {
  const salt = Math.floor(random() * RANDOM_RANGE)
  return `${prefix}${now.toString(36)}-${sequence.toString(36)}-${salt.toString(36).padStart(RANDOM_DIGITS, '0')}`
}
