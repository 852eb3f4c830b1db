// A device's public X25519 key.
import { bytesToHex } from '@noble/hashes/utils.js'
import { b64UrlOfSize } from '../base64url.ts'

export const DEVICE_KEY_BYTES = 32

/** With one of these as the public key, anyone can work out the shared secret. Little-endian. */
const LOW_ORDER_POINTS = [
  '00'.repeat(32),
  `01${'00'.repeat(31)}`,
  'e0eb7a7c3b41b8ae1656e3faf19fc46ada098deb9c32b1fd866205165f49b800',
  '5f9c95bca3508c24b1d0b1559c83ef5b04445cc4581c8e86d8224eddd09f1157',
  ...['ec', 'ed', 'ee'].map((low) => `${low}${'ff'.repeat(30)}7f`),
]

export function isAcceptableDevicePub(publicKey: Uint8Array): boolean {
  if (publicKey.length !== DEVICE_KEY_BYTES) return false
  const withoutTopBit = publicKey.map((byte, at) => (at === DEVICE_KEY_BYTES - 1 ? byte & 0x7f : byte))
  return !LOW_ORDER_POINTS.includes(bytesToHex(withoutTopBit))
}

export function parseDevicePub(text: string): Uint8Array | null {
  const publicKey = b64UrlOfSize(text, DEVICE_KEY_BYTES)
  return publicKey && isAcceptableDevicePub(publicKey) ? publicKey : null
}
