// The vectors were worked out apart from this code, with another cryptography library.
import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { b64UrlToBytes as bytes } from '../../base64url.ts'
import { b64u, concat, u8 } from '../bytes.ts'
import { orNull } from '../error.ts'
import { secretDeviceKeysFrom } from '../keys.ts'
import type { CarriedPin } from '../pins/types.ts'
import { Reader } from '../reader.ts'
import * as codes from './codes.ts'
import { frameBytes, provisionBytes } from './frame.ts'
import { approverCheckHello, approverCheckHelloV2, decodeHello, newcomerHello, newcomerHelloV2 } from './hello.ts'
import * as keyFrame from './key-frame.ts'
import * as plain from './key-payload.ts'
import { decodeOffer, decodeOfferV2, encodeOffer, encodeOfferV2 } from './offer.ts'
import { carriedPinBytes, encodeCarriedPin, encodeHeldRoster, readCarriedPin, readHeldRoster } from './pin-records.ts'
import { type ProvisionFlow, provisionTranscriptV2 } from './transcript.ts'
import vectors from './vectors.json' with { type: 'json' }

const { userId, label, keys, own, burned, anchor, ownPin, v1, v2 } = vectors
const contactPin: CarriedPin = { ...vectors.contactPin, forked: true }
/**
 * `a` takes the approver's ephemeral key as its X25519 key, so `a.xPub` is also the `aPub` of the
 * offers.
 */
const a = secretDeviceKeysFrom(bytes(keys.aEphSk), bytes(keys.aEdSk))
const n = secretDeviceKeysFrom(bytes(keys.nXSk), bytes(keys.nEdSk))
/**
 * The signing key is repeated because the helper takes a pair; the tests use just the X25519 half
 * of `nEph`.
 */
const nEph = secretDeviceKeysFrom(bytes(keys.nEphSk), bytes(keys.nEdSk))
const nonce = bytes(vectors.nonce)
/**
 * Used as a confirm tag, as a transcript where its content doesn't matter, and as a key that must
 * be refused.
 */
const tag = new Uint8Array(32)
const payload = { aikSk: bytes(keys.aikSk), own, pins: [contactPin], burned }
/**
 * The own pin comes first, and the held-roster offset in the refusal cases counts on that.
 */
const payloadV2 = { ...payload, pins: [ownPin, contactPin], hkSk: bytes(keys.hkSk), anchor }

/**
 * Builds both ends of one run, so that they agree on flow, user id, secret and ticket. The
 * newcomer also gets `aPub`, which otherwise comes out of a decoded offer or a pair QR.
 */
function runsOf(flow: ProvisionFlow, { secret, ticket = '' }: { secret: string; ticket?: string }) {
  const both = { flow, userId, aSdId: a.sdId, secret: bytes(secret), ticket }
  const device = { nXPub: n.xPub, nEdPub: n.edPub, nEdSk: n.edSk, label, platform: 'android' as const }
  return {
    approver: { ...both, eph: { sk: a.xSk, pub: a.xPub } },
    newcomer: { ...both, ...device, aPub: a.xPub, eph: { sk: nEph.xSk, pub: nEph.xPub } },
  }
}

const { approver, newcomer } = runsOf('code', v1)
/**
 * `with` returns a copy, so the fixtures stay as they were, and it takes negative positions: -1 is
 * the last byte.
 */
const withByte = (source: Uint8Array, at: number, value: number) => source.with(at, value)
/**
 * Decodes first and then flips the lowest bit of one byte, so the change is in the bytes and not
 * in the spelling of the text.
 */
const flipped = (text: string, at: number) => bytes(text).map((byte, index) => (index === at ? byte ^ 1 : byte))
/**
 * Matching the message as well as the kind keeps a case from passing because some other check
 * refused the input.
 */
const refusal = (message: string) => expect.objectContaining({ kind: 'bad-provision', message })

