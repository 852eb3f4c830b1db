// The signatures that speak for an account beside its rosters. Signing throws at malformed fields; verifying never does.

import { b64u, concat, fromB64, lp, u64be } from '../bytes.ts'
import { ensure } from '../error.ts'
import { isResetId, lpId } from '../ids.ts'
import { aikPubOf } from '../keys.ts'
import { CTX_CLAIM, CTX_RESET, CTX_RESET_CHECK, CTX_VETO } from '../labels.ts'
import { CONNECTION_NONCE_BYTES, HASH_BYTES, KEY_BYTES, SECRET_SDID_BYTES } from '../limits.ts'
import { signCtx, verifyText } from '../signature.ts'

const resetLinkBytes = (userId: string, oldAikPub: string, newAikPub: string, newRosterHash: string) =>
  concat(
    lpId(userId),
    fromB64(oldAikPub, KEY_BYTES, 'oldAikPub'),
    fromB64(newAikPub, KEY_BYTES, 'newAikPub'),
    fromB64(newRosterHash, HASH_BYTES, 'newRosterHash'),
  )

/** The old AIK hands the account to the new AIK, and to exactly this first roster of the new chain. */
export const signResetLink = (oldAikSk: Uint8Array, userId: string, newAikPub: string, newRosterHash: string): string =>
  b64u(signCtx(oldAikSk, CTX_RESET, resetLinkBytes(userId, b64u(aikPubOf(oldAikSk)), newAikPub, newRosterHash)))

export const verifyResetLink = (
  sig: unknown,
  userId: string,
  oldAikPub: string,
  newAikPub: string,
  newRosterHash: string,
): boolean => verifyText(oldAikPub, sig, CTX_RESET, () => resetLinkBytes(userId, oldAikPub, newAikPub, newRosterHash))

const claimBytes = (userId: string, sessionId: string, sdId: string, nonce: string) =>
  concat(
    lpId(userId, 'claim ids'),
    lpId(sessionId, 'claim ids'),
    fromB64(sdId, SECRET_SDID_BYTES, 'sdId'),
    fromB64(nonce, CONNECTION_NONCE_BYTES, 'nonce'),
  )

/** Binds one connection, by its nonce, to a listed device. */
export const signClaim = (edSk: Uint8Array, userId: string, sessionId: string, sdId: string, nonce: string): string =>
  b64u(signCtx(edSk, CTX_CLAIM, claimBytes(userId, sessionId, sdId, nonce)))

export const verifyClaim = (
  sig: unknown,
  edPub: string,
  userId: string,
  sessionId: string,
  sdId: string,
  nonce: string,
): boolean => verifyText(edPub, sig, CTX_CLAIM, () => claimBytes(userId, sessionId, sdId, nonce))

function vetoBytes(userId: string, resetId: string): Uint8Array {
  ensure(isResetId(resetId), 'bad-input', 'veto ids')
  return concat(lpId(userId, 'veto ids'), lp(resetId))
}

/** Stops a pending identity reset. */
export const signVeto = (aikSk: Uint8Array, userId: string, resetId: string): string =>
  b64u(signCtx(aikSk, CTX_VETO, vetoBytes(userId, resetId)))

export const verifyVeto = (sig: unknown, aikPub: string, userId: string, resetId: string): boolean =>
  verifyText(aikPub, sig, CTX_VETO, () => vetoBytes(userId, resetId))

const resetCheckBytes = (userId: string, ts: number) => concat(lpId(userId), u64be(ts))

/** Asks, without a login, whether a reset is pending. */
export const signResetCheck = (aikSk: Uint8Array, userId: string, ts: number): string =>
  b64u(signCtx(aikSk, CTX_RESET_CHECK, resetCheckBytes(userId, ts)))

export const verifyResetCheck = (sig: unknown, aikPub: string, userId: string, ts: number): boolean =>
  verifyText(aikPub, sig, CTX_RESET_CHECK, () => resetCheckBytes(userId, ts))
