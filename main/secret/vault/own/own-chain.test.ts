/*
 * Plays chains to an install through a fake directory and checks what its record keeps, burns or
 * gets back. Each test starts from a fresh setUp scene, whose chain the tests extend, fork,
 * replace or link to a new one. Serving a chain changes nothing in the install until a sync or a
 * single applied page judges it, so the order of serve and sync calls is the story being told.
 * Restarts in between show that the outcome rests on the stored record, and patch puts the record
 * into states that would take long to reach.
 */
import { describe, expect, test } from 'vitest'
import { b64u } from '../../../../shared/secret/bytes.ts'
import {
  extendChain,
  linkChains,
  linkedReset,
  makeDevice,
  makeHk,
  startChain,
  upgradeChain,
} from '../../../../shared/secret/testing.ts'
import { deviceSecrets } from '../keys.ts'
import type { PendingHk } from '../record.ts'
import { lengthened, NONCE, PlayedDirectory, SESSION, sealOf, TestInstall } from '../test-vault.ts'

/** A certified install that holds the history key, and a phone beside it. */
async function setUp() {
  // The chain ends at epoch 3: the identity is the first roster, the upgrade the second and the
  // phone's addition the third. The last test counts on this when it gives its pending keys epochs
  // 4 to 6.
  const directory = new PlayedDirectory()
  const ada = new TestInstall(directory, 'ada')
  const phone = makeDevice('Phone', 'android')
  const chain = extendChain(upgradeChain(await ada.createIdentity()), { add: [phone] })
  directory.serve(chain)
  await ada.syncOwn()
  await ada.vault.seals.openKeySeals('ada', [sealOf(chain, ada.device)])
  // Searches the whole record as text, so a secret counts as stored wherever it lingers, also
  // inside a retired entry.
  const stores = (secret: Uint8Array | undefined) =>
    JSON.stringify(ada.record).includes(b64u(secret ?? new Uint8Array()))
  const claim = () => ada.vault.identity.claim('ada', SESSION, NONCE)
  // Judges one page and stops, whereas syncOwn goes on until the walk is done. Tests that look at
  // a half-walked chain need this one.
  const apply = (page = directory.page('ada')) => ada.vault.own.applyOwnPage('ada', page)
  return { directory, ada, me: ada.device, phone, chain, stores, claim, apply }
}

// With 20 rosters after the removal, one page doesn't reach the head. The id among the removed
// must be enough, without waiting for a clean end of the walk.
test.each([
  { when: 'at the head', after: 0 },
  { when: 'in the middle of a long walk', after: 20 },
])('removed $when, the install destroys its keys and gets a new id', async ({ after }) => {
  const { directory, ada, me, chain, stores, claim, apply } = await setUp()
  directory.serve(lengthened(extendChain(chain, { remove: [me] }), after))
  const { decertified, state, wasCertified } = await apply()
  expect([decertified, state.kind, wasCertified]).toEqual([true, 'device', true])
  expect(ada.device.sdId).not.toBe(me.sdId)
  // Only the install's own id is burnt. The phone lives on in the chain.
  expect(ada.record.burnedSdIds).toEqual([me.sdId])
  expect([stores(chain.aikSk), stores(chain.hks[0]?.sk), await claim()]).toEqual([false, false, null])
})

test('a forked own chain is red for good, and the install can still claim', async () => {
  const { directory, ada, chain, claim } = await setUp()
  directory.serve(extendChain(chain))
  await ada.syncOwn()
  // Follows the same head as the roster served before, so two different rosters claim epoch 4.
  directory.serve(extendChain(chain, { rotate: true }))
  expect((await ada.syncOwn()).events).toEqual([{ kind: 'tampered', reason: 'fork' }])
  ada.restart()
  // Serving the first branch again must not heal the pin: an established install keeps a tampered
  // pin of its held chain.
  directory.serve(extendChain(chain))
  expect((await ada.syncOwn()).state).toMatchObject({ kind: 'device', red: true })
  expect(await claim()).not.toBeNull()
})

