/*
 * Signs in on a simulated device, lets it make a key for a session, and seals content keys to the
 * public half. Starting another device on the same folder plays a restart, so whatever opens there
 * must have come from disk. Switching the keychain's mode shows how the key behaves when it cannot
 * be read or stored for a while.
 */
import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { b64UrlToBytes, bytesToB64Url } from '../../shared/base64url.ts'
import { generateDeviceKeyPair, openWrap, wrapForDevice } from '../../shared/media/device-wrap.ts'
import { serializeKeyEnvelope } from '../../shared/media/envelope.ts'
import type { DeviceKey } from './device-key.ts'
import { startDevice, startServer } from './test-device.ts'

const content = { key: new Uint8Array(randomBytes(32)), chunkSize: 2 ** 20 }
const peer = generateDeviceKeyPair()
const peerPub = bytesToB64Url(peer.publicKey)

async function withKey(remember = true) {
  const [server, device] = [await startServer(), startDevice()]
  await device.signIn(server.url, 'ada', remember)
  const publicKey = await device.deviceKey.publicKey('s1')
  return { server, device, publicKey, wrap: wrapForDevice(content, 'm', 'k', b64UrlToBytes(publicKey ?? '')) }
}

test('a wrap sealed before a restart opens after it, and can be handed on', async () => {
  const { device, wrap } = await withKey()
  const { deviceKey } = startDevice(device.folder)
  expect(await deviceKey.unwrap('m', 'k', wrap)).toBe(serializeKeyEnvelope(content))
  expect(openWrap(await deviceKey.rewrap('m', 'k', wrap, 'k2', peerPub), 'm', 'k2', peer.secretKey)).toEqual(content)
  // The ids are authenticated along with the content, so the same wrap fails under another first
  // id.
  await expect(deviceKey.unwrap('other', 'k', wrap)).rejects.toThrow('wrap failed authentication')
  await expect(deviceKey.unwrapEpoch('c', 1, 'k', wrap)).rejects.toThrow('not a channel key wrap')
})

test('each session gets one key, also when it is asked for twice at once', async () => {
  const { device, publicKey } = await withKey()
  // Both calls start before a key for s2 exists, so the second must get the first one's key and
  // not make its own. The restarted device then shows that this key is also the one on disk.
  const [first, second] = await Promise.all([device.deviceKey.publicKey('s2'), device.deviceKey.publicKey('s2')])
  expect(first).not.toBe(publicKey)
  expect([second, await startDevice(device.folder).deviceKey.publicKey('s2')]).toEqual([first, first])
})

test('a login that is not remembered has its key in memory, until it signs out', async () => {
  const { server, device, wrap } = await withKey(false)
  expect([await device.deviceKey.unwrap('m', 'k', wrap), device.files()]).toEqual([serializeKeyEnvelope(content), []])
  await device.auth.logout(server.url)
  // After a sign-out unwrap answers null, while rewrap throws, so callers have to handle both.
  expect(await device.deviceKey.unwrap('m', 'k', wrap)).toBeNull()
  await expect(device.deviceKey.rewrap('m', 'k', wrap, 'k2', peerPub)).rejects.toThrow('no device key')
})

test('a key that cannot be read is not replaced, and one that cannot be stored is not given out', async () => {
  const { device, publicKey } = await withKey()
  const { deviceKey, keychain } = startDevice(device.folder)
  // A locked keychain gives null and leaves the stored key alone. Making a new key here would lose
  // every wrap that was sealed to the old one.
  keychain.mode = 'locked'
  expect(await deviceKey.publicKey('s1')).toBeNull()
  keychain.mode = 'works'
  expect(await deviceKey.publicKey('s1')).toBe(publicKey)
  keychain.mode = 'missing'
  expect(await deviceKey.publicKey('s2')).toBeNull()
})

test('a stored key of the wrong length is deleted', async () => {
  const device = startDevice()
  // Everything but the length of the key is valid here, so the length alone causes the deletion.
  const inner = JSON.stringify({ sessionId: 's1', sk: bytesToB64Url(randomBytes(31)) })
  const data = (await device.keychain.encryptStringAsync(inner)).toString('base64')
  writeFileSync(device.path('device-key.json'), JSON.stringify({ v: 1, data }))
  expect([await device.deviceKey.unwrap('m', 'k', 'w'), device.files()]).toEqual([null, []])
})

// Nobody has signed in on these devices, so the input is checked before a key is looked for;
// otherwise unwrap would answer null. A session id of 129 characters and a wrap of 257 are too
// long. An epoch must be a whole number within the range that JavaScript counts exactly, which 2
// ** 53 has left.
test.each<[string, (key: DeviceKey) => Promise<unknown>]>([
  ['bad session id', (key) => key.publicKey('s'.repeat(129))],
  ['bad input', (key) => key.unwrap('m', 'k', 'w'.repeat(257))],
  ['bad input', (key) => key.unwrap(7, 'k', 'w')],
  ['bad input', (key) => key.unwrapEpoch('c', 1.5, 'k', 'w')],
  ['bad input', (key) => key.unwrapEpoch('c', 2 ** 53, 'k', 'w')],
  ['bad input', (key) => key.rewrap('m', 'k', 'w', '', peerPub)],
  ['bad device key', (key) => key.rewrap('m', 'k', 'w', 'k2', 'A'.repeat(43))],
])('malformed request %# fails with "%s"', async (message, ask) => {
  await expect(ask(startDevice().deviceKey)).rejects.toThrow(message)
})
