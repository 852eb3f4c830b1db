// The bytes of a carried pin and of a held roster inside a key payload.

import { allDistinct, b64u, compareBytes, concat, fromB64, lp, u8, u32be, utf8 } from '../bytes.ts'
import { isSecretUserId } from '../ids.ts'
import { isAcceptableSigningPub, sdIdOf } from '../keys.ts'
import {
  HASH_BYTES,
  KEY_BYTES,
  SECRET_CARRIED_HELD_MAX,
  SECRET_HELD_ROSTER_DEVICES_MAX,
  SECRET_HELD_ROSTER_HK_IDS_MAX,
  SECRET_HK_ID_BYTES,
  SECRET_SDID_BYTES,
} from '../limits.ts'
import type { CarriedPin, HeldDevice, HeldRoster } from '../pins/types.ts'
import type { Reader } from '../reader.ts'
import { demand } from './frame.ts'

/**
 * Each flag has its own bit, and all together they give 1 + 2 + 4 + 8 + 16 + 32 = 63. A new flag
 * needs the next bit and a higher `PIN_FLAGS_MAX`, or `readCarriedPin` refuses it.
 */
const PIN_VERIFIED = 1
const PIN_TAMPERED = 2
const PIN_PENDING = 4
const PIN_PENDING_LINKED = 8
const PIN_PENDING_WAS_VERIFIED = 16
const PIN_FORKED = 32
const PIN_FLAGS_MAX = 63

const HR_TRUNCATED = 1
const HR_CLOSED_BY_LINK = 2
const HR_HKIDS_TRUNCATED = 4
const HR_FLAGS_MAX = 7

/**
 * Goes by truthiness, so an object such as `pendingChange` sets its bit and undefined leaves it
 * clear.
 */
const flag = (bit: number, isSet: unknown) => (isSet ? bit : 0)

/**
 * The count is a single byte, so a list must be kept within 255 records before it gets here.
 * Callers in this file cut the list or check its length first.
 */
export const counted = (records: readonly Uint8Array[]): Uint8Array => concat(u8(records.length), ...records)

/** A list behind its one-byte count. */
export function readCounted<Item>(
  reader: Reader,
  max: number,
  refusal: string,
  read: (reader: Reader) => Item,
): Item[] {
  const count = reader.u8()
  demand(count <= max, refusal)
  return reader.list(count, read)
}

function readAik(reader: Reader, refusal: string): string {
  const pub = reader.take(KEY_BYTES)
  demand(isAcceptableSigningPub(pub), refusal)
  return b64u(pub)
}

/**
 * A fork also sets the tampered bit, so a forked pin has at least 2 + 32 = 34. The reader refuses
 * 32 without 2.
 */
const pinFlags = ({ verified, tampered, forked, pendingChange }: CarriedPin) =>
  flag(PIN_VERIFIED, verified) |
  flag(PIN_TAMPERED, tampered || forked) |
  flag(PIN_PENDING, pendingChange) |
  flag(PIN_PENDING_LINKED, pendingChange?.linked) |
  flag(PIN_PENDING_WAS_VERIFIED, pendingChange?.wasVerified) |
  flag(PIN_FORKED, forked)

export function encodeCarriedPin(pin: CarriedPin): Uint8Array {
  demand(isSecretUserId(pin.userId), 'pin userId')
  return concat(
    lp(pin.userId),
    fromB64(pin.aikPub, KEY_BYTES, 'pin aikPub'),
    u32be(pin.epoch),
    fromB64(pin.rosterHash, HASH_BYTES, 'pin rosterHash'),
    u8(pinFlags(pin)),
    ...(pin.pendingChange ? [fromB64(pin.pendingChange.fromAikPub, KEY_BYTES, 'pin fromAikPub')] : []),
    counted(pin.heldAiks.slice(-SECRET_CARRIED_HELD_MAX).map((aikPub) => fromB64(aikPub, KEY_BYTES, 'pin heldAik'))),
  )
}

/**
 * Must agree with what `encodeCarriedPin` writes. A user id of 128 bytes with no pending change
 * and no held AIKs gives 2 + 128 + 4 + 32 + 1 + 1 + 32 = 200. The id is measured in UTF-8 bytes,
 * not characters, and held AIKs beyond the maximum aren't counted because they are cut off.
 */
export function carriedPinBytes({ userId, pendingChange, heldAiks }: CarriedPin): number {
  const keys = 1 + (pendingChange ? 1 : 0) + Math.min(heldAiks.length, SECRET_CARRIED_HELD_MAX)
  return 2 + utf8(userId).length + 4 + HASH_BYTES + 1 + 1 + keys * KEY_BYTES
}