test('an added device is asked about across pages and restarts, until it is answered', async () => {
  const { directory, ada, phone, chain, apply } = await setUp()
  const tablet = makeDevice('Tablet')
  // The tablet comes after 20 other rosters, so the first page ends before it and leaves the
  // install uncertified for the moment.
  directory.serve(extendChain(lengthened(chain, 20), { add: [tablet] }))
  expect(await apply()).toMatchObject({ needMore: true, state: { kind: 'device' } })
  ada.restart()
  // wasCertified is true although the half-walked page had left the state at "device": the earlier
  // standing outlives both the page and the restart.
  expect(await ada.syncOwn()).toMatchObject({ wasCertified: true, state: { kind: 'certified' } })
  expect(ada.record).not.toHaveProperty('walkFromCertified')
  // Answers for the phone only, so the tablet must be the one device left, also after another
  // restart.
  await ada.vault.own.ackAdded('ada', phone.sdId)
  ada.restart()
  expect(await ada.vault.own.unansweredAdded('ada')).toMatchObject([{ sdId: tablet.sdId, label: 'Tablet' }])
})

describe('a newcomer', () => {
  test("isn't asked about earlier devices, and takes its history key only if a roster lists it", async () => {
    const { directory, phone, chain } = await setUp()
    const newcomer = new TestInstall(directory, 'ada')
    expect(await newcomer.joinAs(phone, chain)).toMatchObject({ wasCertified: false, state: { kind: 'certified' } })
    expect(await newcomer.vault.own.unansweredAdded('ada')).toEqual([])
    // The first key is in no roster and must be refused; the second is the chain's only history
    // key. Both are offered in turn, and just the listed one may be held at the end.
    for (const { sk } of [makeHk(), ...chain.hks]) {
      await newcomer.patch({ joinHk: b64u(sk) })
      await newcomer.syncOwn()
    }
    expect((await newcomer.vault.messages.hkContext('ada'))?.held).toEqual([chain.hks[0]?.hkId])
  })

  test('that is never listed gives the AIK up after ten minutes', async () => {
    const { directory, chain } = await setUp()
    const newcomer = new TestInstall(directory, 'ada')
    await newcomer.joinAs(makeDevice(), chain)
    // Exactly ten minutes is still within the limit, because the check lets go only when more time
    // than that has passed. One millisecond more decides it.
    directory.now += 600_000
    expect((await newcomer.syncOwn()).decertified).toBe(false)
    directory.now += 1
    expect((await newcomer.syncOwn()).decertified).toBe(true)
    // Being left behind is final, so the AIK isn't set aside in a retired entry as it would be for
    // a displaced install.
    expect(JSON.stringify(newcomer.record)).not.toContain(b64u(chain.aikSk))
  })

  test("doesn't turn red at a bad page", async () => {
    const { directory, chain } = await setUp()
    const [newcomer, device] = [new TestInstall(directory, 'ada'), makeDevice()]
    await newcomer.joinAs(device, chain)
    // A page without entries breaks the chain. While aikReceivedAt is set, the tampered pin is put
    // back and its event withheld, so the later good chain can still certify the device.
    expect((await newcomer.vault.own.applyOwnPage('ada', { userId: 'ada', entries: [] })).events).toEqual([])
    directory.serve(extendChain(chain, { add: [device] }))
    expect((await newcomer.syncOwn()).state.kind).toBe('certified')
  })
})

