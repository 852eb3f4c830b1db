/*
 * Runs whole joins between test installs of one account and checks what is left of the run and the
 * store when a step fails. Most cases start from a key frame that is made but not yet delivered,
 * change one thing, and then call `joinKey` or `joinOffer`. Time is the `now` of the account's
 * shared directory, so a test moves the clock by adding to it. A later 'no run' error is the sign
 * that a run has ended.
 */
import { expect, test } from 'vitest'
import { tamper } from '../../../../shared/secret/pins/marks.ts'
import { mintDeviceSecrets } from '../keys.ts'
import { greet, must, TestAccount } from '../test-account.ts'
import type { TestInstall } from '../test-vault.ts'

/**
 * Stops one step before the end: the hello was accepted and the laptop has consented, but
 * `joinKey` hasn't been called. The exchange belongs to the session 'approver'.
 */
async function keyOnItsWay() {
  const alice = new TestAccount()
  const laptop = await alice.first()
  const newcomer = alice.install()
  const { offer } = await greet(laptop, newcomer)
  const { key } = must(await laptop.vault.approving.approveConsent())
  return { alice, laptop, newcomer, offer, key, joining: newcomer.vault.joining, clock: alice.directory }
}

/**
 * A tampered mark on the own pin is what `takeoverKeys` looks for in an install that holds its own
 * AIK.
 */
const turnRed = (install: TestInstall) =>
  install.patch({ ownPin: must(tamper(must(install.record.ownPin), 'fork', 0).pin) })

/**
 * Each entry runs at the moment the person is asked. The first says no. The others change
 * something while the question is open and then say yes, so the refusal has to come from the
 * checks after the answer. 60_001 is one millisecond more than the minute.
 */
const LAST_QUESTION: Record<string, (newcomer: TestInstall) => boolean> = {
  'the numbers differ': () => false,
  'the yes comes late': ({ directory }) => Boolean(Object.assign(directory, { now: directory.now + 60_001 })),
  'the run was ended': ({ vault }) => vault.endRun() === undefined,
  'the person signed out': ({ vault }) => vault.signOut() === undefined,
}

test.each(Object.entries(LAST_QUESTION))('nothing is stored, and the run ends, when %s', async (_, answer) => {
  const { newcomer, joining, key } = await keyOnItsWay()
  const before = newcomer.store.entries
  newcomer.answer = async () => answer(newcomer)
  expect(await joining.joinKey('approver', key)).toBeNull()
  // `toBe` compares references, so an equal copy of the entries would fail as well.
  expect(newcomer.store.entries).toBe(before)
  await expect(joining.joinKey('approver', key)).rejects.toThrow('no run')
})

test('a key frame of a stranger is passed over, and one that was altered ends the run unasked', async () => {
  const { newcomer, joining, key } = await keyOnItsWay()
  // The stranger has no exchange, so `joinKey` returns before it touches the run. The shortened
  // frame does belong to an exchange, fails to open and takes the run with it.
  expect(await joining.joinKey('stranger', key)).toBeNull()
  expect(await joining.joinKey('approver', key.slice(0, -4))).toBeNull()
  await expect(joining.joinKey('approver', key)).rejects.toThrow('no run')
  expect(newcomer.asked).toEqual([])
})

test('four sessions are answered, and none whose offer was made for another code', async () => {
  const { laptop, joining, offer } = await keyOnItsWay()
  const guess = await laptop.vault.approving.approveBegin('alice', { kind: 'code', code: '0'.repeat(16) })
  // An offer for another code is turned down before it takes a place, so 'b' can still be counted
  // below.
  expect(await joining.joinOffer('b', must('offer' in guess && guess.offer))).toBeNull()
  // 'approver' already holds one of the four places. With 'b', 'c' and 'd' the run is full, so 'e'
  // gets null, while the second 'b' only replaces its own exchange.
  const answers = await Promise.all(['b', 'c', 'd', 'e', 'b'].map((session) => joining.joinOffer(session, offer)))
  expect(answers.map(Boolean)).toEqual([true, true, true, false, true])
})

