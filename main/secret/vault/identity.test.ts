/*
 * Checks how an install gets its first identity, against a played directory in place of the
 * server. Each test sets up its own directory and install, then moves the clock, the store, the
 * person's answer or a restart, and looks at the result, the stored record or the questions asked.
 */
import { expect, test } from 'vitest'
import { b64u } from '../../../shared/secret/bytes.ts'
import { verifyClaim } from '../../../shared/secret/roster/account-signatures.ts'
import { startChain } from '../../../shared/secret/testing.ts'
import { mintDeviceSecrets } from './keys.ts'
import { retire } from './retired.ts'
import { NONCE, PlayedDirectory, SESSION, TestInstall } from './test-vault.ts'

function setUp() {
  const directory = new PlayedDirectory()
  const ada = new TestInstall(directory, 'ada')
  const create = (silent = false) =>
    ada.vault.identity.createIdentity('ada', SESSION, NONCE, 'Laptop', 'desktop', { silent })
  async function request() {
    const made = await create()
    if (!made) throw new Error('declined')
    return made
  }
  return { directory, ada, create, request }
}

test('a publish that landed without an answer certifies the install after a restart, with one identity', async () => {
  const { directory, ada, create, request } = setUp()
  const first = await request()
  directory.publish(first)
  ada.restart()
  expect(await ada.vault.identity.claim('ada', SESSION, NONCE)).toBeNull()
  // The stored pending request is given out again, so the roster and both signatures are the same.
  // It also lets a silent call through, though no sign-up was noted.
  expect(await create(true)).toEqual(first)

  const { state } = await ada.syncOwn()
  expect(state).toMatchObject({
    kind: 'certified',
    epoch: 1,
    sole: true,
    aikPub: directory.page('ada').current?.aikPub,
  })
  expect(ada.record).not.toHaveProperty('pendingAikSk')
  expect(ada.asked).toEqual([{ kind: 'create' }])
  await expect(create()).rejects.toThrow('already holds an identity')
  const claim = await ada.vault.identity.claim('ada', SESSION, NONCE)
  expect(verifyClaim(claim?.sig, b64u(ada.device.edPub), 'ada', SESSION, ada.device.sdId, NONCE)).toBe(true)
})

test('a request that was let go, and landed after all, is still adopted', async () => {
  const { directory, ada, request } = setUp()
  const first = await request()
  await ada.vault.identity.discardPending('ada')
  expect((await request()).roster).not.toBe(first.roster)
  directory.publish(first)
  // Letting go retires the pending key instead of erasing it, so the chain that landed can still
  // be matched to it.
  expect((await ada.syncOwn()).state.kind).toBe('certified')
})

// The limit is 15 minutes, 900,000 ms, and still counts at exactly that age. One millisecond more
// is too late.
test.each([
  { when: 'just in time', afterMs: 900_000, made: true },
  { when: 'too late', afterMs: 900_001, made: false },
  { when: 'after a sign-out', signOut: true, made: false },
  { when: 'once the account was seen with an identity', sawIdentity: true, made: false },
])('a first identity without a question: $when', async ({ afterMs = 0, signOut, sawIdentity, made }) => {
  const { directory, ada, create } = setUp()
  if (sawIdentity) {
    directory.serve(startChain('ada'))
    await ada.syncOwn()
    ada.restart()
  }
  // Noted after the restart, since sign-up notes live only in memory. The note is fresh here, so
  // in the last case it is the identity seen before that must turn the request down.
  ada.vault.identity.noteSignUp('ada')
  if (signOut) ada.vault.signOut()
  directory.now += afterMs
  expect((await create(true)) !== null).toBe(made)
  expect(ada.asked).toEqual([])
})

test('a sign-out makes the open question a no, and fails what waits behind it', async () => {
  const { ada, create } = setUp()
  // The first question signs out while it is open and still answers yes. Later questions get a
  // plain yes.
  ada.answer = async () => {
    ada.answer = async () => true
    ada.vault.signOut()
    return true
  }
  // Both calls start together, so the second waits in the queue while the first one's question is
  // open. It fails without asking, which is why one question is counted.
  const outcomes = Promise.allSettled([create(), create()])
  expect(await outcomes).toMatchObject([{ value: null }, { reason: new Error('not this login') }])
  expect(ada.asked).toHaveLength(1)
  expect(await create()).not.toBeNull()
})

test('no request leaves the vault before its key is stored', async () => {
  const { ada, create } = setUp()
  // The device keys are stored before the store starts to fail, so the state at the end shows that
  // no pending identity was left.
  await ada.vault.joining.joinBegin('ada', 'Laptop', 'desktop')
  ada.store.failure = new Error('disk full')
  await expect(create()).rejects.toThrow('disk full')
  expect(await ada.state()).toMatchObject({ kind: 'device' })
})

// A cut-off text, a record without most of its fields, and one of another user. The pattern is
// anchored at both ends, so no piece of the stored text can slip into the message.
test.each(['{"xSk":"a secret', '{"v":2,"userId":"ada"}', '{"v":1,"userId":"bo"}'])(
  'the record %s fails without being quoted',
  async (text) => {
    const { ada } = setUp()
    await ada.store.write([['acct.ada', text]])
    await expect(ada.state()).rejects.toThrow(/^vault record$/)
  },
)

test('retired device keys never push out a retired AIK', async () => {
  const { ada } = setUp()
  await ada.createIdentity()
  const keys = mintDeviceSecrets()
  let record = retire(ada.record, { ...keys, aikSk: 'kept' }, 0)
  for (let at = 1; at <= 10; at++) record = retire(record, keys, at)
  // Of the ten retired without an AIK, the newest eight stay, 3 to 10, while 1 and 2 drop out. The
  // one from 0 holds an AIK and outlasts them.
  expect(record.retired?.map(({ at }) => at)).toEqual([3, 4, 5, 6, 7, 8, 9, 10, 0])
})

test('a silent first identity that may not be made leaves no keys behind', async () => {
  const { ada, create } = setUp()
  expect(await create(true)).toBeNull()
  expect(await ada.state()).toEqual({ kind: 'none' })
})