describe('the fixed runs', () => {
  test('version 1, from the offer to the confirm frame', () => {
    // Comparing whole frames works because Ed25519 signatures are deterministic: the same key and
    // message give the same bytes.
    expect(encodeOffer(a.xPub, a.sdId, userId, a.edPub, a.edSk)).toBe(v1.offer)
    expect(decodeOffer(v1.offer, userId)).toEqual({ aPub: a.xPub, aSdId: a.sdId, aEdPub: a.edPub })
    const transcript = bytes(v1.transcript)
    expect(newcomerHello(newcomer)).toEqual({ data: v1.hello, transcript })
    expect(approverCheckHello(approver, v1.hello)).toMatchObject({ nSdId: n.sdId, transcript, hello: { label } })

    // The fixed nonce makes the encrypted frame repeatable, so it can be compared with the vector.
    const { data, confKey } = keyFrame.approverKeyFrame(approver, decodeHello(v1.hello), transcript, payload, nonce)
    expect(data).toBe(v1.key)
    const received = { payload, aikPub: ownPin.aikPub, confirmData: v1.confirm }
    expect(keyFrame.newcomerOpenKey(newcomer, transcript, data)).toEqual(received)
    // The right frame, the one from version 2, the right one with a byte added, and a number. Only
    // the first may pass, and the others must be turned down without a throw.
    const confirms = [v1.confirm, v2.code.confirm, b64u(concat(bytes(v1.confirm), u8(0))), 7]
    expect(confirms.filter((frame) => keyFrame.approverCheckConfirm(confKey, transcript, frame))).toEqual([v1.confirm])
  })

  test.each(['code', 'pair'] as const)('version 2, flow %s', (flow) => {
    const fixed = v2[flow]
    const { approver, newcomer } = runsOf(flow, fixed)
    const transcript = bytes(fixed.transcript)
    expect(newcomerHelloV2(newcomer)).toEqual({ frame: bytes(fixed.hello), transcript })
    expect(approverCheckHelloV2(approver, bytes(fixed.hello))).toMatchObject({ nSdId: n.sdId, nPub: nEph.xPub, label })

    const { data, confKey } = keyFrame.approverKeyFrameV2(approver, nEph.xPub, transcript, payloadV2, userId, nonce)
    expect(data).toBe(fixed.key)
    const received = { payload: payloadV2, aikPub: ownPin.aikPub, confirmData: fixed.confirm }
    expect(keyFrame.newcomerOpenKeyV2(newcomer, transcript, data, userId)).toEqual(received)
    expect(keyFrame.approverCheckConfirm(confKey, transcript, fixed.confirm)).toBe(true)
  })

  test('a version-2 offer counts only under the code that the approver read', () => {
    const offer = encodeOfferV2(a.xPub, a.sdId, userId, a.edPub, a.edSk, approver.secret)
    expect(b64u(offer)).toBe(v2.code.offer)
    expect(decodeOfferV2(offer, userId, approver.secret)?.aSdId).toBe(a.sdId)
    // The signature still holds here; it is the MAC that fails under a different secret.
    expect(decodeOfferV2(offer, userId, codes.newApprovalSecret())).toBeNull()
    expect(decodeOfferV2(offer, 'u_eve', approver.secret)).toBeNull()
    // A whole offer is 177 bytes, so this one lacks the last byte of its MAC.
    expect(decodeOfferV2(offer.subarray(0, 176), userId, approver.secret)).toBeNull()
  })

  test('a version-2 offer that is cut down to version 1 draws a hello that only version 1 accepts', () => {
    // The first 145 bytes are everything before the MAC. As the version byte isn't signed, setting
    // it to 1 below gives an offer that `decodeOffer` accepts.
    const cut = bytes(v2.code.offer).subarray(0, 145)
    expect(decodeOfferV2(cut, userId, approver.secret)).toBeNull()
    const { aPub, aSdId } = decodeOffer(b64u(withByte(cut, 0, 1)), userId)
    const { data } = newcomerHello({ ...newcomer, aPub, aSdId })
    expect(approverCheckHelloV2(approver, bytes(data))).toBeNull()
    expect(approverCheckHelloV2(approver, withByte(bytes(data), 0, 2))).toBeNull()
    expect(approverCheckHello(approver, data)).not.toBeNull()
  })

  test.each<[string, string, (frame: Uint8Array) => unknown]>([
    ['offer', v1.offer, (frame) => decodeOffer(b64u(frame), userId)],
    ['hello', v1.hello, (frame) => approverCheckHello(approver, b64u(frame))],
    ['key frame', v1.key, (frame) => keyFrame.newcomerOpenKey(newcomer, bytes(v1.transcript), b64u(frame))],
    ['version-2 offer', v2.code.offer, (frame) => decodeOfferV2(frame, userId, approver.secret)],
    ['version-2 hello', v2.code.hello, (frame) => approverCheckHelloV2(approver, frame)],
  ])('no byte of the %s can be changed', (_, frame, accept) => {
    // Without this, a frame that is refused even when unchanged would pass the check below.
    expect(accept(bytes(frame))).toBeTruthy()
    // `orNull` turns a throw into null, so both ways of refusing count. What is left in the list
    // are the positions where a change got through.
    expect([...bytes(frame).keys()].filter((at) => orNull(() => accept(flipped(frame, at))))).toEqual([])
  })
})

