/*
 * Checks how a device comes by the account's history keys and what it reports when something is
 * off. Keys arrive in two ways: a seal made for this device brings the key of a roster, and a ring
 * pass then opens bundles to reach older keys from newer ones. setUp plays the server's side of a
 * pass in memory, with `bundles` as its store, and the tests change that store or the served chain
 * between steps. A chain has to be served and synced before its seals are opened, because a key
 * counts only when a verified roster lists it.
 */
import { expect, test } from 'vitest'
import type { RingStep } from '../../../../bridge/secret-records.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { sealHkBundle } from '../../../../shared/secret/history/bundle.ts'
import type { EvictedBundle, ServedBundle } from '../../../../shared/secret/history/types.ts'
import { messageKeys } from '../../../../shared/secret/message/content-key.ts'
import { decodeHeaderB64 } from '../../../../shared/secret/message/header.ts'
import {
  extendChain,
  linkedReset,
  makeDevice,
  makeHk,
  makeIdentity,
  startChain,
  type TestChain,
  type TestHk,
} from '../../../../shared/secret/testing.ts'
import { messageOf, PlayedDirectory, sealOf, TestInstall } from '../test-vault.ts'

const rotated = (chain: TestChain) => extendChain(chain, { rotate: true })

/** A third device joins after three rotations, and has no history key yet. */
async function setUp() {
  const directory = new PlayedDirectory()
  const [first, second, third] = [makeDevice(), makeDevice('Phone'), makeDevice('Tablet')]
  const start = extendChain(startChain('ada', { version: 2, device: first }), { add: [second] })
  // Two plain rotations and one that comes with the tablet make three, so `chain.hks` holds four
  // keys, the oldest first.
  const chain = extendChain(rotated(rotated(start)), { add: [third], rotate: true })
  const ada = new TestInstall(directory, 'ada')
  await ada.joinAs(third, chain)
  const bundles = new Map<string, ServedBundle[]>()
  function publishBundle(under: TestHk, keys: TestHk[]) {
    const bundle = sealHkBundle(keys, 'ada', under.hkPub, first.sdId)
    bundles.set(under.hkId, [{ madeBySdId: first.sdId, bundle, fromPublish: true }])
  }
  // Each rotation carried only the key before it, so the passes have to go back step by step.
  for (const [at, hk] of chain.hks.slice(1).entries()) publishBundle(hk, chain.hks.slice(at, at + 1))

  const step = (next: RingStep) => ada.vault.ring.ringStep('ada', next)
  // Plays the server for a whole pass: it answers each ask until the vault says that it is done,
  // and returns the outcome.
  async function pass(evicted: EvictedBundle[] = []) {
    // The two middle keys of the four: neither the oldest nor the current one.
    const retained = chain.hks.slice(1, -1).map(({ hkId }) => ({ hkId, makers: [first.sdId], ackedByYou: false }))
    let reply = await step({ begin: true })
    while ('ask' in reply) {
      const { ask } = reply
      const served = 'hkId' in ask ? (bundles.get(ask.hkId) ?? []) : []
      // The device's own bundle goes beside the publisher's at index 0. `served` is the stored
      // array itself when there is one, so the next pass gets both.
      if (ask.kind === 'put' && ask.bundle)
        served[1] = { madeBySdId: third.sdId, bundle: ask.bundle, fromPublish: false }
      reply = await step({ answer: { retained: { retained, evicted }, bundles: served, put: null }[ask.kind] })
    }
    return reply.done
  }
  const open = (...seals: ReturnType<typeof sealOf>[]) => ada.vault.seals.openKeySeals('ada', seals)
  const alerts = async () => (await ada.vault.alerts.b2Alerts('ada')).map(({ kind }) => kind)
  return { directory, ada, first, second, third, chain, bundles, step, pass, open, alerts }
}

