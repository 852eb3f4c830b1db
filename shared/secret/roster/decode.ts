// A decoder reads the fields and encodes them again: so it refuses all that the encoder refuses, and any second spelling.

import { bytesEqual } from '../bytes.ts'
import { ensure } from '../error.ts'
import {
  HASH_BYTES,
  KEY_BYTES,
  SECRET_ROSTER_MAX_BYTES,
  SECRET_ROSTER_V2_MAX_BYTES,
  SECRET_SDID_BYTES,
} from '../limits.ts'
import { platformFromCode } from '../platform.ts'
import { Reader } from '../reader.ts'
import { encodeRoster, encodeRosterV2, FLAG_LINKED_START, FLAG_RESTORED_START } from './encode.ts'
import {
  type HistoryEntry,
  type RecoveryEntry,
  ROSTER_V2_VERSION,
  ROSTER_VERSION,
  type RosterDevice,
  type SecretRoster,
  type SecretRosterV2,
} from './types.ts'

/**
 * The length is checked before a reader exists, so oversized input is refused without reading a
 * field. The reader is handed back just past the version byte, where the opening begins.
 */
function readerAfterVersion(bytes: Uint8Array, version: number, maxBytes: number): Reader {
  ensure(bytes.length <= maxBytes, 'bad-roster', 'too long')
  const reader = new Reader(bytes)
  ensure(reader.u8() === version, 'bad-roster', 'version')
  return reader
}

/**
 * Property order is wire order here, because an object literal evaluates its values from top to
 * bottom. Moving a line would read the wrong bytes.
 */
const readOpening = (reader: Reader) => ({
  userId: reader.str(),
  aikPub: reader.b64(KEY_BYTES),
  epoch: reader.u32(),
  prevHash: reader.b64(HASH_BYTES),
})

function readFlags(reader: Reader) {
  const flags = reader.u8()
  // Clearing the two known bits must leave nothing: 5 & ~3 is 4, so it is refused. A lone 2 passes
  // here and fails later, in the encoder.
  ensure((flags & ~(FLAG_LINKED_START | FLAG_RESTORED_START)) === 0, 'bad-roster', 'unknown flags')
  return { linkedStart: (flags & FLAG_LINKED_START) !== 0, restoredStart: (flags & FLAG_RESTORED_START) !== 0 }
}

const readDevice = (reader: Reader): RosterDevice => ({
  sdId: reader.b64(SECRET_SDID_BYTES),
  xPub: reader.b64(KEY_BYTES),
  edPub: reader.b64(KEY_BYTES),
  label: reader.str(),
  platform: platformFromCode(reader.u8()),
  addedAt: reader.u64(),
  addedEpoch: reader.u32(),
})

/**
 * The spread runs first, so `via` is read after `addedEpoch`, as the last byte of a device.
 */
const readDeviceV2 = (reader: Reader): RosterDevice => ({ ...readDevice(reader), via: reader.u8() })

const readHistory = (reader: Reader): HistoryEntry => ({ hkPub: reader.b64(KEY_BYTES), hkEpoch: reader.u32() })

const readRecovery = (reader: Reader): RecoveryEntry => ({
  recPub: reader.b64(KEY_BYTES),
  recAuthPub: reader.b64(KEY_BYTES),
  recAddedAt: reader.u64(),
  recAddedEpoch: reader.u32(),
})

function isPresent(reader: Reader, refusal: string): boolean {
  const presence = reader.u8()
  ensure(presence <= 1, 'bad-roster', refusal)
  return presence === 1
}

export function decodeRoster(bytes: Uint8Array): SecretRoster {
  const reader = readerAfterVersion(bytes, ROSTER_VERSION, SECRET_ROSTER_MAX_BYTES)
  // The count byte is read as an argument, before the first device.
  const roster = { ...readOpening(reader), devices: reader.list(reader.u8(), readDevice) }
  reader.end()
  // The encoder sorts devices by `sdId`, so a list in another order encodes to different bytes and
  // is refused, even if each device is sound.
  ensure(bytesEqual(encodeRoster(roster), bytes), 'bad-roster', 'not canonical')
  return roster
}

export function decodeRosterV2(bytes: Uint8Array): SecretRosterV2 {
  const reader = readerAfterVersion(bytes, ROSTER_V2_VERSION, SECRET_ROSTER_V2_MAX_BYTES)
  const roster = {
    ...readOpening(reader),
    ...readFlags(reader),
    devices: reader.list(reader.u8(), readDeviceV2),
    hk: isPresent(reader, 'history flag') ? readHistory(reader) : null,
    recovery: isPresent(reader, 'recovery flag') ? readRecovery(reader) : null,
  }
  reader.end()
  ensure(bytesEqual(encodeRosterV2(roster), bytes), 'bad-roster', 'not canonical')
  return roster
}
