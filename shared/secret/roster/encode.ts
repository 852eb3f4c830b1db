// version | userId | aikPub | epoch | prevHash | flags* | count | devices | history entry* | recovery entry*
// A device: sdId | xPub | edPub | label | platform | addedAt | addedEpoch | via*            (* version 2 only)

import { allDistinct, compareBytes, concat, fromB64, isWhole, lp, u8, u32be, u64be } from '../bytes.ts'
import { isSecretLabel } from '../device-label.ts'
import { ensure } from '../error.ts'
import { epochOk, isSecretUserId } from '../ids.ts'
import { isAcceptableSigningPub, isCanonicalX25519Pub, sdIdOf } from '../keys.ts'
import {
  HASH_BYTES,
  KEY_BYTES,
  SECRET_MAX_DEVICES,
  SECRET_ROSTER_MAX_BYTES,
  SECRET_ROSTER_V2_MAX_BYTES,
  SECRET_SDID_BYTES,
} from '../limits.ts'
import { platformCode } from '../platform.ts'
import {
  ROSTER_V2_VERSION,
  ROSTER_VERSION,
  type RosterDevice,
  type SecretRoster,
  type SecretRosterV2,
  VIA_MAX,
  ZERO_HASH_B64,
} from './types.ts'

/**
 * These are bits of one byte. The rules in `flagsByte` leave 0, 1 and 3 as the values that can be
 * written.
 */
export const FLAG_LINKED_START = 1
export const FLAG_RESTORED_START = 2

/** A checked device with its byte fields decoded. `via` is empty in version 1. */
interface CheckedDevice {
  device: RosterDevice
  sdId: Uint8Array
  keys: Uint8Array
  via: Uint8Array
}

function rule(holds: unknown, message: string): asserts holds {
  ensure(holds, 'bad-roster', message)
}

/**
 * Shared by both versions, so `prevHash` is checked here for its encoding and length alone. How it
 * must relate to the epoch differs: version 2 also allows a linked start, which has a predecessor
 * at epoch 1.
 */
function openingBytes({ userId, aikPub, epoch, prevHash }: SecretRoster): Uint8Array {
  rule(isSecretUserId(userId), 'userId')
  const aik = fromB64(aikPub, KEY_BYTES, 'aikPub')
  rule(isAcceptableSigningPub(aik), 'aikPub not acceptable')
  rule(epochOk(epoch), 'epoch')
  return concat(lp(userId), aik, u32be(epoch), fromB64(prevHash, HASH_BYTES, 'prevHash'))
}

function flagsByte({ linkedStart, restoredStart, epoch, prevHash }: SecretRosterV2): Uint8Array {
  rule(typeof linkedStart === 'boolean' && typeof restoredStart === 'boolean', 'flags')
  rule(epoch === 1 || !(linkedStart || restoredStart), 'start flags only at epoch 1')
  rule(linkedStart || !restoredStart, 'restored without linked')
  // Both sides must agree. Epoch 1 without a link needs the zero hash; a linked start at epoch 1,
  // or any later epoch such as 4, needs another hash.
  rule((prevHash === ZERO_HASH_B64) === (epoch === 1 && !linkedStart), 'prevHash vs epoch and flags')
  return u8((linkedStart ? FLAG_LINKED_START : 0) | (restoredStart ? FLAG_RESTORED_START : 0))
}

function viaByte({ via }: RosterDevice): Uint8Array {
  rule(isWhole(via, 0, VIA_MAX), 'via')
  return u8(via)
}

/**
 * The `sdId` must be the one derived from `edPub`, so two devices cannot share a signing key
 * without also sharing an `sdId`, which `sortedDevices` refuses. At epoch 3 an `addedEpoch` of 1
 * to 3 passes and 4 does not.
 */
function checkDevice(device: RosterDevice, epoch: number, version: number): CheckedDevice {
  const sdId = fromB64(device.sdId, SECRET_SDID_BYTES, 'sdId')
  const xPub = fromB64(device.xPub, KEY_BYTES, 'xPub')
  const edPub = fromB64(device.edPub, KEY_BYTES, 'edPub')
  rule(isCanonicalX25519Pub(xPub), 'xPub not acceptable')
  rule(isAcceptableSigningPub(edPub), 'edPub not acceptable')
  rule(sdIdOf(edPub) === device.sdId, 'sdId does not match edPub')
  rule(isSecretLabel(device.label), 'label')
  rule(isWhole(device.addedEpoch, 1, epoch), 'addedEpoch')
  // Version 1 ignores a `via` that is present and adds no byte for it, so the same device object
  // can be encoded in either version.
  const via = version === ROSTER_V2_VERSION ? viaByte(device) : new Uint8Array()
  return { device, sdId, keys: concat(xPub, edPub), via }
}

