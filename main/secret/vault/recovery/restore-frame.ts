// The roster that brings this install back onto the account, and what the record keeps until it is seen to land.

import type { RestoreFrame } from '../../../../bridge/secret-records.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { ensure, NO_ROOM_ERROR } from '../../../../shared/secret/error.ts'
import type { HistoryKeyRing } from '../../../../shared/secret/history/types.ts'
import { aikPubOf, generateAik, generateHk, hkFromSecret } from '../../../../shared/secret/keys.ts'
import { SECRET_LINKS_MAX, SECRET_MAX_DEVICES } from '../../../../shared/secret/limits.ts'
import { type RecoveryBlob, sealRecoveryBlob } from '../../../../shared/secret/recovery/blob.ts'
import { signResetLink } from '../../../../shared/secret/roster/account-signatures.ts'
import { rosterDeviceOf } from '../../../../shared/secret/roster/signed.ts'
import { type RosterDevice, type SecretRosterV2, VIA } from '../../../../shared/secret/roster/types.ts'
import { aikPub, keysOf } from '../keys.ts'
import { bundleUnder, sealsFor, signWithHash } from '../publishing/roster-keys.ts'
import { appendPendingHk } from '../publishing/signed-next.ts'
import type { PendingHk, SecretAccountRecord } from '../record.ts'
import { retirePending, stripRetired } from '../retired.ts'
import type { Walked } from './restore-walk.ts'

/**
 * What one attempt rests on. `walked.pin` is the head that the frame is signed on, and `record` is
 * the one from before the restore. The functions below store nothing: they return a changed copy
 * for the caller to keep.
 */
export interface Restoring {
  record: SecretAccountRecord
  blob: RecoveryBlob
  walked: Walked
  ring: HistoryKeyRing
  now: number
}

/** The frame's two signatures for the connection are still empty. */
export interface BuiltRestore {
  frame: RestoreFrame
  /**
   * Holds the frame and its secret keys, so it has to be stored for the same frame to be found
   * again after a restart.
   */
  record: SecretAccountRecord
}

/**
 * Goes by the key and not its value, since `buildRestore` leaves the signature empty.
 */
const isRestoreEntry = (entry: PendingHk): entry is PendingHk & { frame: RestoreFrame } => 'recAuthSig' in entry.frame

/**
 * `ownPin` becomes the head that was walked and not the new roster, which still has to be seen on
 * the chain. A pending AIK other than this one is retired before its place is taken, while the
 * same one stays as it is.
 */
function awaitingLanding(
  { record, walked, ring, now }: Restoring,
  aikSk: string,
  frame: RestoreFrame,
): SecretAccountRecord {
  const { roster, sig, link } = frame
  return {
    ...(record.pendingAikSk === aikSk ? record : retirePending(record, now)),
    ownPin: walked.pin,
    pendingAikSk: aikSk,
    pendingKind: 'restore',
    pendingRequest: { roster, sig, link },
    hk: ring,
    restoreSeed: { pin: walked.pin, at: now },
  }
}

/**
 * Refused entries are found too, so a retry on the same head gets the same frame. Once the head
 * has moved, no `prevHash` matches and a new frame is needed.
 */
export const builtOn = ({ record, walked }: Restoring) =>
  record.pendingHks?.filter(isRestoreEntry).find(({ prevHash }) => prevHash === walked.pin.rosterHash)

/** A head gets one restore frame, also across runs. Null when the AIK that signed it is gone. */
export function resumeRestore(restoring: Restoring, entry: PendingHk & { frame: RestoreFrame }): BuiltRestore | null {
  const { record, blob } = restoring
  const retiredAiks = record.retired?.filter(({ pending }) => pending).map(({ aikSk }) => aikSk) ?? []
  // A frame that went on with the chain was signed by the blob's AIK. One that started a new chain
  // was signed by an AIK made here, which is in the record as pending, or as retired after a
  // refusal.
  const aikSk = [b64u(blob.aikSk), record.pendingAikSk, ...retiredAiks].find((known) => aikPub(known) === entry.aikPub)
  if (!aikSk) return null
  // The AIK is pending again, so its retired copy goes.
  const waiting = stripRetired(awaitingLanding(restoring, aikSk, entry.frame), (retired) => retired.aikSk === aikSk)
  const pendingHks = record.pendingHks?.map((other) => (other === entry ? { ...entry, refused: undefined } : other))
  return {
    frame: entry.frame,
    record: { ...waiting, pendingHks, restoreSeed: record.restoreSeed ?? waiting.restoreSeed },
  }
}

