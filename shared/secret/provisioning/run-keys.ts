// The keys and tags of one run. Each depends on the run secret, which the service never sees.

import { x25519 } from '@noble/curves/ed25519.js'
import { hkdf } from '@noble/hashes/hkdf.js'
import { hmac } from '@noble/hashes/hmac.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { randomBytes } from '@noble/hashes/utils.js'
import { isAcceptableDevicePub } from '../../media/device-pub.ts'
import { bytesEqual, concat, lp } from '../bytes.ts'
import { orNull } from '../error.ts'
import { LABEL_CONFIRM_A, LABEL_CONFIRM_N, LABEL_MAC, LABEL_RUN } from '../labels.ts'
import { KEY_BYTES } from '../limits.ts'
import { demand } from './frame.ts'
import { type ByFlow, type ProvisionFlow, SECRET_LEN, SECRET_LEN_V2 } from './transcript.ts'

/**
 * Shared by all calls that pass no salt, so nothing may write to it.
 */
const NO_SALT = new Uint8Array(0)

/** One side's X25519 pair for one run. */
export interface ProvisionEphemeral {
  sk: Uint8Array
  pub: Uint8Array
}

/**
 * A fresh pair on each call. The caller owns `sk` and has to keep it until `provisionRunKeys` has
 * used it.
 */
export function newProvisionEphemeral(): ProvisionEphemeral {
  const sk = randomBytes(KEY_BYTES)
  return { sk, pub: x25519.getPublicKey(sk) }
}

/** `encKey` is for the key frame, `confKey` for both confirm tags. */
export function provisionRunKeys(
  myEphSk: Uint8Array,
  theirEphPub: Uint8Array,
  secret: Uint8Array,
  transcript: Uint8Array,
) {
  // Checked before any arithmetic, so an unacceptable key never meets our secret scalar.
  demand(isAcceptableDevicePub(theirEphPub), 'ephemeral')
  // A throw from the curve code becomes null here, which the next line turns into the same kind of
  // refusal as the other checks.
  const shared = orNull(() => x25519.getSharedSecret(myEphSk, theirEphPub))
  demand(shared, 'X25519 refused the ephemeral')
  demand(!bytesEqual(shared, new Uint8Array(KEY_BYTES)), 'all-zero ECDH')
  // The run secret is the HKDF salt and the transcript is part of the info. Two devices that
  // differ in one transcript bit, or in the secret, get unrelated keys, and their confirm tags
  // don't match. One expansion yields both keys, cut in half below.
  const keys: Uint8Array = hkdf(sha256, shared, secret, concat(lp(LABEL_RUN), transcript), 2 * KEY_BYTES)
  shared.fill(0)
  // Views, so that zeroing a key leaves no copy.
  return { encKey: keys.subarray(0, KEY_BYTES), confKey: keys.subarray(KEY_BYTES) }
}

/**
 * The secret is not used as the MAC key itself: HKDF first derives a key for this label, so one
 * secret under two labels gives two independent keys.
 */
export const macFromSecret = (secret: Uint8Array, label: string, message: Uint8Array): Uint8Array =>
  hmac(sha256, hkdf(sha256, secret, NO_SALT, lp(label), KEY_BYTES), message)

const helloMacWith =
  (secretLengths: ByFlow) =>
  (flow: ProvisionFlow, secret: Uint8Array, transcript: Uint8Array): Uint8Array => {
    // A flow that the table lacks reads as undefined, which equals no length. `helloMac` therefore
    // refuses "sas" and "pair", and only `helloMacV2` takes them.
    demand(secret.length === secretLengths[flow], 'secret length')
    return macFromSecret(secret, LABEL_MAC, transcript)
  }

export const helloMac = helloMacWith(SECRET_LEN)
export const helloMacV2 = helloMacWith(SECRET_LEN_V2)

/**
 * Each role has its own label, so one side's tag can't be sent back to it as the other side's.
 */
export const confirmTag = (confKey: Uint8Array, who: 'a' | 'n', transcript: Uint8Array): Uint8Array =>
  hmac(sha256, confKey, concat(lp(who === 'a' ? LABEL_CONFIRM_A : LABEL_CONFIRM_N), transcript))