describe('under a chain that it cannot authenticate', () => {
  async function displaced() {
    const scene = await setUp()
    // Placeholder values are enough here, since the test only compares the anchor that comes back
    // with the one put in.
    const anchor = { recPub: 'r', anchorAikPub: 'a', anchor: 'x', links: [] }
    await scene.ada.patch({ anchor })
    // A new chain with no link from the held AIK. The install can't tell a lie from a real change,
    // so it sets its keys aside.
    scene.directory.serve(startChain('ada'))
    expect(await scene.ada.syncOwn()).toMatchObject({ decertified: true, state: { displaced: true } })
    scene.ada.restart()
    return { ...scene, anchor }
  }

  // With 40 rosters the real chain takes several pages, so the progress must be stored in the
  // set-aside entry between them.
  test.each([0, 40])('the install gets all its keys back with the real chain, %i rosters on', async (rosters) => {
    const { directory, ada, me, chain, anchor, claim } = await displaced()
    // A second sync under the foreign chain must not wear the entry away.
    expect((await ada.syncOwn()).state).toMatchObject({ displaced: true })
    expect([await claim(), await ada.vault.messages.hkContext('ada')]).toEqual([null, null])
    await expect(ada.createIdentity()).rejects.toThrow('displaced')

    directory.serve(lengthened(chain, rosters))
    expect(await ada.syncOwn()).toMatchObject({ wasCertified: true, state: { kind: 'certified', sdId: me.sdId } })
    // The install's id was burnt at the displacement and has to be cleared again, hence the empty
    // list.
    expect(ada.record).toMatchObject({ anchor, burnedSdIds: [], hk: { current: { hkId: chain.hks[0]?.hkId } } })
  })

  test('the keys are destroyed when the real chain has removed the install', async () => {
    const { directory, ada, me, chain, stores } = await displaced()
    // The real chain is followed from the set-aside pin, and there the removal is found. The entry
    // is then given up with its secrets instead of being restored.
    directory.serve(extendChain(chain, { remove: [me] }))
    expect((await ada.syncOwn()).state).not.toHaveProperty('displaced')
    expect([stores(chain.aikSk), stores(chain.hks[0]?.sk)]).toEqual([false, false])
  })

  test('an own linked reset is adopted, though the server leaves its link out', async () => {
    // The reset lists this same device, and its link is signed with the old chain's AIK. The
    // request is patched in as if it had been sent without an answer.
    const { directory, ada, me, phone, chain } = await setUp()
    const reset = startChain('ada', { device: me })
    const [request] = reset.entries
    const link = linkChains(chain, reset).link.linkSig
    await ada.patch({
      pendingAikSk: b64u(reset.aikSk),
      pendingKind: 'reset',
      pendingRequest: request && { ...request, link },
    })
    // This foreign chain displaces the install first. The linked request lists the device and may
    // still land, so it is retired as pending and not dropped.
    directory.serve(startChain('ada'))
    await ada.syncOwn()
    // Only the new chain is served, without the old one or a link. The signature stored with the
    // request has to fill the gap.
    directory.serve(reset)
    expect((await ada.syncOwn()).state).toMatchObject({ kind: 'certified', aikPub: reset.aikPub, sdId: me.sdId })
    // The install's own id is in use again, while the phone was in the old chain and not in the
    // request.
    expect(ada.record.burnedSdIds).toEqual([phone.sdId])
  })

  test.each(['breaks', 'is withdrawn'])('the own pin comes back when that chain %s half walked', async (ending) => {
    const { directory, ada, chain, apply } = await setUp()
    directory.serve(lengthened(startChain('ada'), 20))
    // One page of the foreign chain leaves its partial pin as the own pin and the real one in
    // heldOwnPin.
    await apply()
    // The two endings take different paths. A broken page reverts the pin at once and without
    // events; a withdrawn chain is noticed only when the held AIK is current again.
    if (ending === 'breaks') expect((await apply({ ...directory.page('ada'), entries: [] })).events).toEqual([])
    directory.serve(chain)
    expect((await ada.syncOwn()).state).toMatchObject({ kind: 'certified', aikPub: chain.aikPub })
  })
})

describe('when another device changes the keys', () => {
  test('a device that was not kept destroys its own', async () => {
    const { directory, ada, phone, chain, stores } = await setUp()
    // Keeps the phone alone. The link proves that the change is real, so the install is left
    // behind for good and not merely displaced.
    directory.serve(chain, linkedReset(chain, [phone]))
    expect((await ada.syncOwn()).state).not.toHaveProperty('displaced')
    expect([stores(chain.aikSk), stores(chain.hks[0]?.sk)]).toEqual([false, false])
  })

  async function awaiting() {
    const scene = await setUp()
    // Without a list of kept devices the reset keeps this install too, so it is asked before it
    // trusts the new AIK.
    const next = linkedReset(scene.chain)
    scene.directory.serve(scene.chain, next)
    expect((await scene.ada.syncOwn()).state).toMatchObject({ awaitingKey: 'asked', ownAikPub: next.aikPub })
    return { ...scene, next }
  }

  test('a kept device is asked, and takes the new AIK from the one seal that has it', async () => {
    const { ada, me, phone, chain, next, stores, claim } = await awaiting()
    // Dismissing the alert is not an answer: the question must still be open afterwards.
    await ada.vault.alerts.ackB2Alert('ada', 'keys-changed', next.aikPub)
    expect(await ada.vault.alerts.awaitsKeysAnswer('ada', next.aikPub)).toBe(true)
    // The old AIK is gone as soon as the wait begins, but the device keeps its id and can still
    // claim.
    expect([stores(chain.aikSk), (await claim())?.sdId]).toEqual([false, me.sdId])
    await ada.vault.alerts.answerKeysChanged('ada', true, next.aikPub)
    expect(await ada.state()).toMatchObject({ awaitingKey: 'answered' })
    // The first seal is for another device and the second brings this one no AIK. Only the third
    // can end the wait.
    const seals = [sealOf(next, phone), sealOf(next, me), sealOf(next, me, { aikSk: next.aikSk })]
    await ada.vault.seals.openKeySeals('ada', seals)
    expect(await ada.state()).toMatchObject({ kind: 'certified', aikPub: next.aikPub, sdId: me.sdId })
    // The wait drops the AIK alone, so the old chain's history key is still held beside the new
    // one.
    expect((await ada.vault.messages.hkContext('ada'))?.held).toHaveLength(2)
  })

  test('a no holds for the AIK that follows, too', async () => {
    const { directory, ada, me, chain, next } = await awaiting()
    await ada.vault.alerts.answerKeysChanged('ada', false)
    const third = linkedReset(next)
    // The walk now leads over both links. The wait moves on to the third AIK and takes the earlier
    // "no" with it, so even a fitting seal is refused.
    directory.serve(chain, next, third)
    await ada.syncOwn()
    await ada.vault.seals.openKeySeals('ada', [sealOf(third, me, { aikSk: third.aikSk })])
    expect(ada.record.keysChangedNo).toEqual([next.aikPub, third.aikPub])
    expect(ada.record).not.toHaveProperty('aikSk')
  })

  test('a waiting device that is then removed starts anew', async () => {
    const { directory, ada, me, chain, next, stores } = await awaiting()
    // The removal comes in the chain that is awaited, not in the one the install was certified
    // under.
    directory.serve(chain, extendChain(next, { remove: [me] }))
    expect((await ada.syncOwn()).decertified).toBe(true)
    expect([ada.record.burnedSdIds, stores(chain.hks[0]?.sk)]).toEqual([[me.sdId], false])
  })
})