/** An empty roster is final, so after one the restore starts a new chain. */
function restoredRoster(
  { record, walked: { pin: head, recovery }, now }: Restoring,
  aikPub: string,
  hkPub: string,
  kept: readonly RosterDevice[],
): SecretRosterV2 {
  // `buildRestore` makes a new AIK exactly when the head is empty, so a different AIK means a new
  // chain. On a head with epoch 7 the next roster gets 8, while a new chain gets 1. In both cases
  // `prevHash` is the head's hash, which is how a new chain points back to the one before.
  const isStart = aikPub !== head.aikPub
  const epoch = isStart ? 1 : head.epoch + 1
  const device = { ...rosterDeviceOf(keysOf(record), record.label, record.platform, now, epoch), via: VIA.recovery }
  return {
    userId: record.userId,
    aikPub,
    epoch,
    prevHash: head.rosterHash,
    linkedStart: isStart,
    restoredStart: isStart,
    devices: [...kept, device],
    hk: { hkPub, hkEpoch: epoch },
    recovery: isStart ? { ...recovery, recAddedEpoch: 1 } : recovery,
  }
}

/** Null when a new chain is needed and the blob has no room for one more link. */
export function buildRestore(restoring: Restoring, removeOthers: boolean): BuiltRestore | null {
  const { record, blob, walked, ring } = restoring
  const { userId, devices } = walked.pin
  const isStart = devices.length === 0
  if (isStart && blob.links.length >= SECRET_LINKS_MAX) return null
  // The new device needs a place too: with room for sixteen, fifteen can be kept but not sixteen.
  // This throws before any key is made.
  ensure(removeOthers || devices.length < SECRET_MAX_DEVICES, 'bad-input', NO_ROOM_ERROR)
  // The history key is new in both cases, so a device that was left out can't read what is sealed
  // to it later.
  const [aikSk, hkSk] = [isStart ? generateAik() : blob.aikSk, generateHk()]
  const { hkPub } = hkFromSecret(hkSk)
  const roster = restoredRoster(restoring, b64u(aikPubOf(aikSk)), hkPub, removeOthers ? [] : devices)
  const { aikPub, epoch, prevHash } = roster
  const { signed, hash } = signWithHash(roster, aikSk)

  // Signed by the old AIK over the new one and the hash of its first roster, so the roster has to
  // be signed first.
  const link = isStart && signResetLink(blob.aikSk, userId, aikPub, hash)
  const added = link ? [{ fromAikPub: walked.pin.aikPub, toAikPub: aikPub, toRosterHash: hash, linkSig: link }] : []
  const { recPub, anchorAikPub } = blob
  // The anchor keeps naming the AIK it was made for, and the links lead from there to the present
  // one.
  const anchor = { recPub, anchorAikPub, anchor: blob.anchor, links: [...blob.links, ...added] }
  // The blob is sealed anew with the keys and hash of this roster, so the same code works for the
  // next restore.
  const frame: RestoreFrame = {
    ...signed,
    keys: { seals: sealsFor(record, roster, { hkSk, anchor }), ...bundleUnder(hkPub, record, ring, walked.listing) },
    blob: sealRecoveryBlob({ ...anchor, userId, aikSk, hkSk, epoch, rosterHash: hash }),
    ...(link && { link }),
    revokeSdIds: removeOthers ? devices.map(({ sdId }) => sdId) : [],
    rosterHash: hash,
    claimSig: '',
    recAuthSig: '',
  }
  // The entry keeps the whole frame beside the secret key, which is what `builtOn` and
  // `resumeRestore` look for.
  const pendingHks = appendPendingHk(record, { epoch, hkPub, sk: b64u(hkSk), frame, aikPub, prevHash, anchor })
  return { frame, record: { ...awaitingLanding(restoring, b64u(aikSk), frame), pendingHks } }
}

/** The AIK stays retired as pending, in case the frame landed after all. */
export const afterRefusal = (record: SecretAccountRecord, now: number): SecretAccountRecord => ({
  ...retirePending(record, now),
  restoreSeed: undefined,
  hk: undefined,
  pendingHks: record.pendingHks?.map((entry) => (isRestoreEntry(entry) ? { ...entry, refused: true } : entry)),
})