function sortedDevices(roster: SecretRoster, version: number): CheckedDevice[] {
  const isList: boolean = Array.isArray(roster.devices)
  rule(isList && roster.devices.length <= SECRET_MAX_DEVICES, 'device count')
  // The epoch is the upper bound for each `addedEpoch`, so `openingBytes` must have checked it
  // before this runs. `map` makes a new array, and the sort below leaves the caller's list in its
  // own order.
  const checked = roster.devices.map((device) => checkDevice(device, roster.epoch, version))
  rule(allDistinct(roster.devices.map(({ sdId }) => sdId)), 'duplicate sdId')
  // With duplicates refused there are no ties, so one set of devices has exactly one byte order.
  // The decoder's canonical check depends on this.
  return checked.sort((a, b) => compareBytes(a.sdId, b.sdId))
}

function deviceBytes({ device, sdId, keys, via }: CheckedDevice): Uint8Array {
  const { label, platform, addedAt, addedEpoch } = device
  return concat(sdId, keys, lp(label), u8(platformCode(platform)), u64be(addedAt), u32be(addedEpoch), via)
}

function historyBytes({ hk, devices, epoch }: SecretRosterV2): Uint8Array {
  // A history entry is required with one or more devices and forbidden with none.
  rule(Boolean(hk) === devices.length > 0, 'history entry vs n')
  if (!hk) return u8(0)
  const hkPub = fromB64(hk.hkPub, KEY_BYTES, 'hkPub')
  rule(isCanonicalX25519Pub(hkPub), 'hkPub not acceptable')
  rule(isWhole(hk.hkEpoch, 1, epoch), 'hkEpoch')
  return concat(u8(1), hkPub, u32be(hk.hkEpoch))
}

function recoveryBytes({ recovery, epoch }: SecretRosterV2): Uint8Array {
  // Unlike the history entry, this one is not tied to the device count: a roster without devices
  // may still carry it.
  if (!recovery) return u8(0)
  const recPub = fromB64(recovery.recPub, KEY_BYTES, 'recPub')
  const recAuthPub = fromB64(recovery.recAuthPub, KEY_BYTES, 'recAuthPub')
  rule(isCanonicalX25519Pub(recPub), 'recPub not acceptable')
  rule(isAcceptableSigningPub(recAuthPub), 'recAuthPub not acceptable')
  rule(isWhole(recovery.recAddedEpoch, 1, epoch), 'recAddedEpoch')
  return concat(u8(1), recPub, recAuthPub, u64be(recovery.recAddedAt), u32be(recovery.recAddedEpoch))
}

/** Comparing texts is enough: each key is canonical, as a point and as base64url. */
function checkNoKeyReused({ aikPub, devices, hk, recovery }: SecretRosterV2): void {
  const xKeys = [...devices.map(({ xPub }) => xPub), hk?.hkPub, recovery?.recPub]
  // Absent entries give undefined and must be filtered out first. With neither `hk` nor
  // `recovery`, two undefined values would otherwise count as a duplicate key.
  rule(allDistinct(xKeys.filter((key) => key !== undefined)), 'duplicate X25519 key')
  const signingKeys = [aikPub, ...devices.map(({ edPub }) => edPub)]
  rule(!recovery || !signingKeys.includes(recovery.recAuthPub), 'recAuthPub reused')
}

export function encodeRoster(roster: SecretRoster): Uint8Array {
  const opening = openingBytes(roster)
  rule((roster.prevHash === ZERO_HASH_B64) === (roster.epoch === 1), 'prevHash vs epoch')
  const devices = sortedDevices(roster, ROSTER_VERSION)
  rule(allDistinct(roster.devices.map(({ xPub }) => xPub)), 'duplicate xPub')
  const bytes = concat(u8(ROSTER_VERSION), opening, u8(devices.length), ...devices.map(deviceBytes))
  rule(bytes.length <= SECRET_ROSTER_MAX_BYTES, 'too long')
  return bytes
}

/**
 * The opening comes first because the later steps use its epoch as a bound. The reuse check comes
 * after the device, history and recovery steps, since comparing key texts relies on each key
 * having passed its canonical check.
 */
export function encodeRosterV2(roster: SecretRosterV2): Uint8Array {
  const opening = concat(u8(ROSTER_V2_VERSION), openingBytes(roster), flagsByte(roster))
  const devices = sortedDevices(roster, ROSTER_V2_VERSION)
  const entries = concat(historyBytes(roster), recoveryBytes(roster))
  checkNoKeyReused(roster)
  const bytes = concat(opening, u8(devices.length), ...devices.map(deviceBytes), entries)
  rule(bytes.length <= SECRET_ROSTER_V2_MAX_BYTES, 'too long')
  return bytes
}
