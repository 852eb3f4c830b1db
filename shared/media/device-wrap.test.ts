/*
 * Tests sealing a content key to a device and opening it again. One device, one content key and
 * one wrap are made at load and shared by the tests. `sealElsewhere` builds the same format
 * independently of the wrapping code, so a change to labels, salt, byte order or layout breaks the
 * opening tests even if sealing and opening still agree with each other.
 */
import { createCipheriv, hkdfSync, randomBytes } from 'node:crypto'
import { x25519 } from '@noble/curves/ed25519.js'
import { expect, test } from 'vitest'
import { parseDevicePub } from './device-pub.ts'
import { generateDeviceKeyPair, openCmkWrap, openWrap, openWrapToEnvelope, wrapForDevice } from './device-wrap.ts'
import { isCmkWrapShape, isWrapShape } from './wrap-formats.ts'

const device = generateDeviceKeyPair()
/**
 * The top bit is set and the four bytes differ, so a signed read or a wrong byte order would
 * change the number.
 */
const content = { key: new Uint8Array(randomBytes(32)), chunkSize: 0x80010203 }
/**
 * The é takes two bytes in UTF-8, so a length counted in characters, 5, would differ from the
 * right one, 6.
 */
const wrap = wrapForDevice(content, 'média', 'key-1', device.publicKey)

/** The byte format written out once more with Node's own cryptography, as another client would. */
function sealElsewhere(version: number, info: string, aad: string, ids: string[], plain: Uint8Array): string {
  // Each id follows its length in two big-endian bytes; the first is fixed at 0, which holds for
  // ids under 256 bytes.
  const bound = ids.flatMap((id) => [Buffer.of(0, Buffer.byteLength(id)), Buffer.from(id)])
  const labelled = (label: string) => Buffer.concat([Buffer.from(label), ...bound])
  const { secretKey, publicKey } = x25519.keygen()
  const salt = Buffer.concat([publicKey, device.publicKey])
  const key = hkdfSync('sha256', x25519.getSharedSecret(secretKey, device.publicKey), salt, labelled(info), 32)
  const nonce = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', Buffer.from(key), nonce).setAAD(labelled(aad))
  const sealed = [cipher.update(plain), cipher.final(), cipher.getAuthTag()]
  // 1 + 32 + 12 bytes, then ciphertext and 16-byte tag: 97 in all for a media wrap, 93 for a
  // channel wrap.
  return Buffer.concat([Buffer.of(version), publicKey, nonce, ...sealed]).toString('base64url')
}

const mediaWrapOf = (sizeBytes: number[]) =>
  sealElsewhere(1, 'palvorin/media-wrap/v1', 'pv-wrap-v1', ['média', 'k'], Buffer.of(...content.key, ...sizeBytes))
const cmkWrap = sealElsewhere(2, 'palvorin/cmk-wrap/v2', 'pv-cmk-wrap-v2', ['general', '7', 'k'], content.key)

test('a wrap opens to the envelope of its content key', () => {
  const envelope = openWrapToEnvelope(wrap, 'média', 'key-1', device.secretKey)
  const k = Buffer.from(content.key).toString('base64url')
  expect(JSON.parse(Buffer.from(envelope, 'base64url').toString())).toEqual({ v: 1, alg: 'A256GCM', k, cs: 0x80010203 })
})

test("another client's wraps open", () => {
  expect(openWrap(mediaWrapOf([0x80, 1, 2, 3]), 'média', 'k', device.secretKey)).toEqual(content)
  expect(openCmkWrap(cmkWrap, 'general', 7, 'k', device.secretKey)).toEqual(content.key)
  expect([wrap, cmkWrap].map((text) => [isWrapShape(text), isCmkWrapShape(text)])).toEqual([
    [true, false],
    [false, true],
  ])
})

// Flipping the top bit of byte 32, the ephemeral key's last, leaves the X25519 secret as it was,
// since that bit is ignored. The wrap still fails because the public key also goes into the salt.
test('a wrap with any byte changed is refused', () => {
  const bytes = Buffer.from(wrap, 'base64url')
  for (const at of bytes.keys()) {
    const changed = Buffer.from(bytes.map((byte, index) => (index === at ? byte ^ 0x80 : byte))).toString('base64url')
    expect(() => openWrap(changed, 'média', 'key-1', device.secretKey)).toThrow(
      at === 0 ? 'not a wrap' : 'wrap failed authentication',
    )
  }
})

const { secretKey } = device
const otherVersion = Buffer.from(wrap, 'base64url').fill(3, 0, 1).toString('base64url')
const zeroEphemeral = Buffer.from(wrap, 'base64url').fill(0, 1, 33).toString('base64url')

// 'médiak' with 'ey-1' joins to the same letters as 'média' with 'key-1'; the length before each
// id tells the two apart. Cutting six characters leaves 93 bytes, a channel wrap's length under a
// media wrap's version. The ephemeral key is judged before decryption, so that case needs no
// matching ids.
test.each<[string, () => unknown, string]>([
  ['another item', () => openWrap(wrap, 'other', 'key-1', secretKey), 'wrap failed authentication'],
  ['ids split elsewhere', () => openWrap(wrap, 'médiak', 'ey-1', secretKey), 'wrap failed authentication'],
  ['another device', () => openWrap(wrap, 'média', 'key-1', randomBytes(32)), 'wrap failed authentication'],
  ['another epoch', () => openCmkWrap(cmkWrap, 'general', 70, 'k', secretKey), 'wrap failed authentication'],
  ['a channel wrap as media wrap', () => openWrap(cmkWrap, 'm', 'k', secretKey), 'not a wrap'],
  ['a media wrap as channel wrap', () => openCmkWrap(wrap, 'c', 7, 'k', secretKey), 'not a channel key wrap'],
  ['a seal of another version', () => openWrap(otherVersion, 'média', 'key-1', secretKey), 'not a wrap'],
  ['a seal of another length', () => openWrap(wrap.slice(0, -6), 'média', 'key-1', secretKey), 'not a wrap'],
  ['a weak ephemeral', () => openWrap(zeroEphemeral, 'm', 'k', secretKey), 'wrap ephemeral is not an acceptable key'],
  [
    'chunks of size 0',
    () => openWrap(mediaWrapOf([0, 0, 0, 0]), 'média', 'k', secretKey),
    'wrap carries a bad chunk size',
  ],
  ['an empty id', () => openWrap(wrap, '', 'k', secretKey), 'mediaId must be a 1..128-char string'],
  ['a weak device key', () => wrapForDevice(content, 'm', 'k', new Uint8Array(32)), 'unacceptable device public key'],
  [
    'a short key',
    () => wrapForDevice({ ...content, key: randomBytes(16) }, 'm', 'k', device.publicKey),
    'not a v1 content key',
  ],
])('refuses %s', (_, attempt, message) => {
  expect(attempt).toThrow(expect.objectContaining({ name: 'WrapError', message }))
})

// Two of these set the top bit of the last byte, ff and 80, which is cleared before the comparison
// with the refused points. The last has only 31 bytes.
test.each([
  '00'.repeat(32),
  `01${'00'.repeat(31)}`,
  `ed${'ff'.repeat(31)}`,
  'e0eb7a7c3b41b8ae1656e3faf19fc46ada098deb9c32b1fd866205165f49b880',
  '09'.repeat(31),
])('%s is no device key', (hex) => {
  expect(parseDevicePub(Buffer.from(hex, 'hex').toString('base64url'))).toBeNull()
})