test('a third device after three rotations opens messages of every era', async () => {
  const { ada, third, chain, pass, open, alerts } = await setUp()
  const bo = startChain('bo', { version: 2 })
  // Null means that the vault doesn't hold this history key. True means that the content key it
  // gave leads to the key commitment in the header, so it is the right key and not just some key.
  async function opens({ hkId, hkPub }: TestHk) {
    const { version, hkWraps, headerB64 } = messageOf(bo, chain, { hkWrapsTo: [{ userId: 'ada', hkPub }] })
    const ck = await ada.vault.messages.openMessageHkKey('ada', { ...version, hkId, wrap: hkWraps[0]?.wrap ?? '' })
    const keys = ck && messageKeys(Buffer.from(ck, 'base64url'), 'bo', version.uuid, 0)
    return keys && b64u(keys.keyCommit) === decodeHeaderB64(headerB64).header.keyCommit
  }
  // With no key yet there is nothing to open a bundle with, so this pass gains nothing.
  expect(await pass()).toMatchObject({ grew: false, holdsHead: false })
  // The same seal twice counts once. It brings the current key alone, which is why only the last
  // of the four messages opens.
  expect(await open(sealOf(chain, third), sealOf(chain, third))).toEqual({ added: 1, holdsHead: true })
  expect(await Promise.all(chain.hks.map(opens))).toEqual([null, null, null, true])

  expect(await pass()).toMatchObject({ grew: true, holdsHead: true, outstanding: false })
  // The bundle with the oldest key is not acknowledged yet, so it is still there for the next pass.
  expect([(await pass())?.acked.length, await alerts()]).toEqual([2, []])
  ada.restart()
  // The older keys came from the pass, and the restart shows that they were stored and not just
  // held in memory.
  expect(await Promise.all(chain.hks.map(opens))).toEqual([true, true, true, true])
})

test('a wrap opens only for its own device and message', async () => {
  const { ada, third, chain } = await setUp()
  const { version, wraps } = messageOf(startChain('bo', { version: 2 }), chain)
  // Tries each device's wrap in the tablet's vault, under the given edit number.
  const opened = (editSeq: number) =>
    Promise.all(wraps.map(({ wrap }) => ada.vault.messages.openMessageKey('ada', { ...version, editSeq, wrap })))
  expect((await opened(0)).map(Boolean)).toEqual(wraps.map(({ sdId }) => sdId === third.sdId))
  // The wrap that opened for edit 0 fails for edit 1, so it can't be moved to another edit of the
  // same message.
  expect((await opened(1)).some(Boolean)).toBe(false)
})

test('a key that no verified roster lists is never taken, and only a wrong key raises an alert', async () => {
  const { second, third, chain, open, alerts } = await setUp()
  // A seal for another device, a seal for a roster that the directory hasn't served, and one that
  // is no seal at all. None of them is evidence of a wrong key, so no alert follows.
  const strays = [sealOf(chain, second), sealOf(rotated(chain), third), { ...sealOf(chain, third), seal: 'junk' }]
  expect([await open(...strays), await alerts()]).toEqual([{ added: 0, holdsHead: false }, []])
  // Here the roster is verified and the seal opens, but the key inside isn't the one that the
  // roster lists.
  expect((await open(sealOf(chain, third, { hkSk: makeHk().sk }))).added).toBe(0)
  expect(await alerts()).toEqual(['failed-seal'])
})