export function readCarriedPin(reader: Reader): CarriedPin {
  const userId = reader.str()
  demand(isSecretUserId(userId), 'pin')
  const head = { aikPub: readAik(reader, 'pin aikPub'), epoch: reader.u32(), rosterHash: reader.b64(HASH_BYTES) }
  const flags = reader.u8()
  const has = (bits: number) => (flags & bits) !== 0
  demand(flags <= PIN_FLAGS_MAX && head.epoch > 0, 'pin flags')
  // The extra key is in the bytes only when its flag is set, so it has to be read here, between
  // the flags and the held AIKs.
  const pendingChange = has(PIN_PENDING) && {
    fromAikPub: readAik(reader, 'pin fromAikPub'),
    linked: has(PIN_PENDING_LINKED),
    wasVerified: has(PIN_PENDING_WAS_VERIFIED),
  }
  // These two bits say something about a pending change. Refusing them without one keeps a pin
  // from having two spellings.
  demand(pendingChange || !has(PIN_PENDING_LINKED | PIN_PENDING_WAS_VERIFIED), 'pin flags')
  demand(has(PIN_TAMPERED) || !has(PIN_FORKED), 'pin flags')
  return {
    userId,
    ...head,
    verified: has(PIN_VERIFIED),
    tampered: has(PIN_TAMPERED),
    ...(has(PIN_FORKED) && { forked: true }),
    ...(pendingChange && { pendingChange }),
    heldAiks: readCounted(reader, SECRET_CARRIED_HELD_MAX, 'pin history', () => readAik(reader, 'pin heldAik')),
  }
}

/**
 * 16 + 32 + 4 + 4 = 56 bytes for each device.
 */
const heldDeviceBytes = ({ sdId, edPub, addedEpoch, removedEpoch }: HeldDevice) =>
  concat(
    fromB64(sdId, SECRET_SDID_BYTES, 'held sdId'),
    fromB64(edPub, KEY_BYTES, 'held edPub'),
    u32be(addedEpoch),
    u32be(removedEpoch),
  )

export function encodeHeldRoster(held: HeldRoster): Uint8Array {
  demand(held.devices.length <= SECRET_HELD_ROSTER_DEVICES_MAX, 'held roster devices')
  demand(held.hkIds.length <= SECRET_HELD_ROSTER_HK_IDS_MAX, 'held roster hkIds')
  // Each record begins with its device id, so this sorts by id.
  const devices = held.devices.map(heldDeviceBytes).sort(compareBytes)
  // The reader wants ids in strictly rising order, so a roster with a repeated id could be written
  // but not read back.
  demand(allDistinct(held.devices.map(({ sdId }) => sdId)), 'held roster duplicate sdId')
  const flags =
    flag(HR_TRUNCATED, held.truncated) |
    flag(HR_CLOSED_BY_LINK, held.closedByLink) |
    flag(HR_HKIDS_TRUNCATED, held.hkIdsTruncated)
  return concat(
    fromB64(held.aikPub, KEY_BYTES, 'held aikPub'),
    u32be(held.finalEpoch),
    fromB64(held.finalHash, HASH_BYTES, 'held finalHash'),
    u8(flags),
    counted(devices),
    counted(held.hkIds.map((hkId) => fromB64(hkId, SECRET_HK_ID_BYTES, 'held hkId'))),
  )
}

function readHeldDevices(reader: Reader): HeldDevice[] {
  let previous: Uint8Array | undefined
  return readCounted(reader, SECRET_HELD_ROSTER_DEVICES_MAX, 'held devices', () => {
    const id = reader.take(SECRET_SDID_BYTES)
    // Strictly less, so this one check refuses repeated ids as well as ids out of order.
    demand(!previous || compareBytes(previous, id) < 0, 'held order')
    previous = id
    const edPub = reader.take(KEY_BYTES)
    // The id follows from the signing key, so a record that pairs an id with another device's key
    // is refused.
    demand(b64u(id) === sdIdOf(edPub), 'held sdId')
    return { sdId: b64u(id), edPub: b64u(edPub), addedEpoch: reader.u32(), removedEpoch: reader.u32() }
  })
}

export function readHeldRoster(reader: Reader): HeldRoster {
  const head = { aikPub: readAik(reader, 'held aikPub'), finalEpoch: reader.u32(), finalHash: reader.b64(HASH_BYTES) }
  const flags = reader.u8()
  demand(flags <= HR_FLAGS_MAX, 'held roster flags')
  // Properties are evaluated from top to bottom, so `devices` has to stay ahead of `hkIds`, as in
  // the bytes.
  return {
    ...head,
    truncated: (flags & HR_TRUNCATED) !== 0,
    closedByLink: (flags & HR_CLOSED_BY_LINK) !== 0,
    hkIdsTruncated: (flags & HR_HKIDS_TRUNCATED) !== 0,
    devices: readHeldDevices(reader),
    hkIds: readCounted(reader, SECRET_HELD_ROSTER_HK_IDS_MAX, 'held hkIds', () => reader.b64(SECRET_HK_ID_BYTES)),
  }
}
