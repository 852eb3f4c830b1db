// What the approver hands over: version | AIK secret | confirm tag | own head | pins | burned device ids. Version 2 adds
// held rosters after each pin, and at the end the history key's secret and the anchor block.

import { allDistinct, b64u, concat, fromB64, u8, u16be, u32be } from '../bytes.ts'
import { type AnchorBlock, encodeAnchorBlock, readAnchorBlock } from '../history/links.ts'
import { aikPubOf } from '../keys.ts'
import {
  HASH_BYTES,
  KEY_BYTES,
  NONCE_BYTES,
  SECRET_CARRIED_BURNED_MAX,
  SECRET_HELD_ROSTERS_CARRIED_MAX,
  SECRET_PROVISION_DATA_MAX,
  SECRET_SDID_BYTES,
} from '../limits.ts'
import { carriedRosters } from '../pins/carried.ts'
import type { CarriedPin, PinHead } from '../pins/types.ts'
import { Reader } from '../reader.ts'
import { demand, PROVISION_FRAME_V2, PROVISION_FRAME_VERSION } from './frame.ts'
import {
  carriedPinBytes,
  counted,
  encodeCarriedPin,
  encodeHeldRoster,
  readCarriedPin,
  readCounted,
  readHeldRoster,
} from './pin-records.ts'

/**
 * The pin count travels as two bytes, so 65,535 is the most it can say. The reader needs no check
 * of its own, since a u16 can't hold more.
 */
const PINS_MAX = 0xffff
const GCM_TAG_BYTES = 16
/**
 * Bytes before the first pin: version 1, AIK secret 32, confirm tag 32, own epoch 4, own roster
 * hash 32 and pin count 2, which makes 103. It has to change together with `commonFields` and
 * `readHead`.
 */
const HEAD_BYTES = 1 + KEY_BYTES + HASH_BYTES + 4 + HASH_BYTES + 2
/**
 * The burned list at its longest, a count byte and 64 ids of 16 bytes, is 1,025 bytes. The budget
 * below sets this aside even when few ids are burned.
 */
const BURNED_MAX_BYTES = 1 + SECRET_CARRIED_BURNED_MAX * SECRET_SDID_BYTES
export const KEY_FRAME_OVERHEAD = 1 + NONCE_BYTES + GCM_TAG_BYTES

/** Pins of this many bytes always fit one key frame. In version 2, less `keyPayloadV2ExtraBytes`. */
export const CARRIED_PINS_BUDGET =
  Math.floor((SECRET_PROVISION_DATA_MAX * 3) / 4) - HEAD_BYTES - BURNED_MAX_BYTES - KEY_FRAME_OVERHEAD

export interface KeyPayload {
  aikSk: Uint8Array
  /** The account's head, as the approver holds it. */
  own: PinHead
  /**
   * No two pins may share a `userId`; encoding and decoding both refuse that.
   */
  pins: readonly CarriedPin[]
  /** Devices that may never be listed again. */
  burned: readonly string[]
}

export interface KeyPayloadV2 extends KeyPayload {
  hkSk: Uint8Array
  anchor?: AnchorBlock
}

export interface KeyPlain<Payload> {
  payload: Payload
  confirmA: Uint8Array
}

/**
 * Counts the history key's secret, the anchor's count byte and the anchor if there is one. Held
 * rosters aren't in it: `carriedPinV2Bytes` adds those pin by pin.
 */
export const keyPayloadV2ExtraBytes = (anchor?: AnchorBlock): number =>
  KEY_BYTES + 1 + (anchor ? encodeAnchorBlock(anchor).length : 0)

/** Never less than what is written: a contact's history-key ids are counted, but don't travel. */
export const carriedPinV2Bytes = (pin: CarriedPin): number =>
  carriedPinBytes(pin) + counted(carriedRosters(pin).map(encodeHeldRoster)).length

/** In pieces, so that joining them makes the only copy of the secrets. */
function commonFields(payload: KeyPayload, confirmA: Uint8Array, encodePin: (pin: CarriedPin) => Uint8Array) {
  const { aikSk, own, pins } = payload
  demand(pins.length <= PINS_MAX, 'pins')
  demand(allDistinct(pins.map(({ userId }) => userId)), 'pin userId')
  // Duplicates go first, so that they take no places, and then the latest entries win: of 70
  // different ids, the first 6 are left out and 64 travel.
  const burned = [...new Set(payload.burned)].slice(-SECRET_CARRIED_BURNED_MAX)
  return [
    aikSk,
    confirmA,
    u32be(own.epoch),
    fromB64(own.rosterHash, HASH_BYTES, 'own rosterHash'),
    u16be(pins.length),
    ...pins.map(encodePin),
    counted(burned.map((sdId) => fromB64(sdId, SECRET_SDID_BYTES, 'burned sdId'))),
  ]
}