test("an old seal doesn't replace the anchor of the current recovery key", async () => {
  const { directory, ada, third, chain, open } = await setUp()
  // Makes the next roster with a new recovery key, the anchor that fits it, and a seal for the
  // tablet that carries that anchor. The text of the anchor is a mere marker here, to tell the two
  // apart.
  function withRecoveryKey(before: TestChain) {
    const recPub = makeHk().hkPub
    const next = extendChain(before, { recovery: { recPub, recAuthPub: makeIdentity('ada').aikPub } })
    const anchor = { recPub, anchorAikPub: chain.aikPub, anchor: recPub, links: [] }
    return { next, anchor, seal: sealOf(next, third, { anchor }) }
  }
  const old = withRecoveryKey(chain)
  const current = withRecoveryKey(old.next)
  directory.serve(current.next)
  await ada.syncOwn()
  await open(current.seal)
  // The old seal is still accepted for its key, which `added` shows, but its anchor is passed
  // over.
  expect((await open(old.seal)).added).toBe(1)
  expect(ada.record.anchor).toEqual(current.anchor)

  // A removed device knows the earlier history key, and can seal it with any anchor.
  const afterRemoval = rotated(current.next)
  directory.serve(afterRemoval)
  await ada.syncOwn()
  // This anchor names the current `recPub`, so comparing that alone would let it through. It still
  // has no effect, as its seal is for a roster from before the rotation.
  await open(sealOf(current.next, third, { anchor: { ...current.anchor, anchor: old.anchor.anchor } }))
  expect(ada.record.anchor).toEqual(current.anchor)
})

test('no flood of forged seals or of other alerts pushes out the question about changed keys', async () => {
  const { directory, ada, third, chain, open, alerts } = await setUp()
  const next = linkedReset(chain)
  directory.serve(chain, next)
  await ada.syncOwn()
  // The seal brings the key of the new identity, and this is what raises the question about
  // changed keys.
  await open(sealOf(next, third, { aikSk: next.aikSk }))
  await ada.vault.alerts.noteHeadAlert('ada', 'shown-other-list', 'bo')
  const heads = [extendChain(next)]
  // Each new head goes in front, so `heads[0]` is the latest of ten. Serving it makes all ten
  // rosters verified, and each forged seal then counts as a wrong key.
  while (heads.length < 10) heads.unshift(extendChain(heads[0] ?? next))
  directory.serve(chain, heads[0] ?? next)
  await ada.syncOwn()
  await open(...heads.map((head) => sealOf(head, third, { hkSk: makeHk().sk })))
  // Ten seals failed but eight alerts are kept, so one kind can't fill the list.
  expect(await alerts()).toEqual(['keys-changed', 'shown-other-list', ...Array(8).fill('failed-seal')])

  for (let peer = 0; peer < 70; peer++) await ada.vault.alerts.noteHeadAlert('ada', 'peer-on-old-keys', `p${peer}`)
  // 70 alerts of one kind come in and the list ends at 64: the question stays, the last 63 places
  // go to the flood, and the older alerts are pushed out.
  expect(await alerts()).toEqual(['keys-changed', ...Array(63).fill('peer-on-old-keys')])
})

test('a rotation without its bundle is reported, and no flood of evictions pushes that out', async () => {
  const { third, chain, bundles, pass, open, alerts } = await setUp()
  // The server now has no bundle for any rotation, not even the publisher's.
  bundles.clear()
  await open(sealOf(chain, third))
  const flood = (hkId: string) => Array.from({ length: 500 }, (_, at) => ({ hkId, makerSdId: `maker${at}` }))
  // These 500 evictions name a history key that the chain doesn't know, so they are ignored.
  expect((await pass(flood(makeHk().hkId)))?.evictedUnacked).toEqual([])
  expect(await alerts()).toEqual(['publisher-bundle'])
  await pass(flood(chain.hks[0]?.hkId ?? ''))
  // Now the key is a known one and the evictions count, but eight alerts are the most that they
  // leave.
  expect(await alerts()).toEqual(['publisher-bundle', ...Array(8).fill('evicted')])
})