test('an exchange has a minute of its own after the code has ended', async () => {
  const { laptop, joining, clock, offer: unused } = await keyOnItsWay()
  await joining.joinBegin('alice', 'Desktop', 'desktop')
  // This new run has no exchange yet, so nothing outlives the code and the offer throws instead of
  // giving null.
  clock.now += 60_001
  await expect(joining.joinOffer('approver', unused)).rejects.toThrow('run timed out')

  const { code } = await joining.joinBegin('alice', 'Desktop', 'desktop')
  clock.now += 59_000
  const begun = await laptop.vault.approving.approveBegin('alice', { kind: 'code', code })
  const offer = must('offer' in begun && begun.offer)
  await laptop.vault.approving.approveHello('newcomer', must(await joining.joinOffer('approver', offer)).hello)
  // The code is now 109 seconds old, but the exchange only 50. A new session is turned away with
  // null, and the key frame of the begun exchange still goes through.
  clock.now += 50_000
  expect(await joining.joinOffer('late', offer)).toBeNull()
  expect(await joining.joinKey('approver', must(await laptop.vault.approving.approveConsent()).key)).not.toBeNull()
})

test('an identity that the install made during the run is never overwritten', async () => {
  const { newcomer, joining, key } = await keyOnItsWay()
  // An AIK made here has no `aikReceivedAt`, so `clearedForKey` takes it for the install's own and
  // returns null.
  await newcomer.createIdentity()
  const { aikSk } = newcomer.record
  expect(await joining.joinKey('approver', key)).toBeNull()
  expect(newcomer.record.aikSk).toBe(aikSk)
})

test('a key frame is refused when the install got new device keys after its hello', async () => {
  const { newcomer, joining, key } = await keyOnItsWay()
  // The frame still opens with the keys kept in the exchange. It is the comparison with the
  // hello's `nEdPub` that refuses it.
  await newcomer.patch(mintDeviceSecrets())
  expect(await joining.joinKey('approver', key)).toBeNull()
})

test('a red install comes back as a new device, and keeps its old keys and pins until the key frame is stored', async () => {
  const alice = new TestAccount()
  const laptop = await alice.first()
  const desktop = await alice.add(laptop)
  await new TestAccount('bob', alice.directory).first()
  await Promise.all([laptop.syncContact('bob'), desktop.syncContact('bob')])
  await turnRed(desktop)
  const { sdId: old } = desktop.device
  const before = desktop.store.entries

  await greet(laptop, desktop)
  // The save is the last step of the join, so a failure here shows that nothing was written or
  // retired before it.
  desktop.store.failure = new Error('disk full')
  const { key } = must(await laptop.vault.approving.approveConsent())
  await expect(desktop.vault.joining.joinKey('approver', key)).rejects.toThrow('disk full')
  expect(desktop.store.entries).toBe(before)

  desktop.store.failure = null
  await alice.add(laptop, 'Desktop', desktop)
  expect(desktop.asked.at(-1)).toMatchObject({ kind: 'join', takeover: true })
  expect(await desktop.state()).toMatchObject({ kind: 'certified', sdId: expect.not.stringContaining(old) })
  // The old device id is burned. Bob's stored pin is gone from `pinIds` because the key frame
  // brought a seed for him in its place.
  expect(desktop.record).toMatchObject({ burnedSdIds: [old], pinIds: [], seeds: { bob: { userId: 'bob' } } })
  expect((await desktop.syncContact('bob')).pin?.tampered).toBeUndefined()
})

test('a certified install, and a red one that nobody could approve, open no run', async () => {
  const laptop = await new TestAccount().first()
  const begin = () => laptop.vault.joining.joinBegin('alice', 'Laptop', 'desktop')
  await expect(begin()).rejects.toThrow('already certified')
  // With no second device in the own pin, nobody could approve this one, so `takeoverKeys` throws
  // before any keys are minted.
  await turnRed(laptop)
  await expect(begin()).rejects.toThrow('the only device listed')
})
