// The `secret` channels that change the account's devices and keys. Those that show a code: `secret-codes.ts`.

import { CH } from '../../bridge/channels.ts'
import { isRecord } from '../../shared/json.ts'
import { SECRET_MAX_DEVICES, SECRET_RESET_ID_MAX, SECRET_SIG_B64_LEN } from '../../shared/secret/limits.ts'
import {
  anyOrMine,
  checked,
  checkedFields,
  isB64,
  isData,
  isId,
  isKey,
  isLabel,
  isListOf,
  isOptional,
  isPage,
  isPlatform,
  isRingStep,
  isSafeInteger,
  mine,
  mySession,
  serve,
} from './secret-rules.ts'

const BLOB_MAX_CHARS = 4100
const REASON_MAX_CHARS = 32

/**
 * Bounded by the largest number of devices; an empty list passes, which `isSomeSdIds` rules out
 * where at least one device must be named.
 */
const isSdIds = isListOf(isKey, SECRET_MAX_DEVICES)
const isSomeSdIds = (value: unknown): value is string[] => isSdIds(value) && value.length > 0
/**
 * `null` is a valid value here and reaches the vault as such; a missing argument is not the same
 * and is refused.
 */
const isBlob = (value: unknown): value is string | null => value === null || isB64(BLOB_MAX_CHARS)(value)

/**
 * These are the later steps of an approval that a channel in `secret-codes.ts` has begun.
 */
function serveApproving() {
  // `fromSession` names the other side, so it is checked only for its form; comparing it with the
  // own session, as `mySession` does, would refuse every real caller.
  serve(CH.secret.approveHello, ({ approving }, fromSession, data) =>
    approving.approveHello(checked(fromSession, isId()), checked(data, isData)),
  )
  // Takes nothing from the page, so extra arguments are ignored.
  serve(CH.secret.approveConsent, ({ approving }) => approving.approveConsent())
  serve(CH.secret.approveFinish, ({ approving }, fromSession, data) =>
    approving.approveFinish(checked(fromSession, isId()), checked(data, isData)),
  )
  serve(CH.secret.approveRetry, ({ approving }, userId) => approving.approveRetry(mine(userId)))
}

function serveRemoval() {
  serve(CH.secret.removeDevice, ({ removal }, userId, sdId) => {
    // Here and below, the form of the other arguments is checked before the account. A call that
    // is wrong in both ways is therefore refused with 'bad input' and not with 'not this login'.
    const device = checked(sdId, isData)
    return removal.removeDevice(mine(userId), device)
  })
  serve(CH.secret.lostOrStolen, ({ removal }, userId, sessionId, nonce, lostSdIds) => {
    // The list must name at least one device. For user 'bob' with an empty list while 'alice' is
    // signed in, this line throws first, and the refusal is 'bad input'.
    const rest = [checked(nonce, isId()), checked(lostSdIds, isSomeSdIds)] as const
    return removal.lostOrStolen(mine(userId), mySession(sessionId), ...rest)
  })
  serve(CH.secret.removeSelf, ({ removal }, userId) => removal.removeSelf(mine(userId)))
  serve(CH.secret.wipe, ({ removal }, userId) => removal.wipe(mine(userId)))
}

/**
 * Picks the third argument of a call, the address, which the operation itself does not receive. It
 * suits only channels that send the address in that position.
 */
const shownServer = (_userId: unknown, _what: unknown, address: unknown) => address

