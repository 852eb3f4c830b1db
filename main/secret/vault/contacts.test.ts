/*
 * Plays a contact's directory against one install's vault and checks when the pin of that contact
 * turns red, moves on or is trusted, and which headers the vault then signs. Each test begins with
 * its own setUp, whose helpers share one directory, one install and one clock, `directory.now`.
 * Serving chains and syncing moves the pin, `signs` shows the effect on outgoing messages, and
 * `ada.asked` collects the questions put to the person, with `ada.answer` as the reply. Many
 * expectations depend on the order of these steps, because the pin and the list of questions carry
 * over from one step to the next.
 */
import { describe, expect, test } from 'vitest'
import { b64u } from '../../../shared/secret/bytes.ts'
import { decodeHeaderB64 } from '../../../shared/secret/message/header.ts'
import type { MessageToSeal } from '../../../shared/secret/message/seal-message.ts'
import { signMessage, verifyMessageHash } from '../../../shared/secret/message/signature.ts'
import { carryPin } from '../../../shared/secret/pins/carried.ts'
import { pinnedAt } from '../../../shared/secret/pins/test-pages.ts'
import { safetyNumber, safetyScanQr } from '../../../shared/secret/safety.ts'
import {
  extendChain,
  linkedReset,
  makeDevice,
  startChain,
  type TestChain,
  upgradeChain,
} from '../../../shared/secret/testing.ts'
import { lengthened, messageOf, PlayedDirectory, TestInstall } from './test-vault.ts'

/** Ada has pinned Bo at his second roster. */
async function setUp() {
  const directory = new PlayedDirectory()
  const ada = new TestInstall(directory, 'ada')
  const own = upgradeChain(await ada.createIdentity())
  const [laptop, phone] = [makeDevice(), makeDevice('Phone')]
  // `start` is Bo's roster at epoch 1 and `bo` the same chain at epoch 2, with the phone added.
  // Tests build forks and rollbacks from `start`.
  const start = startChain('bo', { version: 2, device: laptop })
  const bo = extendChain(start, { add: [phone] })
  directory.serve(own)
  await ada.syncOwn()
  // Questions from the set-up are dropped, so that a test can compare the whole list with what it
  // caused itself.
  ada.asked.length = 0
  async function serve(...chains: [TestChain, ...TestChain[]]) {
    directory.serve(...chains)
    // Further chains must belong to the same contact, because only the first one's user is synced.
    return (await ada.syncContact(chains[0].userId)).pin
  }
  await serve(bo)
  // Null means that the vault refused to sign. A signature that doesn't verify under this device's
  // key would give false, so a test for null can't pass on a bad signature.
  async function signs(to: TestChain, changes?: Partial<MessageToSeal>) {
    const { headerB64, ctHash } = messageOf(own, to, changes)
    const sig = await ada.vault.messages.signMessage('ada', headerB64, b64u(ctHash))
    return sig && verifyMessageHash(ada.device.edPub, decodeHeaderB64(headerB64).bytes, ctHash, sig)
  }
  // Without an `ask` the page starts at the beginning of the chain. The page is made at the call,
  // from whatever the directory serves by then.
  const repin = (ask = {}) => ada.vault.contacts.reverifyContact('ada', 'bo', directory.page('bo', ask))
  return { directory, ada, own, start, bo, laptop, phone, serve, signs, repin }
}

test.each(['fork', 'rollback'])('after a %s the contact stays red until a compared re-pin', async (reason) => {
  const { directory, ada, own, start, bo, serve, signs, repin } = await setUp()
  expect(await signs(bo)).toBe(true)
  // The fork is another epoch 2 on top of `start`, beside the pinned one. The rollback is `start`
  // itself, at epoch 1 behind the pinned 2.
  await serve(reason === 'fork' ? extendChain(start, { add: [makeDevice()] }) : start)
  ada.restart()
  // The directory still serves the bad chain, so the walk ends without a pin. The empty `asked`
  // further down shows that the person wasn't even asked.
  expect(await repin()).toEqual({ pin: null, needMore: false })
  // Serving the right chain again is not enough: the pin keeps its first reason.
  expect((await serve(bo))?.tampered?.reason).toBe(reason)
  const { contacts } = ada.vault
  const ways = [
    signs(bo),
    contacts.acceptChange('ada', 'bo'),
    contacts.setVerified('ada', 'bo', true),
    contacts.safetyQr('ada', 'bo'),
  ]
  // A red pin refuses all four ways before any question is put, so the person can't be led to say
  // yes to it.
  expect([await Promise.all(ways), ada.asked]).toEqual([[null, null, null, null], []])

  directory.serve(bo)
  ada.answer = async () => false
  // The elements are awaited in order, so `signs` runs after the re-pin was answered. A no leaves
  // the old red pin in the store.
  expect([(await repin()).pin, await signs(bo)]).toEqual([null, null])
  ada.answer = async () => true
  expect([(await repin()).pin?.verified, await signs(bo)]).toEqual([true, true])
  expect(ada.asked.at(-1)).toEqual({ kind: 'repin', contactId: 'bo', safety: safetyNumber(own, bo) })
})

