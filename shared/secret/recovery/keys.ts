/*
 * Turns the recovery key into the separate keys that a restore needs, and makes the proofs that
 * rest on them. One HKDF step per purpose gives a sealing pair, a MAC key and a signing pair, all
 * bound to the account. The MAC ties the account's anchor AIK to the recovery key, and the
 * signature ties a restore to one session, one nonce and one new roster. Signer and verifier build
 * their bytes through the same helper, so a field added there changes both.
 */
import { ed25519, x25519 } from '@noble/curves/ed25519.js'
import { hkdf } from '@noble/hashes/hkdf.js'
import { hmac } from '@noble/hashes/hmac.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { b64u, concat, fromB64, lp } from '../bytes.ts'
import { ensure } from '../error.ts'
import { isSecretUserId, lpId } from '../ids.ts'
import {
  CTX_RECOVERY_ANCHOR,
  CTX_RECOVERY_ANCHOR_KEY,
  CTX_RECOVERY_AUTH,
  CTX_RECOVERY_RESTORE,
  CTX_RECOVERY_X,
} from '../labels.ts'
import { CONNECTION_NONCE_BYTES, HASH_BYTES, KEY_BYTES, SECRET_RECOVERY_KEY_BYTES } from '../limits.ts'
import { signCtx, verifyText } from '../signature.ts'

/**
 * The two public halves are base64url text, the secrets raw bytes that `zeroRecovery` can wipe.
 */
export interface RecoveryKeys {
  /** The recovery blob is sealed to this pair. */
  recSk: Uint8Array
  recPub: string
  anchorKey: Uint8Array
  /** This pair signs a restore. */
  recAuthSk: Uint8Array
  recAuthPub: string
}

export function deriveRecoveryKeys(rk: Uint8Array, userId: string): RecoveryKeys {
  ensure(rk.length === SECRET_RECOVERY_KEY_BYTES && isSecretUserId(userId), 'bad-input', 'recovery derivation')
  // The account id is in the info beside the label, so the same `rk` under another account gives
  // other keys. Changing a label or this layout would make existing blobs and anchors unusable.
  const derive = (label: string) => hkdf(sha256, rk, new Uint8Array(), concat(lp(label), lp(userId)), KEY_BYTES)
  const recSk = derive(CTX_RECOVERY_X)
  const recAuthSk = derive(CTX_RECOVERY_AUTH)
  return {
    recSk,
    recPub: b64u(x25519.getPublicKey(recSk)),
    anchorKey: derive(CTX_RECOVERY_ANCHOR_KEY),
    recAuthSk,
    recAuthPub: b64u(ed25519.getPublicKey(recAuthSk)),
  }
}

/**
 * Overwrites the arrays in place, so whoever else holds them sees zeros too. Call it only after
 * the last use of these keys; the public strings remain.
 */
export function zeroRecovery({ recSk, anchorKey, recAuthSk }: RecoveryKeys): void {
  for (const secret of [recSk, anchorKey, recAuthSk]) secret.fill(0)
}

/** Anyone can seal a blob to `recPub`. Only the holder of the recovery key can make this, which names the true AIK. */
export function recoveryAnchor(anchorKey: Uint8Array, userId: string, anchorAikPub: string, recPub: string): string {
  const keys = [fromB64(anchorAikPub, KEY_BYTES, 'anchorAikPub'), fromB64(recPub, KEY_BYTES, 'recPub')]
  return b64u(hmac(sha256, anchorKey, concat(lp(CTX_RECOVERY_ANCHOR), lpId(userId), ...keys)))
}

/**
 * Both ids share one error text. The nonce limits the signature to one connection, and the roster
 * hash to one outcome.
 */
const restoreAuthBytes = (userId: string, sessionId: string, nonce: string, newRosterHash: string) =>
  concat(
    lpId(userId, 'restore ids'),
    lpId(sessionId, 'restore ids'),
    fromB64(nonce, CONNECTION_NONCE_BYTES, 'nonce'),
    fromB64(newRosterHash, HASH_BYTES, 'newRosterHash'),
  )

export const signRestoreAuth = (
  recAuthSk: Uint8Array,
  userId: string,
  sessionId: string,
  nonce: string,
  newRosterHash: string,
): string => b64u(signCtx(recAuthSk, CTX_RECOVERY_RESTORE, restoreAuthBytes(userId, sessionId, nonce, newRosterHash)))

/**
 * The bytes are passed as a function, so a malformed field is met inside `verifyText` and not
 * while its arguments are built.
 */
export const verifyRestoreAuth = (
  sig: unknown,
  recAuthPub: string,
  userId: string,
  sessionId: string,
  nonce: string,
  newRosterHash: string,
): boolean =>
  verifyText(recAuthPub, sig, CTX_RECOVERY_RESTORE, () => restoreAuthBytes(userId, sessionId, nonce, newRosterHash))