function servePublishing() {
  serve(CH.secret.heldNext, ({ publishing }, userId) => publishing.heldNext(mine(userId)))
  serve(CH.secret.upgradeV2, ({ publishing }, userId) => publishing.upgradeV2(mine(userId)))
  serve(CH.secret.resetIdentity, ({ publishing }, userId, sessionId, nonce, label, platform) => {
    const rest = [checked(nonce, isId()), checked(label, isLabel), checked(platform, isPlatform)] as const
    // Account and session must both be those of the current login; the nonce, label and platform
    // are checked for form alone.
    return publishing.resetIdentity(mine(userId), mySession(sessionId), ...rest)
  })
  serve(
    CH.secret.vetoSig,
    ({ publishing }, userId, resetId) => {
      const reset = checked(resetId, isId(SECRET_RESET_ID_MAX))
      // `anyOrMine` lets this work while signed out, so that a reset can still be vetoed then.
      // While someone is signed in, another user's id is refused.
      return publishing.vetoSig(anyOrMine(userId), reset)
    },
    shownServer,
  )
  serve(
    CH.secret.resetCheckSig,
    ({ publishing }, userId, ts) => {
      const time = checked(ts, isSafeInteger)
      // Follows the same account rule as the veto. The time must be a safe integer, so fractions
      // and numeric strings do not get through.
      return publishing.resetCheckSig(anyOrMine(userId), time)
    },
    shownServer,
  )
}

function serveRecovery() {
  serve(CH.secret.recoverySaved, ({ recovery }, userId) => recovery.recoverySaved(mine(userId)))
  serve(CH.secret.recoveryRemove, ({ recovery }, userId) => recovery.recoveryRemove(mine(userId)))
}

/**
 * Serves the steps of a restore, which the page drives call by call; typing the code itself goes
 * through `restoreFromWindow` in `secret-codes.ts`.
 */
function serveRestore() {
  serve(CH.secret.restoreBlob, ({ restore }, userId, blob, updatedAt) => {
    // `updatedAt` may be left out, but if given it must be a whole number: 1.5 is refused.
    const rest = [checked(blob, isBlob), checked(updatedAt, isOptional(isSafeInteger))] as const
    return restore.restoreBlob(mine(userId), ...rest)
  })
  serve(CH.secret.restorePage, ({ restore }, userId, page) => {
    const served = checked(page, isPage)
    return restore.restorePage(mine(userId), served)
  })
  serve(CH.secret.restoreRingStep, ({ restore }, userId, step) => {
    const next = checked(step, isRingStep)
    return restore.restoreRingStep(mine(userId), next)
  })
  serve(CH.secret.restorePublish, ({ restore }, userId, sessionId, nonce, options) => {
    // Options that are missing or no record count as having no old claims, while a malformed
    // `oldClaims` is refused. Only this one field is passed on, so other options never reach the
    // vault.
    const oldClaims = checked(isRecord(options) ? options.oldClaims : undefined, isOptional(isSdIds))
    const connection = checked(nonce, isId())
    return restore.restorePublish(mine(userId), mySession(sessionId), connection, { oldClaims })
  })
  serve(CH.secret.restoreRefused, ({ restore }, userId, reason) => {
    // The reason is text from outside, so its length is limited to 32 characters before the vault
    // sees it.
    const refusal = checked(reason, isId(REASON_MAX_CHARS))
    return restore.restoreRefused(mine(userId), refusal)
  })
  serve(CH.secret.restoreEnd, ({ restore }, userId) => restore.restoreEnd(mine(userId)))
}

function serveSeeding() {
  serve(CH.secret.restoreSeedContext, ({ seeding }, userId) => seeding.restoreSeedContext(mine(userId)))
  serve(CH.secret.seedContact, ({ seeding }, userId, contactId, row) => {
    const contact = checked(contactId, isId())
    // All three fields must pass before the row reaches the vault; a `ctHash` of 'A=' is enough to
    // refuse it.
    const signed = checkedFields(row, { header: isData, ctHash: isKey, sig: isB64(SECRET_SIG_B64_LEN) })
    return seeding.seedContact(mine(userId), contact, signed)
  })
  serve(CH.secret.seedEnd, ({ seeding }, userId) => seeding.seedEnd(mine(userId)))
}

/**
 * The groups bind different channels and none subscribes to a platform event here, so their order
 * among themselves has no effect.
 */
export function registerSecretDeviceHandlers(): void {
  serveApproving()
  serveRemoval()
  servePublishing()
  serveRecovery()
  serveRestore()
  serveSeeding()
}