test('a re-pin of several pages may be begun again, and lasts a minute', async () => {
  const { directory, ada, start, bo, serve, repin } = await setUp()
  // Bo was pinned at epoch 2, so serving epoch 1 turns the pin red and a re-pin is needed.
  await serve(start)
  directory.serve(lengthened(bo, 20))
  // The long chain ends at epoch 2 + 20 = 22 and a page brings 16 rosters, so the first page stops
  // at 16 and the second goes from there to 22.
  const more = { pin: null, needMore: true, aikPub: bo.aikPub, epoch: 16 }
  const rest = { aikPub: bo.aikPub, sinceEpoch: 16 }
  expect(await repin()).toEqual(more)
  // One millisecond past the minute, the rest no longer has a first part to continue, and is
  // refused without a question.
  directory.now += 60_001
  expect([(await repin(rest)).pin, ada.asked]).toEqual([null, []])
  // The second call gets the chain's first page again, which starts the walk over instead of
  // failing on the part already kept.
  expect([await repin(), await repin()]).toEqual([more, more])
  expect((await repin(rest)).pin).toMatchObject({ epoch: 22, verified: true })
})

test('a contact 40 rosters ahead stays green, across a restart and with the last page applied twice at once', async () => {
  const { directory, ada, bo, signs } = await setUp()
  const ahead = lengthened(bo, 40)
  directory.serve(ahead)
  // The chain ends at epoch 2 + 40 = 42. With 16 rosters to a page, the pages asked from 2, 18 and
  // 34 reach 18, 34 and 42.
  const apply = (sinceEpoch: number) =>
    ada.vault.contacts.applyContactPage('ada', 'bo', directory.page('bo', { aikPub: bo.aikPub, sinceEpoch }))
  // After one page the pin stands at 18, so a header that names Bo's second roster is no longer
  // signed.
  expect([(await apply(2)).needMore, await signs(bo)]).toEqual([true, null])
  ada.restart()
  expect(await ada.vault.contacts.contactHead('ada', 'bo')).toEqual({ aikPub: bo.aikPub, epoch: 18 })
  await apply(18)
  // The vault runs the two one after the other, so the second meets a pin that is already at 42.
  // Rosters it has passed must not read as a rollback.
  await Promise.all([apply(34), apply(34)])
  expect(await signs(ahead)).toBe(true)
})

test("a contact's new identity is written to only after its number was accepted", async () => {
  const { ada, own, bo, serve, signs } = await setUp()
  const fresh = startChain('bo', { version: 2 })
  // `fresh` has no link from the old chain, so it waits as a pending change. Until it is accepted
  // the vault neither signs for it nor shows a safety QR.
  await serve(bo, fresh)
  expect([await signs(fresh), await ada.vault.contacts.safetyQr('ada', 'bo')]).toEqual([null, null])
  await ada.vault.contacts.acceptChange('ada', 'bo')
  expect(ada.asked).toEqual([{ kind: 'accept', contactId: 'bo', linked: false, safety: safetyNumber(own, fresh) }])
  expect(await signs(fresh)).toBe(true)
})

test("a scan verifies only the code on the contact's screen", async () => {
  const { ada, own, bo } = await setUp()
  const scan = async (text: string | null) => (await ada.vault.contacts.verifyByScan('ada', 'bo', text ?? '')).result
  // Ada's own QR is not the one on Bo's screen: the order of the two sides counts, and only
  // `safetyScanQr(bo, own)` matches.
  expect([await scan(await ada.vault.contacts.safetyQr('ada', 'bo')), ada.asked]).toEqual(['mismatch', []])
  expect(await scan(safetyScanQr(bo, own))).toBe('verified')
  expect((await ada.vault.contacts.setVerified('ada', 'bo', false))?.verified).toBe(false)
  // One entry in all: the mismatch and the withdrawn mark asked nothing.
  expect(ada.asked).toMatchObject([{ kind: 'verify', scanned: true }])
})

test('a pin that is lost from the store reads as red, not as a first contact', async () => {
  const { ada, bo, serve } = await setUp()
  // The pin is deleted behind the vault's back, while the record's `pinIds` still lists Bo. That
  // entry is what tells a lost pin from a contact never seen.
  await ada.store.write([['pin.ada.bo', null]])
  expect(await ada.vault.contacts.contactHead('ada', 'bo')).toBeNull()
  expect((await serve(bo))?.tampered?.reason).toBe('unreadable')
})