test('a code is read as people type it', () => {
  const { approvalCode } = vectors
  expect(codes.encodeApprovalCode(approver.secret)).toBe(approvalCode)
  expect(codes.parseApprovalCode(` ${codes.formatApprovalCode(approvalCode).toLowerCase()} `)).toEqual(approver.secret)
  // The letters i, l and L are read as 1, and o as 0.
  expect(codes.parseApprovalCode('ilLo'.repeat(4))).toEqual(codes.parseApprovalCode('1110'.repeat(4)))
  // A letter that codes don't use, one character too few, one too many, a good code padded with
  // spaces to 65 characters, and a number.
  const wrong = ['U'.repeat(16), '1'.repeat(15), '1'.repeat(17), approvalCode.padEnd(65), 7]
  expect(wrong.filter(codes.parseApprovalCode)).toEqual([])
})

test('the two QRs are read back, and nothing that differs from them', () => {
  const changed = (qr: string, change: object) => JSON.stringify({ ...JSON.parse(qr), ...change })
  const approval = codes.buildApprovalQr(userId, n.sdId, approver.secret)
  // An extra field is ignored here, while a pair QR with one is refused below.
  expect(codes.parseApprovalQr(changed(approval, { x: 1 }))).toEqual({ userId, sdId: n.sdId, secret: approver.secret })
  for (const change of [{ v: '1' }, { t: 'x' }, { u: '' }, { sd: 'x' }, { c: 1 }]) {
    expect(codes.parseApprovalQr(changed(approval, change))).toBeNull()
  }

  const { ticket } = v2.pair
  const secret = bytes(v2.pair.secret)
  const pair = codes.buildPairQr(userId, a.sdId, a.xPub, ticket, secret)
  expect(codes.parsePairQr(pair, userId)).toEqual({ userId, aSdId: a.sdId, aPub: a.xPub, ticket, secret })
  const spareBits = `${ticket.slice(0, -1)}B`
  for (const change of [
    { x: 1 },
    { v: 2 },
    { u: 'u_eve' },
    { k: spareBits },
    { a: b64u(tag) },
    { s: b64u(secret.slice(1)) },
  ]) {
    expect(codes.parsePairQr(changed(pair, change), userId)).toBeNull()
  }
  // The text `null` is valid JSON but no object, and a lone brace isn't JSON at all; neither may
  // throw.
  expect([codes.parsePairQr('null', userId), codes.parseApprovalQr('{')]).toEqual([null, null])
})