test('a key that arrives during a pass stays current, and an answer that fits no ask ends the pass', async () => {
  const { directory, ada, third, chain, step, open } = await setUp()
  await open(sealOf(chain, third))
  await step({ begin: true })
  // A retry repeats the ask, and the pass stays open.
  expect(await step({ answer: 'retry' })).toEqual({ ask: { kind: 'retained' } })
  // The throw also closes the pass: the next answer finds none under way and gets `done: null`.
  await expect(step({ answer: [] })).rejects.toThrow()
  expect(await step({ answer: null })).toEqual({ done: null })

  await step({ begin: true })
  const next = rotated(chain)
  directory.serve(next)
  await ada.syncOwn()
  await open(sealOf(next, third))
  expect(await step({ answer: null })).toMatchObject({ done: { incomplete: true, outstanding: true } })
  // The new key was stored while the pass was open. Had the pass written back what it read at its
  // start, key 4 would be missing or no longer first.
  expect((await ada.vault.messages.hkContext('ada'))?.held).toEqual([next.hks[4]?.hkId, next.hks[3]?.hkId])
})

test('a listed device gets the same seals at every request, with the AIK after a change of keys', async () => {
  const { directory, ada, second, third, chain, open } = await setUp()
  const phone = new TestInstall(directory, 'ada')
  await phone.joinAs(second, chain)
  const reseal = (sdId: string) => ada.vault.seals.resealFor('ada', sdId)
  // Asks Ada's install for the phone's seals twice, expects the same ones, and has the phone's
  // vault open them as if the server had delivered them.
  async function handOver(head: TestChain) {
    const made = await reseal(second.sdId)
    expect(await reseal(second.sdId)).toEqual(made)
    const served = made.map(({ seal }) => ({ ...sealOf(head, second), seal }))
    return phone.vault.seals.openKeySeals('ada', served)
  }
  // Without a history key of its own the install has nothing to seal.
  expect(await reseal(second.sdId)).toEqual([])
  await open(sealOf(chain, third))
  // Neither the device itself nor one that isn't on the list gets a seal.
  expect([await reseal(third.sdId), await reseal(makeDevice().sdId)]).toEqual([[], []])
  expect(await handOver(chain)).toEqual({ added: 1, holdsHead: true })

  const start = linkedReset(chain)
  directory.serve(chain, start)
  await Promise.all([ada.syncOwn(), phone.syncOwn()])
  await open(sealOf(start, third, { aikSk: start.aikSk }))
  // The history key has changed again before the phone asks.
  const head = { ...rotated(start), link: start.link }
  directory.serve(chain, head)
  await Promise.all([ada.syncOwn(), phone.syncOwn()])
  // This seal carries no AIK. The phone can get the new one only from what Ada's install kept of
  // the seal before, and the certified state at the end shows that it did.
  await open(sealOf(head, third))
  expect(await handOver(head)).toMatchObject({ holdsHead: true })
  expect(await phone.state()).toMatchObject({ kind: 'certified', aikPub: head.aikPub })
})

test('an only device is nudged after a week, and again only after the list changed', async () => {
  const directory = new PlayedDirectory()
  const [ada, laptop, phone] = [new TestInstall(directory, 'ada'), makeDevice(), makeDevice()]
  const chain = startChain('ada', { version: 2, device: laptop })
  const nudge = () => ada.vault.alerts.nudge('ada')
  await ada.joinAs(laptop, chain)
  expect(await nudge()).toBeNull()
  // Seven days in milliseconds: 7 × 24 × 3,600 × 1,000.
  directory.now += 604_800_000
  expect(await nudge()).toEqual({ kind: 'single' })
  await ada.vault.alerts.dismissNudge('ada', 'single')
  const two = extendChain(chain, { add: [phone] })
  const nudges = []
  // The same single device after the dismissal gives null, and so do two devices. Removing the
  // phone leaves one device again, but on a changed list, so the earlier dismissal no longer
  // holds.
  for (const head of [chain, two, extendChain(two, { remove: [phone] })]) {
    directory.serve(head)
    await ada.syncOwn()
    nudges.push(await nudge())
  }
  expect(nudges).toEqual([null, null, { kind: 'single' }])
})
