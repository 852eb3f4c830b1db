// The `secret` channels that open or close a code window around their vault operation. What such a window shows or
// takes never reaches the page.

import { CH } from '../../bridge/channels.ts'
import type { ApproveHow, RestoreBegun } from '../../bridge/secret-records.ts'
import type { SecretPlatform } from '../../shared/secret/platform.ts'
import { handle } from '../ipc.ts'
import { getPage, getWindow } from '../main-window.ts'
import { CAPTURE_LIVE_ERROR, secretCodeWindowAllowed } from '../secret/capture-guard.ts'
import { binding, loadedVault } from '../secret/host.ts'
import type { SecretVault } from '../secret/vault/vault.ts'
import {
  answeredSecretQr,
  askSecretRestoreCode,
  cancelSecretJoin,
  closeSecretQr,
  expireSecretQr,
  RECOVERY_SHOWN_MS,
  SECRET_PAIR_QR_WINDOW_TEXT,
  SECRET_RECOVERY_WINDOW_TEXT,
  SECRET_RESTORE_CODE_ERROR,
  type SecretQrKind,
  type SecretQrOptions,
  secretQrShowing,
  setSecretQrEnded,
  showSecretQr,
} from '../secret/windows/index.ts'
import { checked, checkedFields, isData, isId, isLabel, isOneOf, isPlatform, mine, serve } from './secret-rules.ts'

/**
 * Counts codes that the vault turned down for a reason worth another try; cancelling or a 'state'
 * refusal ends the loop at once.
 */
const RESTORE_TRIES = 5
const TYPED_CODE_MAX_CHARS = 64
const PAIR_WINDOW: SecretQrOptions = { kind: 'pair', text: SECRET_PAIR_QR_WINDOW_TEXT }
const RECOVERY_WINDOW: SecretQrOptions = {
  kind: 'recovery',
  text: SECRET_RECOVERY_WINDOW_TEXT,
  ttlMs: RECOVERY_SHOWN_MS,
}

/** The QR window shows the code of the vault's open pairing run. */
let pairRunOpen = false

/**
 * Exactly 24 characters: `p_` and 22 letters, digits, underscores or hyphens. One more `A` at the
 * end is already refused.
 */
const isTicket = (value: unknown): value is string => typeof value === 'string' && /^p_[\w-]{22}$/.test(value)

/**
 * The kind 'pair' is refused here, so a pairing run can start only through `approvePair`, which
 * also opens its window. For 'link' any further fields are dropped; for 'code' the typed code is
 * checked as well.
 */
function checkedHow(how: unknown): ApproveHow {
  const { kind } = checkedFields(how, { kind: isOneOf('code', 'link') })
  return kind === 'link' ? { kind } : { kind, ...checkedFields(how, { code: isId(TYPED_CODE_MAX_CHARS) }) }
}

const checkedDevice = (label: unknown, platform: unknown) =>
  [checked(label, isLabel), checked(platform, isPlatform)] as const

/**
 * Throws the same error text whether the capture is found before the vault's work or after it, so
 * the page has one case to handle.
 */
function ensureNoCapture(): void {
  if (!secretCodeWindowAllowed()) throw new Error(CAPTURE_LIVE_ERROR)
}

/**
 * Call it before the vault's wait, and its result after: a sign-out or a screen share can come in between. A sign-out
 * has ended what the vault began; in every other case `end` does.
 */
function guardedShow(end: () => void) {
  // The watch must start before the vault is asked. It also notices a sign-out followed by a new
  // login of the same user, which comparing user ids would miss.
  const ensureSameLogin = binding.watch()
  ensureNoCapture()
  return (qr: string, numbers: readonly string[], options?: SecretQrOptions) => {
    // Comes before `end`: after a new login, `end` could otherwise stop something that belongs to
    // that login.
    ensureSameLogin()
    const page = getPage()
    // With no page to attach to, this takes the same way out as a live capture: the vault's work
    // is ended and the error thrown.
    if (page && secretCodeWindowAllowed()) return showSecretQr(qr, numbers, page, options)
    end()
    throw new Error(CAPTURE_LIVE_ERROR)
  }
}

/**
 * Called when a code window has ended. A recovery key is given up however that came about, a
 * pairing run only if the person closed the window, and a join continues in the vault in either
 * case.
 */
function onQrEnded(kind: SecretQrKind, byPerson: boolean): void {
  const { userId } = binding
  if (kind === 'recovery' && userId !== null) loadedVault()?.recovery.recoveryEnd(userId)
  // `pairRunOpen` is already false when the run has moved on or been replaced, so closing a
  // leftover window does not end the newer run.
  if (kind !== 'pair' || !byPerson || !pairRunOpen) return
  pairRunOpen = false
  loadedVault()?.endRun()
}

/**
 * Asks for the recovery code in its own window and tries it on the vault, up to five times. The
 * page receives only the outcome; the typed code stays between the window and the vault.
 */
async function restoreFromWindow(
  { restore }: SecretVault,
  userId: string,
  label: string,
  platform: SecretPlatform,
): Promise<RestoreBegun> {
  const ensureSameLogin = binding.watch()
  // Both are empty for the first window. After a refusal the next window shows the reason and the
  // code as typed, so that the person can correct it.
  let [error, previous] = ['', '']
  for (let tries = 0; tries < RESTORE_TRIES; tries++) {
    ensureSameLogin()
    // Checked anew on each round, because a share can start while the vault tests the previous
    // code.
    ensureNoCapture()
    const code = await askSecretRestoreCode(getWindow(), error, previous)
    if (code === null) return { ok: false, reason: 'cancelled' }
    // The window may have stayed open for long, and a code typed under one login must not reach
    // the vault under the next.
    ensureSameLogin()
    const begun = await restore.restoreBegin(userId, { code }, label, platform)
    if (begun.ok) return begun
    // Typing the code again cannot help here, unlike with the reasons that have a text in
    // `SECRET_RESTORE_CODE_ERROR`.
    if (begun.reason === 'state') return { ok: false, reason: 'state' }
    error = SECRET_RESTORE_CODE_ERROR[begun.reason]
    previous = code
  }
  return { ok: false, reason: 'attempts' }
}