// A pending key is tried by the page itself if that holds the whole new chain; 20 rosters need
// more than one page, so the pin at the end of the walk must decide. The request that was let go
// sits among the retired entries while the old AIK is still held, so it too is taken after the
// walk.
test.each([
  { request: 'pending', rosters: 0 },
  { request: 'pending', rosters: 20 },
  { request: 'let go', rosters: 0 },
])(
  "an own change of keys ($request, $rosters rosters on) burns the lost device and keeps the old chain's record",
  async ({ request, rosters }) => {
    const { directory, ada, me, phone, chain } = await setUp()
    const next = linkedReset(chain, [me])
    const aikSk = b64u(next.aikSk)
    const retired = [{ ...deviceSecrets(ada.record), at: 0, aikSk, pending: true as const }]
    await ada.patch(request === 'pending' ? { pendingAikSk: aikSk, pendingKind: 'reset' } : { retired })
    directory.serve(chain, lengthened(next, rosters))
    expect((await ada.syncOwn()).state).toMatchObject({ kind: 'certified', aikPub: next.aikPub })
    const left = [{ aikPub: chain.aikPub }]
    // The phone was in the old chain and isn't kept. The old AIK must stay known, so that a return
    // to it is seen as a rollback and its messages can still be judged.
    expect(ada.record).toMatchObject({ burnedSdIds: [phone.sdId], ownPin: { heldAiks: left, heldRosters: left } })
    expect(ada.record.ownPin).not.toHaveProperty('pendingChange')
  },
)

test('a pending history key becomes current, is cached, waits or is destroyed, as the chain says', async () => {
  const { directory, ada, chain } = await setUp()
  // Two rotations after epoch 3 put the second history key at epoch 4 and the third at epoch 5,
  // the head.
  const rotated = extendChain(extendChain(chain, { rotate: true }), { rotate: true })
  const [first, earlier, head] = rotated.hks
  const [beaten, ahead] = [makeHk(), makeHk()]
  const pending = (epoch: number, { sk, hkPub } = makeHk()): PendingHk => ({
    epoch,
    hkPub,
    sk: b64u(sk),
    frame: { roster: '', sig: '' },
  })
  // One key for each outcome: the first matches epoch 4 and is cached, the second lost that epoch
  // to another key and is destroyed, the third matches the head and becomes current, and the last
  // is for epoch 6, which the chain hasn't reached, so it waits.
  const pendingHks = [pending(4, earlier), pending(4, beaten), pending(5, head), pending(6, ahead)]
  await ada.patch({ pendingHks })
  directory.serve(rotated)
  await ada.syncOwn()
  expect(ada.record.pendingHks).toEqual([pending(6, ahead)])
  expect(ada.record.hk?.current?.hkId).toBe(head?.hkId)
  // The first key was current until the head's key replaced it. Both lists are sorted because the
  // order in the cache doesn't matter.
  expect(Object.keys(ada.record.hk?.cache ?? {}).sort()).toEqual([first?.hkId, earlier?.hkId].sort())
})