describe('what is refused', () => {
  const read = <Value>(reader: (from: Reader) => Value, from: Uint8Array) => reader(new Reader(from, 'bad-provision'))
  const pin = encodeCarriedPin(ownPin)
  // The own pin ends with its flags and a zero count of held AIKs, so 2 from the end is the flags
  // byte and 1 the count.
  const readPin = (fromEnd: number, value: number) => read(readCarriedPin, withByte(pin, -fromEnd, value))
  const heldRosters = ownPin.heldRosters
  const held = concat(...heldRosters.map(encodeHeldRoster))
  // Devices start at byte 70, after key 32, epoch 4, hash 32, flags 1 and count 1, and take 56
  // bytes each. Bytes 70 to 126 and 126 to 182 change places, so the ids no longer rise.
  const swapped = concat(held.slice(0, 70), held.slice(126, 182), held.slice(70, 126), held.slice(182))
  const plainV1 = plain.encodeKeyPlain(payload, tag)
  // Byte 102 is the low byte of the pin count. It is set to 2, and the same pin follows twice,
  // then an empty burned list.
  const twice = concat(withByte(plainV1.slice(0, 103), 102, 2), pin, pin, u8(0))
  const plainV2 = (change: object) => plain.encodeKeyPlainV2({ ...payloadV2, ...change }, tag, userId)
  const transcript = (change: object) => provisionTranscriptV2({ ...newcomer, nPub: nEph.xPub, ...change })

  // Where the offsets point: in an offer, 33 is the first byte of the device id. In the version-1
  // payload, -17 is the burned count, ahead of one 16-byte id. In the version-2 payload, 103 +
  // `pin.length` is the own pin's held-roster count, and without an anchor -1 is the anchor flag.
  // In a held roster, 68 is the flags, 69 the device count, and 90 lies inside the first device's
  // key.
  test.each<[string, () => unknown]>([
    ['frame shape', () => frameBytes('A'.repeat(32_769))],
    ['frame not base64url', () => frameBytes('AR')],
    ['frame version', () => frameBytes(v2.code.offer)],
    ['offer', () => decodeOffer(b64u(bytes(v1.offer).slice(0, 144)), userId)],
    ['offer signature', () => decodeOffer(v1.offer, 'u_eve')],
    ['offer sdId', () => decodeOffer(b64u(flipped(v1.offer, 33)), userId)],
    ['hello length', () => decodeHello(b64u(flipped(v1.hello, 97)))],
    ['not UTF-8', () => decodeHello(b64u(withByte(bytes(v1.hello), 99, 0xff)))],
    ['device key mismatch', () => newcomerHello({ ...newcomer, nEdSk: a.edSk })],
    ['secret length', () => newcomerHello({ ...newcomer, flow: 'link' })],
    ['flow', () => newcomerHello({ ...newcomer, flow: 'pair' })],
    ['ticket', () => transcript({ flow: 'pair' })],
    ['ticket', () => transcript({ ticket: v2.pair.ticket })],
    ['X25519 key', () => transcript({ nPub: tag })],
    ['ephemeral', () => keyFrame.newcomerOpenKeyV2({ ...newcomer, aPub: tag }, tag, 'x', userId)],
    ['key frame', () => keyFrame.newcomerOpenKey(newcomer, tag, b64u(bytes(v1.key).slice(0, 28)))],
    ['key frame does not open', () => keyFrame.newcomerOpenKey(newcomer, bytes(v2.code.transcript), v1.key)],
    ['pin flags', () => readPin(2, 32)],
    ['pin flags', () => readPin(2, 8)],
    ['pin flags', () => readPin(2, 64)],
    ['pin flags', () => read(readCarriedPin, encodeCarriedPin({ ...ownPin, epoch: 0 }))],
    ['pin history', () => readPin(1, 9)],
    ['pin', () => plain.decodeKeyPlain(twice)],
    ['burned', () => plain.decodeKeyPlain(withByte(plainV1, -17, 65))],
    ['trailing bytes', () => plain.decodeKeyPlain(concat(plainV1, u8(0)))],
    ['held roster flags', () => read(readHeldRoster, withByte(held, 68, 8))],
    ['held devices', () => read(readHeldRoster, withByte(held, 69, 33))],
    ['held order', () => read(readHeldRoster, swapped)],
    ['held sdId', () => read(readHeldRoster, flipped(b64u(held), 90))],
    ['held rosters', () => plain.decodeKeyPlainV2(withByte(plainV2({}), 103 + pin.length, 3), userId)],
    ['own pin', () => plain.decodeKeyPlainV2(plainV2({ own: { ...own, epoch: 4 } }), userId)],
    ['a contact held roster carries hkIds', () => plain.decodeKeyPlainV2(plainV2({}), 'u_eve')],
    ['anchor flag', () => plain.decodeKeyPlainV2(withByte(plainV2({ anchor: undefined }), -1, 2), userId)],
  ])('%s (%#)', (message, attempt) => expect(attempt).toThrow(refusal(message)))

  test('a damaged payload is refused by name, or is the one spelling of what was read', () => {
    const whole = plainV2({})
    const damage = fc.property(fc.nat(whole.length - 1), fc.nat(255), (at, value) => {
      const damaged = withByte(whole, at, value)
      let read: plain.KeyPlain<plain.KeyPayloadV2>
      try {
        read = plain.decodeKeyPlainV2(damaged, userId)
      } catch (error) {
        // `void` makes the result undefined, which fast-check takes as a pass.
        return void expect(error).toMatchObject({ name: 'SecretError' })
      }
      // Damage can still be readable, for example when it hits `confirmA`. Writing the result
      // again must then give the same bytes, so that no second encoding of a payload is accepted.
      expect(plain.encodeKeyPlainV2(read.payload, read.confirmA, userId)).toEqual(damaged)
    })
    fc.assert(damage, { numRuns: 300, seed: 1 })
    // The text `AR` holds one byte and four spare bits that aren't zero: `provisionBytes` lets
    // that through, though `frameBytes` refuses it above. A single `A` has 6 bits, too few for a
    // byte.
    expect([provisionBytes('AR'), provisionBytes('A')]).toEqual([u8(1), null])
  })
})

