/*
 * Runs the file store on real temporary folders with a fake keychain whose mode the tests switch.
 * Opening the store again on the same folder stands for a restart, as the new one has an empty
 * cache and must read the file. The wipes go through the vault core, to show which records survive
 * them.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { platformSecretStore } from '../../session/secret-store.ts'
import { fakeKeychain } from '../../session/test-device.ts'
import { testFolder } from '../../test-folder.ts'
import { VaultCore } from '../vault/core.ts'
import { createFileStore } from './file-store.ts'

const FILE = 'secret-chats.json'
const REFUSED = 'secret chats need a remembered login and the OS keychain'

function setUp() {
  const folder = testFolder()
  const keychain = fakeKeychain()
  const login = { remembered: true }
  const open = () => createFileStore(folder, platformSecretStore(keychain, 'linux'), () => login.remembered)
  const forget = (userId: string) => new VaultCore({ store: open(), confirm: async () => true }).forget(userId)
  return { keychain, login, open, forget, path: join(folder, FILE), files: () => readdirSync(folder) }
}

test('values survive a restart in their order, encrypted, and the file goes with the last of them', async () => {
  const { open, path, files, keychain } = setUp()
  const store = open()
  // Both writes start before either is done, so this also shows that neither loses the other's
  // entry.
  await Promise.all([store.write([['acct.b', 'very secret']]), store.write([['acct.a', 'two']])])
  const file = JSON.parse(readFileSync(path, 'utf8'))
  expect(file).toEqual({ v: 1, data: expect.any(String) })
  expect(Buffer.from(file.data, 'base64').includes('very secret')).toBe(false)
  expect([await open().keys(), await open().get('acct.b')]).toEqual([['acct.b', 'acct.a'], 'very secret'])

  // A leftover of an interrupted write must go with the store file. The missing keychain shows
  // that removing the last entries needs none.
  writeFileSync(`${path}.tmp`, 'left over')
  keychain.mode = 'missing'
  await store.write([
    ['acct.a', null],
    ['acct.b', null],
  ])
  expect(files()).toEqual([])
})

test('a refused write changes nothing, and deleting needs only the keychain', async () => {
  const { open, login, keychain } = setUp()
  const store = open()
  await store.write([
    ['a', '1'],
    ['b', '2'],
  ])
  login.remembered = false
  // The deletion alone would be allowed, but the new value for "b" needs a remembered login, and a
  // batch is stored whole or not at all.
  await expect(
    store.write([
      ['a', null],
      ['b', '3'],
    ]),
  ).rejects.toThrow(REFUSED)
  keychain.mode = 'fixed-password'
  // "b" remains, so the file must be encrypted again, and this keychain mode is refused for that.
  await expect(store.write([['a', null]])).rejects.toThrow(REFUSED)
  // Read from the same store, so its cache must not have taken over the refused changes.
  expect([await store.get('a'), await store.get('b')]).toEqual(['1', '2'])

  keychain.mode = 'works'
  await store.write([['a', null]])
  expect(await open().keys()).toEqual(['b'])
})

test('a locked keychain fails every call and the wipe, and loses nothing', async () => {
  const { open, keychain, forget } = setUp()
  await open().write([['acct.ada', '1']])
  keychain.mode = 'locked'
  const store = open()
  await expect(store.write([['b', '2']])).rejects.toThrow()
  await expect(forget('ada')).rejects.toThrow()
  // The same store works again without being reopened, because a failed read leaves nothing in its
  // cache.
  keychain.mode = 'works'
  expect(await store.keys()).toEqual(['acct.ada'])
})

// The first text is cut off and isn't JSON. The second has the right outer shape, but its data
// doesn't open into a record.
test.each(['{"v":1,"da', '{"v":1,"data":"AAAA"}'])('only a wipe moves the unreadable file %s away', async (text) => {
  const { open, path, files, forget } = setUp()
  writeFileSync(path, text)
  await expect(open().write([['b', '2']])).rejects.toThrow('unreadable')
  // The refused write must leave the bad file as it was, byte for byte.
  expect(readFileSync(path, 'utf8')).toBe(text)
  await forget('ada')
  expect([files(), await open().keys()]).toEqual([[`${FILE}.unreadable`], []])
})

test("a wipe under a login that isn't remembered deletes the pins of an unreadable record, and no other", async () => {
  const { open, login, forget } = setUp()
  // Keys that are easily taken for ada's pins or account: "pin.ada.b.cy" begins with "pin.ada."
  // but belongs to the account "ada.b", and "pin.bo.ada" is bo's pin of ada.
  const others = ['held.ada', 'acct.ada.b', 'pin.ada.b.cy', 'pin.bo.ada']
  // No value can be parsed, so the wipe can't learn the contacts from the account record and has
  // to find the pins by their keys.
  await open().write(['acct.ada', 'pin.ada.bo', 'pin.ada.cy', ...others].map((key) => [key, '{broken']))
  login.remembered = false
  await forget('ada')
  expect(await open().keys()).toEqual(others)
})
