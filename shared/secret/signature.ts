// The only place where a secret-chat signature is judged. Node and WebCrypto judge a torsioned R otherwise and accept
// a forgery under a small-order key, so page, main process and service must all come through here.

import { ed25519 } from '@noble/curves/ed25519.js'
import { concat, fromB64, lp } from './bytes.ts'
import { orNull } from './error.ts'
import { isAcceptableSigningPub } from './keys.ts'
import { KEY_BYTES, SIG_BYTES } from './limits.ts'

export const signCtx = (sk: Uint8Array, label: string, message: Uint8Array): Uint8Array =>
  ed25519.sign(concat(lp(label), message), sk)

export const verifyCtx = (pub: Uint8Array, sig: Uint8Array, label: string, message: Uint8Array): boolean =>
  orNull(
    () =>
      sig.length === SIG_BYTES &&
      isAcceptableSigningPub(pub) &&
      ed25519.verify(sig, concat(lp(label), message), pub, { zip215: false }),
  ) === true

/** `verifyCtx` for a key and a signature as they travel. False too when `message` refuses its fields. */
export const verifyText = (pub: string, sig: unknown, label: string, message: () => Uint8Array): boolean =>
  orNull(() => verifyCtx(fromB64(pub, KEY_BYTES, 'pub'), fromB64(sig, SIG_BYTES, 'sig'), label, message())) === true