function readHead(reader: Reader) {
  // Array elements are evaluated left to right, so this order is the byte order. Rearranging it
  // would read the fields from the wrong places.
  const [aikSk, confirmA, epoch] = [reader.take(KEY_BYTES), reader.take(HASH_BYTES), reader.u32()]
  demand(epoch > 0, 'own epoch')
  return { aikSk, confirmA, own: { epoch, rosterHash: reader.b64(HASH_BYTES) } }
}

/** `complete` reads what follows each pin. */
function readPins(reader: Reader, complete = (pin: CarriedPin) => pin): CarriedPin[] {
  const seen = new Set<string>()
  return reader.list(reader.u16(), () => {
    const pin = readCarriedPin(reader)
    demand(!seen.has(pin.userId), 'pin')
    seen.add(pin.userId)
    return complete(pin)
  })
}

const readBurned = (reader: Reader) =>
  readCounted(reader, SECRET_CARRIED_BURNED_MAX, 'burned', () => reader.b64(SECRET_SDID_BYTES))

export function encodeKeyPlain(payload: KeyPayload, confirmA: Uint8Array): Uint8Array {
  demand(payload.aikSk.length === KEY_BYTES, 'AIK')
  return concat(u8(PROVISION_FRAME_VERSION), ...commonFields(payload, confirmA, encodeCarriedPin))
}

export function decodeKeyPlain(bytes: Uint8Array): KeyPlain<KeyPayload> {
  const reader = new Reader(bytes, 'bad-provision')
  demand(reader.u8() === PROVISION_FRAME_VERSION, 'key payload')
  const { confirmA, ...head } = readHead(reader)
  const payload = { ...head, pins: readPins(reader), burned: readBurned(reader) }
  reader.end()
  return { payload, confirmA }
}

export function encodeKeyPlainV2(payload: KeyPayloadV2, confirmA: Uint8Array, ownUserId: string): Uint8Array {
  const { aikSk, hkSk, anchor } = payload
  demand(aikSk.length === KEY_BYTES && hkSk.length === KEY_BYTES, 'key')
  function encodePin(pin: CarriedPin) {
    // A contact's history-key ids are blanked, because `decodeKeyPlainV2` refuses a contact's
    // roster that lists them; the account's own pin keeps them. Below, `dropped` must be spread
    // after `roster` to override it.
    const dropped = pin.userId === ownUserId ? {} : { hkIds: [], hkIdsTruncated: false }
    const held = carriedRosters(pin).map((roster) => encodeHeldRoster({ ...roster, ...dropped }))
    return concat(encodeCarriedPin(pin), counted(held))
  }
  const fields = commonFields(payload, confirmA, encodePin)
  // The anchor is written as a list of none or one, so its count byte, 0 or 1, serves as the flag.
  return concat(u8(PROVISION_FRAME_V2), ...fields, hkSk, counted(anchor ? [encodeAnchorBlock(anchor)] : []))
}

export function decodeKeyPlainV2(bytes: Uint8Array, ownUserId: string): KeyPlain<KeyPayloadV2> {
  const reader = new Reader(bytes, 'bad-provision')
  demand(reader.u8() === PROVISION_FRAME_V2, 'key payload v2')
  const { aikSk, confirmA, own } = readHead(reader)
  // Worked out from the secret itself, so that the own pin is checked against the key that really
  // arrived.
  const aikPub = b64u(aikPubOf(aikSk))

  const pins = readPins(reader, (pin) => {
    const heldRosters = readCounted(reader, SECRET_HELD_ROSTERS_CARRIED_MAX, 'held rosters', readHeldRoster)
    // A payload without a pin for `ownUserId` is accepted. If there is one, it must name the same
    // key, epoch and roster hash as the head, or the payload contradicts itself.
    const isOwnHead = pin.aikPub === aikPub && pin.epoch === own.epoch && pin.rosterHash === own.rosterHash
    const listsHkIds = heldRosters.some(({ hkIds }) => hkIds.length > 0)
    if (pin.userId === ownUserId) demand(isOwnHead, 'own pin')
    else demand(!listsHkIds, 'a contact held roster carries hkIds')
    return heldRosters.length > 0 ? { ...pin, heldRosters } : pin
  })
  const [burned, hkSk] = [readBurned(reader), reader.take(KEY_BYTES)]
  // With a count of 0 the list is empty and `anchor` is undefined; the return then leaves the
  // field out instead of setting it to undefined.
  const [anchor] = readCounted(reader, 1, 'anchor flag', readAnchorBlock)
  reader.end()
  return { payload: { aikSk, own, pins, burned, hkSk, ...(anchor && { anchor }) }, confirmA }
}