test('a seed is used once whatever its id, and while seeding is owed nobody is pinned by first use', async () => {
  const { directory, ada, own, serve } = await setUp()
  // Both ids are names that every plain object inherits, so a careless lookup would find a seed
  // for 'constructor' where none was stored.
  const [seeded, other] = [startChain('__proto__'), startChain('constructor')]
  const seeds = { [seeded.userId]: { ...carryPin(pinnedAt(seeded)), verified: true } }
  // Seeding is owed for one more millisecond. Until then `other`, who has no seed, gets no pin;
  // after the tick below he is pinned unverified.
  await ada.patch({ seeds, restoreSeed: { pin: pinnedAt(own), at: 0, until: directory.now + 1 } })
  expect([(await serve(seeded))?.verified, await serve(other)]).toEqual([true, null])
  expect(Object.keys(ada.record.seeds ?? {})).toEqual([])
  directory.now += 1
  expect((await serve(other))?.verified).toBe(false)
})

describe('the vault signs no header', () => {
  test('that differs from its pins', async () => {
    const { own, start, bo, laptop, signs } = await setUp()
    const stranger = makeDevice()
    const from = { ...own.current, userId: 'ada', sdId: laptop.sdId }
    // In order: an older roster, a contact without a pin, no heads, a wrong `to`, a wrong `from`,
    // another sender device, and an audience with a device that no roster lists.
    const refused = [
      signs(start),
      signs(startChain('cy', { version: 2 })),
      signs(bo, { heads: undefined }),
      signs(bo, { heads: { from: own.current.hash, to: start.current.hash } }),
      signs(bo, { heads: { from: start.current.hash, to: bo.current.hash } }),
      signs(bo, { from }),
      signs(bo, { audience: [...own.head.roster.devices, { sdId: stranger.sdId, xPub: b64u(stranger.xPub) }] }),
    ]
    expect(await Promise.all(refused)).toEqual(refused.map(() => null))
  })

  test('for a device that the contact reported lost, even before the new chain is walked', async () => {
    const { directory, ada, own, bo, laptop, signs } = await setUp()
    // The new chain reports the laptop lost and ends at epoch 21, so the single page asked of it
    // stops at 16, short of its head.
    const next = lengthened(linkedReset(bo, [laptop]), 20)
    directory.serve(bo, next)
    for (const ask of [{ aikPub: bo.aikPub, sinceEpoch: 2 }, { aikPub: next.aikPub }]) {
      await ada.vault.contacts.applyContactPage('ada', 'bo', directory.page('bo', ask))
    }
    const audience = [...own.head.roster.devices, ...next.head.roster.devices]
    // Both headers name Bo's old roster and differ in their audience. The one that still includes
    // the laptop is refused, the one for the devices of the new roster is signed.
    expect([await signs(bo), await signs(bo, { audience })]).toEqual([null, true])
  })

  test('under an AIK that the person disowned', async () => {
    const { ada, own, bo, signs } = await setUp()
    await ada.vault.alerts.answerKeysChanged('ada', false)
    expect([await signs(bo), await ada.vault.alerts.awaitsKeysAnswer('ada', own.aikPub)]).toEqual([null, true])
    // The yes names the AIK it is meant for, and lifts the block that the no had set.
    await ada.vault.alerts.answerKeysChanged('ada', true, own.aikPub)
    expect(await signs(bo)).toBe(true)
  })
})

test('only a signed proof of another device list turns the contact red', async () => {
  const { ada, own, start, bo, laptop, phone } = await setUp()
  const fork = extendChain(start, { add: [makeDevice()] })
  // The signer is given apart from the chain, so that a report can carry the signature of a device
  // that has no say in it.
  function report(chain: TestChain, signer = laptop, changes?: Partial<MessageToSeal>) {
    const { headerB64: header, ct, ctHash } = messageOf(chain, own, changes)
    const sig = signMessage(signer.edSk, decodeHeaderB64(header).bytes, ctHash)
    return ada.vault.messages.noteSplitView('ada', 'bo', { header, ct, sig })
  }
  const beforeItWasAdded = { from: { userId: 'bo', aikPub: bo.aikPub, epoch: 1, sdId: phone.sdId } }
  // None of these proves a second list: the pinned roster itself, a fork signed by an unlisted
  // device, a roster that is merely newer, and one of epoch 1 signed by the phone, which joined at
  // epoch 2.
  const unproven = [
    report(bo),
    report(fork, makeDevice()),
    report(extendChain(bo)),
    report(bo, phone, beforeItWasAdded),
  ]
  expect(await Promise.all(unproven)).toEqual([null, null, null, null])
  // The laptop is in the pinned roster and signed for another epoch 2, which Bo's one chain can't
  // contain.
  await report(fork)
  expect((await ada.vault.contacts.pin('ada', 'bo'))?.tampered?.reason).toBe('split-view')
})