function serveApproving() {
  serve(CH.secret.approveBegin, ({ approving }, userId, how) => {
    // Cleared first, so that a pair window still open from before cannot end the approval started
    // here when the person closes it.
    pairRunOpen = false
    const flow = checkedHow(how)
    return approving.approveBegin(mine(userId), flow)
  })
  serve(CH.secret.approvePair, async (vault, userId, ticket) => {
    const how = { kind: 'pair', ticket: checked(ticket, isTicket) } as const
    // Taken before the wait for the vault, so that a live capture is refused before a pairing run
    // is begun.
    const show = guardedShow(() => vault.endRun())
    cancelSecretJoin()
    const { pairQr, ownFingerprint } = await vault.approving.approveBegin(mine(userId), how)
    show(pairQr, ownFingerprint, PAIR_WINDOW)
    // Set only after the window is showing; from then on the person ends the run by closing it.
    // The page gets the fingerprint but not `pairQr`.
    pairRunOpen = true
    return { ownFingerprint }
  })
  serve(CH.secret.approveExpectSession, ({ approving }, sessionId) => {
    const redeemer = checked(sessionId, isId())
    // The id is checked first, so a malformed one leaves the window open. The flag is cleared
    // afterwards because the run goes on without its window.
    if (pairRunOpen) closeSecretQr('pair')
    pairRunOpen = false
    return approving.approveExpectSession(redeemer)
  })
}

function serveJoining() {
  // Begins a join without opening a window, so any code window or join prompt still open is closed
  // first. The label and platform are checked before that, and bad ones close nothing.
  serve(CH.secret.joinBegin, ({ joining }, userId, label, platform) => {
    const device = checkedDevice(label, platform)
    pairRunOpen = false
    closeSecretQr()
    cancelSecretJoin()
    return joining.joinBegin(mine(userId), ...device)
  })
  serve(CH.secret.joinShow, async (vault, userId, label, platform) => {
    const device = checkedDevice(label, platform)
    const show = guardedShow(() => vault.endRun())
    cancelSecretJoin()
    const { qr, sdId, fingerprint } = await vault.joining.joinBegin(mine(userId), ...device)
    // Given no options, the window counts as kind 'join'. The page receives `sdId` and the
    // fingerprint, while `qr` goes to the window alone.
    show(qr, fingerprint)
    return { sdId, fingerprint }
  })
  serve(CH.secret.joinOffer, async ({ joining }, fromSession, data) => {
    const answer = await joining.joinOffer(checked(fromSession, isId()), checked(data, isData))
    // An offer that yields no answer leaves the window as it was, so the code can still be used.
    if (answer) answeredSecretQr()
    return answer
  })
  serve(CH.secret.joinKey, async ({ joining }, fromSession, data) => {
    const answer = await joining.joinKey(checked(fromSession, isId()), checked(data, isData))
    // Reached only if the vault accepted the call; when `joinKey` throws, the window stays open.
    closeSecretQr()
    return answer
  })
}

function serveRecovery() {
  serve(CH.secret.recoveryBegin, async ({ recovery }, userId) => {
    const account = mine(userId)
    // A failure to show ends just the recovery key here, not a run as in the pair and join cases.
    const show = guardedShow(() => recovery.recoveryEnd(account))
    const key = await recovery.recoveryBegin(account)
    if (!key) return null
    // Both forms of the key, the QR and the code, go to the window. The page learns only that
    // something was shown.
    show(key.qr, [], { ...RECOVERY_WINDOW, code: key.code })
    return { shown: true } as const
  })
  serve(CH.secret.recoverySave, async ({ recovery }, userId) => {
    const frame = await recovery.recoverySave(mine(userId))
    // The key is still needed to see that the roster which landed lists it.
    if (frame) closeSecretQr('recovery', { keepKey: true })
    return frame
  })
  serve(CH.secret.recoveryEnd, ({ recovery }, userId) => {
    // Checked before anything is closed, so a call for another user has no effect. The vault is
    // told explicitly because there may be no window left to report its end.
    const account = mine(userId)
    closeSecretQr('recovery')
    recovery.recoveryEnd(account)
  })
  serve(CH.secret.restoreFromWindow, (vault, userId, label, platform) => {
    const device = checkedDevice(label, platform)
    return restoreFromWindow(vault, mine(userId), ...device)
  })
}

/**
 * Ends the pairing or join under way together with its window. A recovery window is spared, since
 * the recovery key does not belong to a run.
 */
function endRun(): void {
  pairRunOpen = false
  if (secretQrShowing() !== 'recovery') expireSecretQr()
  cancelSecretJoin()
  loadedVault()?.endRun()
}

export function registerSecretCodeHandlers(): void {
  // Installed before the channels are served, so that the end of the very first window is already
  // reported.
  setSecretQrEnded(onQrEnded)
  serveApproving()
  serveJoining()
  serveRecovery()
  handle(CH.secret.endRun, endRun)
}