test('a contact’s held rosters travel without history-key ids, and only the last two', () => {
  const heldRosters = [1, 2, 3].flatMap((finalEpoch) => ownPin.heldRosters.map((held) => ({ ...held, finalEpoch })))
  const pins = [{ ...contactPin, heldRosters }]
  const written = plain.encodeKeyPlainV2({ ...payloadV2, pins }, tag, userId)
  expect(plain.decodeKeyPlainV2(written, userId).payload.pins[0]?.heldRosters).toMatchObject(
    [2, 3].map((finalEpoch) => ({ finalEpoch, hkIds: [], hkIdsTruncated: false })),
  )
  // 103 is the head and 17 the burned count with its one id.
  const counted =
    103 + 17 + plain.keyPayloadV2ExtraBytes(anchor) + plain.carriedPinV2Bytes({ ...contactPin, heldRosters })
  // The estimate includes history-key ids that were dropped on writing, 16 bytes in each of the
  // two rosters that travel, so it is 32 too high.
  expect(counted - written.length).toBe(2 * 16)
})

test('pins that use up the budget fill a key frame to its last character', () => {
  const pinOf = (id: number, length: number) => ({ ...ownPin, userId: String(id).padEnd(length, '_') })
  // With no held AIKs, a pin takes 72 bytes plus its user id: 116 × 200 + 110 + 109 = 23,419, the
  // whole budget.
  const pins = [...Array.from({ length: 116 }, (_, id) => pinOf(id, 128)), pinOf(998, 38), pinOf(999, 37)]
  expect(pins.reduce((sum, pin) => sum + carriedPinBytes(pin), 0)).toBe(plain.CARRIED_PINS_BUDGET)
  // More ids than the 64 that travel, so the burned list takes its full 1,025 bytes.
  const manyBurned = Array.from({ length: 70 }, (_, id) => b64u(new Uint8Array(16).fill(id)))
  const frameWith = (pins: CarriedPin[]) =>
    keyFrame.approverKeyFrame(approver, { nPub: nEph.xPub }, tag, { ...payload, pins, burned: manyBurned }).data
  // A payload of 103 + 23,419 + 1,025 bytes and a frame overhead of 29 make 24,576 bytes, which
  // base64url writes as 32,768 characters.
  expect(frameWith(pins)).toHaveLength(32_768)
  // One more byte in the last user id makes 24,577 bytes, or 32,770 characters, and that is over
  // the limit.
  expect(() => frameWith(pins.with(-1, pinOf(999, 38)))).toThrow(refusal('frame too long'))
})
