// Which devices of the account the person has answered "was this you?" for. It is stored, so that an unanswered
// question comes back after a restart.

import type { UnansweredAddition } from '../../../../bridge/secret-records.ts'
import type { RosterPin } from '../../../../shared/secret/pins/types.ts'
import { sdIdOf } from '../keys.ts'
import type { AlertAck, MaybeRecord, PinnedRecord, SecretAccountRecord } from '../record.ts'
import { certified } from '../standing.ts'

const ACKED_MAX = 32

const markAt = ({ aikPub, epoch }: RosterPin): AlertAck => ({ aikPub, epoch, sdIds: [] })

const markUnder = ({ alertAck }: SecretAccountRecord, pin: RosterPin) =>
  alertAck?.aikPub === pin.aikPub ? alertAck : null

/** The mark to start after a page, if any. An install is not asked about the devices that were there before it. */
export function ackBase(after: SecretAccountRecord, before: SecretAccountRecord): AlertAck | null {
  if (certified(before) && !markUnder(before, before.ownPin) && !markUnder(after, before.ownPin)) {
    return markAt(before.ownPin)
  }
  return certified(after) && !markUnder(after, after.ownPin) ? markAt(after.ownPin) : null
}

/** An id that the head doesn't list yet is kept: its roster may still be on the way. */
export function acked<Record extends PinnedRecord>(record: Record, sdId: string): Record {
  const { ownPin } = record
  const mark = markUnder(record, ownPin) ?? markAt(ownPin)
  const covered = [...ownPin.devices.filter(({ addedEpoch }) => addedEpoch <= mark.epoch), ...ownPin.removed]
  const sdIds = [...new Set([...mark.sdIds, sdId])].filter((id) => !covered.some((device) => device.sdId === id))
  return { ...record, alertAck: { ...mark, sdIds: sdIds.slice(-ACKED_MAX) } }
}

export function unansweredAdded(record: MaybeRecord): UnansweredAddition[] {
  if (!certified(record)) return []
  const mark = markUnder(record, record.ownPin)
  if (!mark) return []
  const answered = [sdIdOf(record), ...mark.sdIds]
  return record.ownPin.devices
    .filter(({ sdId, addedEpoch }) => addedEpoch > mark.epoch && !answered.includes(sdId))
    .map(({ sdId, label, platform, addedAt }) => ({ sdId, label, platform, addedAt }))
}
