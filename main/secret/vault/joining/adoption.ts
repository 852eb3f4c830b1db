// What an approval changes in the record. It certifies nothing: the own chain must still come to list this device.

import { b64u } from '../../../../shared/secret/bytes.ts'
import type { CarriedPin } from '../../../../shared/secret/pins/types.ts'
import { demand } from '../../../../shared/secret/provisioning/frame.ts'
import { aikPub, deviceSecrets, mintDeviceSecrets, sdIdOf } from '../keys.ts'
import type { DeviceSecrets, SecretAccountRecord } from '../record.ts'
import { burn, retire, retirePending, stripRetired } from '../retired.ts'
import type { Received } from './exchange.ts'

/** An AIK that was only just received, and never led to a listing, may be overwritten. */
const holdsOwnAik = ({ aikSk, aikReceivedAt }: SecretAccountRecord) =>
  aikSk !== undefined && aikReceivedAt === undefined

const isRed = (record: SecretAccountRecord) => holdsOwnAik(record) && record.ownPin?.tampered !== undefined

/** An install whose own chain went red is listed already, so it can only be approved again as a new device. */
export function takeoverKeys(record: SecretAccountRecord): DeviceSecrets | undefined {
  if (!isRed(record)) return undefined
  const listsAnother = record.ownPin?.devices.some(({ sdId }) => sdId !== sdIdOf(record))
  demand(listsAnother, 'the only device listed: start fresh from it instead')
  demand(!record.pendingAikSk, 'a reset or setup from this device is still pending')
  return mintDeviceSecrets()
}

function takenOver(record: SecretAccountRecord, takeover: DeviceSecrets, now: number): SecretAccountRecord {
  const retired = retire(record, { ...deviceSecrets(record), aikSk: record.aikSk }, now)
  return { ...retired, ...takeover, heldOwnPin: undefined, burnedSdIds: burn(record, [sdIdOf(record)]) }
}

/** Null when the key frame would overwrite a held identity. */
export function clearedForKey(
  record: SecretAccountRecord,
  takeover: DeviceSecrets | undefined,
  now: number,
): SecretAccountRecord | null {
  if (takeover && isRed(record) && !record.pendingAikSk) return takenOver(record, takeover, now)
  return holdsOwnAik(record) ? null : retirePending(record, now)
}

function ownCarriedOf(userId: string, { aikPub, payload }: Received): CarriedPin {
  const { heldAiks = [], heldRosters } = payload.pins.find((pin) => pin.userId === userId) ?? {}
  return { userId, aikPub, ...payload.own, verified: false, tampered: false, heldAiks, heldRosters }
}

/** `seeded` are the contacts whose stored pin must go, in the same write. */
export function adopted(before: SecretAccountRecord, received: Received, now: number) {
  const { aikSk, hkSk, anchor = before.anchor, pins, burned } = received.payload
  const contacts = pins.filter(({ userId }) => userId !== before.userId)
  const seeded = contacts.map(({ userId }) => userId)
  const record: SecretAccountRecord = {
    ...stripRetired(before, (entry) => !entry.pending && aikPub(entry.aikSk) === received.aikPub),
    aikSk: b64u(aikSk),
    aikReceivedAt: now,
    seeds: Object.fromEntries(contacts.map((pin) => [pin.userId, pin])),
    pinIds: before.pinIds.filter((contactId) => !seeded.includes(contactId)),
    burnedSdIds: burn(before, burned),
    ownCarried: ownCarriedOf(before.userId, received),
    joinHk: hkSk && b64u(hkSk),
    anchor,
    ownPin: undefined,
    walkFromCertified: undefined,
  }
  return { record, seeded }
}
