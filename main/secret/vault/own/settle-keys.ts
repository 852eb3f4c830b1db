// A history key enters the ring only once the verified own chain lists it.

import { fromB64 } from '../../../../shared/secret/bytes.ts'
import { hkIdOf } from '../../../../shared/secret/keys.ts'
import { KEY_BYTES } from '../../../../shared/secret/limits.ts'
import type { RosterPin } from '../../../../shared/secret/pins/types.ts'
import { withListedHk } from '../history/ring-keys.ts'
import type { PendingHk, SecretAccountRecord } from '../record.ts'
import { certified, headHkId } from '../standing.ts'

const hkBytes = (sk: string) => fromB64(sk, KEY_BYTES, 'hkSk')

/**
 * The key brought by joining stays in joinHk until the record is certified, and is cleared in the
 * same step that offers it to the ring.
 */
function settleJoinHk(record: SecretAccountRecord): SecretAccountRecord {
  if (!record.joinHk || !certified(record)) return record
  return { ...withListedHk(record, hkBytes(record.joinHk)), joinHk: undefined }
}

/**
 * An entry for epoch 5 waits while the pin is at 4 and is decided from 5 on. One without an AIK is
 * compared by epoch alone, and one under another AIK keeps waiting.
 */
const isDecided = ({ aikPub, epoch }: PendingHk, pin: RosterPin) =>
  (aikPub ?? pin.aikPub) === pin.aikPub && pin.epoch >= epoch

/** A key that no roster lists is dropped: another roster took its epoch, so nobody else holds it. */
function settle(record: SecretAccountRecord, { sk, hkPub, anchor }: PendingHk): SecretAccountRecord {
  if (!certified(record)) return record
  const { ownPin } = record
  // The anchor replaces the held one only if the head lists this very key and the same recovery
  // key.
  const anchorsHead = headHkId(ownPin) === hkIdOf(hkPub) && anchor && anchor.recPub === ownPin.v2?.recovery?.recPub
  return { ...withListedHk(record, hkBytes(sk)), ...(anchorsHead && { anchor }) }
}

export function settlePendingHks(before: SecretAccountRecord): SecretAccountRecord {
  const record = settleJoinHk(before)
  const { pendingHks = [], ownPin } = record
  // A partial or tampered pin proves nothing about which roster won an epoch, so the entries stay
  // pending.
  if (pendingHks.length === 0 || !ownPin || ownPin.partial || ownPin.tampered) return record
  const waiting = pendingHks.filter((entry) => !isDecided(entry, ownPin))
  // Entries are settled in stored order, each on the record that the one before returned.
  const settled = pendingHks.filter((entry) => isDecided(entry, ownPin)).reduce(settle, record)
  return { ...settled, pendingHks: waiting.length > 0 ? waiting : undefined }
}
