// AIK: the account's identity key (Ed25519), which signs its rosters. HK: a history key (X25519), which all devices
// of the account share. A device has an X25519 pair to receive seals and an Ed25519 pair to sign.

import { ed25519, x25519 } from '@noble/curves/ed25519.js'
import { bytesToNumberLE } from '@noble/curves/utils.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { randomBytes } from '@noble/hashes/utils.js'
import { isAcceptableDevicePub } from '../media/device-pub.ts'
import { b64u, concat, fromB64, lp } from './bytes.ts'
import { ensure, orNull } from './error.ts'
import { CTX_HK_ID } from './labels.ts'
import { KEY_BYTES, SECRET_HK_ID_BYTES, SECRET_SDID_BYTES } from './limits.ts'

const FIELD_PRIME = 2n ** 255n - 19n
/** Enough for the rosters of some hundred contacts; a server that sends ever new keys can't grow it further. */
const ACCEPTED_KEYS_MAX = 8192

export interface SecretDeviceKeys {
  xSk: Uint8Array
  xPub: Uint8Array
  edSk: Uint8Array
  edPub: Uint8Array
  sdId: string
}

/** Below the prime, which also means a clear top bit, and not of small order. */
export const isCanonicalX25519Pub = (pub: Uint8Array): boolean =>
  isAcceptableDevicePub(pub) && bytesToNumberLE(pub) < FIELD_PRIME

/** The torsion test costs more than a signature check, and every message names the same few keys. */
const acceptedKeys = new Set<string>()

function rememberAccepted(key: string): void {
  acceptedKeys.delete(key)
  acceptedKeys.add(key)
  if (acceptedKeys.size <= ACCEPTED_KEYS_MAX) return
  const [leastRecent] = acceptedKeys
  if (leastRecent) acceptedKeys.delete(leastRecent)
}

function isPrimeOrderPoint(pub: Uint8Array): boolean {
  const point = orNull(() => ed25519.Point.fromBytes(pub, false))
  return point !== null && !point.isSmallOrder() && point.isTorsionFree()
}

export function isAcceptableSigningPub(pub: Uint8Array): boolean {
  if (pub.length !== KEY_BYTES) return false
  const key = b64u(pub)
  if (!acceptedKeys.has(key) && !isPrimeOrderPoint(pub)) return false
  rememberAccepted(key)
  return true
}

export const sdIdOf = (edPub: Uint8Array): string => b64u(sha256(edPub).subarray(0, SECRET_SDID_BYTES))

export function hkIdOf(hkPub: Uint8Array | string): string {
  const key = typeof hkPub === 'string' ? fromB64(hkPub, KEY_BYTES, 'hkPub') : hkPub
  return b64u(sha256(concat(lp(CTX_HK_ID), key)).subarray(0, SECRET_HK_ID_BYTES))
}

export function secretDeviceKeysFrom(xSk: Uint8Array, edSk: Uint8Array): SecretDeviceKeys {
  ensure(xSk.length === KEY_BYTES && edSk.length === KEY_BYTES, 'bad-input', 'device secret length')
  const edPub = ed25519.getPublicKey(edSk)
  return { xSk, xPub: x25519.getPublicKey(xSk), edSk, edPub, sdId: sdIdOf(edPub) }
}

export const generateSecretDeviceKeys = (): SecretDeviceKeys =>
  secretDeviceKeysFrom(randomBytes(KEY_BYTES), randomBytes(KEY_BYTES))

export const generateAik = (): Uint8Array => randomBytes(KEY_BYTES)

export function aikPubOf(aikSk: Uint8Array): Uint8Array {
  ensure(aikSk.length === KEY_BYTES, 'bad-input', 'AIK length')
  return ed25519.getPublicKey(aikSk)
}

export const generateHk = (): Uint8Array => randomBytes(KEY_BYTES)

export function hkFromSecret(sk: Uint8Array): { hkPub: string; hkId: string } {
  ensure(sk.length === KEY_BYTES, 'bad-input', 'HK length')
  const hkPub = x25519.getPublicKey(sk)
  return { hkPub: b64u(hkPub), hkId: hkIdOf(hkPub) }
}
