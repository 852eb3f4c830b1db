/*
 * Seals with the page's code and opens the results with the device and channel functions, so both
 * sides must agree on formats and bindings. The devices, objects and epoch key below are shared by
 * the tests, which only read them. They settle which form a grant leads to and when the answer is
 * null.
 */
import { createHmac } from 'node:crypto'
import { expect, test } from 'vitest'
import { bytesToB64Url } from '../base64url.ts'
import { cmkKcv, cmkMatchesKcv, generateCmk, openContentKeyToEnvelope } from './channel-keys.ts'
import { createEncryptor } from './chunks.ts'
import { generateDeviceKeyPair, openCmkWrap, openWrapToEnvelope } from './device-wrap.ts'
import { mintEpochWraps } from './sealing.ts'
import { type KeyGrant, reserveDoneFrame, sendKeysFor } from './send-keys.ts'

function device(keyId: string) {
  const { secretKey, publicKey } = generateDeviceKeyPair()
  return { keyId, pub: bytesToB64Url(publicKey), secretKey }
}
const item = (mediaId: string) => ({ mediaId, keyEnvelope: createEncryptor({ transferId: mediaId }).keyEnvelope })

const [ann, ben, a, b] = [device('ann'), device('ben'), item('a'), item('b')]
const weak = { keyId: 'weak', pub: 'A'.repeat(43) }
const key = { channelId: 'c', epoch: 0, cmk: generateCmk() }
const epoch = { channelId: 'c', epoch: 0, devices: [] }

test("the page's wraps open in each device's main process, and no plain key goes along", async () => {
  const keys = await sendKeysFor({ tier: '30d', legacy: false, devices: [ann, ben] }, [a, b], null)
  // Wraps come object by object, so even positions are ann's and odd ones ben's.
  const opened = keys?.mediaWraps?.map(({ wrap, mediaId, keyId }, at) =>
    openWrapToEnvelope(wrap, mediaId, keyId, (at % 2 ? ben : ann).secretKey),
  )
  expect(opened).toEqual([a, a, b, b].map(({ keyEnvelope }) => keyEnvelope))
  expect(Object.keys(keys ?? {})).toEqual(['mediaWraps'])
})

// Wraps are tried only when `legacy` is exactly false, so the '1d' grant gives null although ann's
// key works. With the weak device the wraps fail: tier 'legacy' then falls back to plain keys,
// '30d' doesn't. An epoch that differs from the key's gives null without trying another form.
test.each<[KeyGrant, string | null]>([
  [{ devices: [ann] }, 'mediaKeys'],
  [{ tier: 'legacy', legacy: false, devices: [ann, weak] }, 'mediaKeys'],
  [{ tier: '30d', legacy: false, devices: [] }, null],
  [{ tier: '1d', devices: [ann] }, null],
  [{ tier: '30d', legacy: false, devices: [ann, weak] }, null],
  [{ epoch: { ...epoch, epoch: 1 } }, null],
  [{ epoch }, 'mediaSeals'],
])('grant %# sends its keys in the right form, or not at all', async (grant, form) => {
  const keys = await sendKeysFor(grant, [a], key)
  expect(keys && Object.keys(keys).join()).toBe(form)
})

test('a copy that is served again has its key bound to the reserve, in that epoch only', async () => {
  const grant = { mediaId: 'old', reserveId: 'r1' }
  const seal = (await reserveDoneFrame({ ...grant, epoch }, a.keyEnvelope, key))?.seal?.seal ?? ''
  expect(await openContentKeyToEnvelope(seal, key.cmk, 'c', 0, 'r1')).toBe(a.keyEnvelope)
  // Each of these two calls changes one bound value, first the id and then the epoch, while the
  // key stays right.
  await expect(openContentKeyToEnvelope(seal, key.cmk, 'c', 0, 'old')).rejects.toThrow('seal failed authentication')
  await expect(openContentKeyToEnvelope(seal, key.cmk, 'c', 1, 'r1')).rejects.toThrow('seal failed authentication')

  const wrap = (await reserveDoneFrame({ ...grant, devices: [ben] }, a.keyEnvelope, null))?.wraps?.[0]?.wrap ?? ''
  expect(openWrapToEnvelope(wrap, 'r1', 'ben', ben.secretKey)).toBe(a.keyEnvelope)
  expect(await reserveDoneFrame({ ...grant, devices: [weak] }, a.keyEnvelope, null)).toBeNull()
})

test("an epoch's key reaches every usable device, and its check value tells it from another", async () => {
  const wraps = await mintEpochWraps(key, [weak, ben])
  // The single expected entry also shows that the weak device was skipped.
  expect(wraps.map(({ keyId, wrap }) => openCmkWrap(wrap, 'c', 0, keyId, ben.secretKey))).toEqual([key.cmk])

  const kcv = await cmkKcv(key.cmk, 'c', 0)
  // Node's HMAC computes the value independently. After the label, each id follows its two-byte
  // length, and the epoch is the decimal text "0", not a binary number.
  expect(kcv).toBe(createHmac('sha256', key.cmk).update('pv-cmk-kcv-v1\x00\x01c\x00\x010').digest('base64url'))
  // The last check adds a character to the right value, so a match of the beginning isn't enough.
  const checks = [
    cmkMatchesKcv(key.cmk, 'c', 0, kcv),
    cmkMatchesKcv(generateCmk(), 'c', 0, kcv),
    cmkMatchesKcv(key.cmk, 'c', 0, `${kcv}A`),
  ]
  expect(await Promise.all(checks)).toEqual([true, false, false])
})
