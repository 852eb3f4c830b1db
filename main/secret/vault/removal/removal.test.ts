/*
 * Runs the removal flows end to end on test accounts, with several devices that share one
 * directory. A scene gives alice three devices and bob one. The laptop then removes, reports as
 * lost, leaves or wipes, and the tests check who can still read messages, which questions were
 * asked and what remains in the store. Publishing a frame and landing it on the device are
 * separate steps, which lets some tests show a device something else in between.
 */
import { describe, expect, test } from 'vitest'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { verifyClaim } from '../../../../shared/secret/roster/account-signatures.ts'
import { must, read, send, TestAccount } from '../test-account.ts'
import { NONCE, SESSION } from '../test-vault.ts'

async function scene({ v2 = true } = {}) {
  const alice = new TestAccount()
  const laptop = await alice.first({ v2 })
  const desktop = await alice.add(laptop)
  const phone = await alice.add(laptop, 'Phone')
  // The desktop joined before the phone did, so it has to sync to learn the roster that includes
  // the phone.
  await desktop.syncOwn()
  const bob = await new TestAccount('bob', alice.directory).first()
  const lose = (...sdIds: string[]) => laptop.vault.removal.lostOrStolen('alice', SESSION, NONCE, sdIds)
  return { alice, laptop, desktop, phone, bob, lose, removal: laptop.vault.removal }
}

describe('removing a device', () => {
  test.each([true, false])('locks it out of later messages, even if it never looks (version 2: %s)', async (v2) => {
    const { alice, laptop, desktop, phone, bob, removal } = await scene({ v2 })
    const { sdId } = phone.device
    await alice.land(laptop, await removal.removeDevice('alice', sdId))
    await alice.catchUp(desktop)
    // The phone has not synced since its removal, so its failure to read comes from bob's side and
    // not from anything the phone did.
    const later = await send(bob, 'alice', 'later')

    expect(await Promise.all([laptop, desktop, phone].map((one) => read(one, later)))).toEqual(['later', 'later', null])
    expect(desktop.record.hk?.current?.sk).toBe(laptop.record.hk?.current?.sk)
    // Only now does the phone learn of its removal. It loses its standing and takes a new device
    // id.
    expect(await phone.syncOwn()).toMatchObject({ decertified: true })
    expect(phone.device.sdId).not.toBe(sdId)
  })

  test('a device that joins after three rotations reads every era', async () => {
    const { alice, laptop, desktop, phone, bob, removal } = await scene()
    const messages = []
    // The third device is added while the array is built, before the loop starts, so all three are
    // on the roster when the first message goes out.
    for (const leaving of [desktop, phone, await alice.add(laptop)]) {
      // Each message is sent before the removal of its round, so "era 0", "era 1" and "era 2" are
      // each followed by a rotation.
      messages.push(await send(bob, 'alice', `era ${messages.length}`))
      await alice.land(laptop, await removal.removeDevice('alice', leaving.device.sdId))
    }
    const newcomer = await alice.add(laptop)
    for (const [era, message] of messages.entries()) expect(await read(newcomer, message)).toBe(`era ${era}`)
  })

  test('the new history key survives a foreign chain that is shown before the removal is', async () => {
    const { alice, laptop, phone, bob, removal } = await scene()
    // Published but not landed: the directory has the new roster while the laptop still holds its
    // key as pending.
    alice.publish(laptop, must(await removal.removeDevice('alice', phone.device.sdId)))
    const foreign = await new TestAccount().first()
    const { state } = await laptop.vault.own.applyOwnPage('alice', foreign.directory.page('alice'))
    expect(state).toMatchObject({ displaced: true })
    await laptop.syncOwn()
    const earlier = await send(bob, 'alice', 'earlier')
    // The newcomer joined after the message was sent, so it depends on the history that the laptop
    // hands over. That works only if the pending key outlived the foreign chain.
    expect(await read(await alice.add(laptop), earlier)).toBe('earlier')
  })

  test.each([true, false])('one change is out on a head until it is refused (version 2: %s)', async (v2) => {
    const { laptop, desktop, phone, removal } = await scene({ v2 })
    const { publishing, seals } = laptop.vault
    const first = must(await removal.removeDevice('alice', phone.device.sdId))
    // The first removal is still out on this head, so another one gives null even though it names
    // a different device.
    expect(await removal.removeDevice('alice', desktop.device.sdId)).toBeNull()

    await seals.publishRefused('alice')
    expect(await publishing.heldNext('alice')).toBeNull()
    // After a refusal the same request gives back the same frame, and that frame counts as held
    // again.
    expect(await removal.removeDevice('alice', phone.device.sdId)).toEqual(first)
    expect(await publishing.heldNext('alice')).toEqual(first)

    await seals.publishRefused('alice')
    // A second refusal frees the head once more, this time for a different change.
    expect(await removal.removeDevice('alice', desktop.device.sdId)).not.toBeNull()
  })

  test('nothing is signed for this device, a stranger, a no, or disowned keys', async () => {
    const { laptop, phone, removal, lose } = await scene()
    const [own, other] = [laptop.device.sdId, phone.device.sdId]
    // The lost list also names the phone, which is a valid choice, so a null shows that one bad id
    // spoils the whole list.
    const attempts = (sdId: string) => Promise.all([removal.removeDevice('alice', sdId), lose(other, sdId)])
    laptop.asked.length = 0
    // Flattening adds the questions to the results. Exactly four nulls therefore also prove that
    // nobody was asked.
    expect([await attempts(own), await attempts('stranger'), laptop.asked].flat()).toEqual([null, null, null, null])
    laptop.answer = async () => false
    expect(await attempts(other)).toEqual([null, null])
    laptop.answer = async () => true
    // The account's own AIK is marked as one the person said no to, which makes the keys disowned.
    await laptop.patch({ keysChangedNo: [must(laptop.record.ownPin).aikPub] })
    // Leaving still works with disowned keys: there is nothing to publish, so the answer is
    // "local".
    expect([...(await attempts(other)), await removal.removeSelf('alice')]).toEqual([null, null, 'local'])
  })
})

describe('lost or stolen', () => {
  test('the kept device is asked and gets its keys by seal, and the friend follows without a question', async () => {
    const { alice, laptop, desktop, phone, bob, lose } = await scene()
    await alice.saveRecoveryKey(laptop)
    const before = await send(bob, 'alice', 'before')
    // The id is given twice on purpose. The frame must list it once.
    const frame = must(await lose(phone.device.sdId, phone.device.sdId))
    expect(frame.revokeSdIds).toEqual([phone.device.sdId])
    // The laptop made the new keys itself, so the desktop is the only kept device that needs a
    // seal.
    expect(frame.keys.seals.map(({ sdId }) => sdId)).toEqual([desktop.device.sdId])
    const { edPub, sdId } = laptop.device
    expect(verifyClaim(frame.claimSig, b64u(edPub), 'alice', SESSION, sdId, NONCE)).toBe(true)
    await alice.land(laptop, frame)

    // The desktop sees the new chain but lacks its key until `catchUp` brings it, and only then is
    // it certified.
    expect((await desktop.syncOwn()).state).toMatchObject({ awaitingKey: 'asked' })
    await alice.catchUp(desktop)
    expect(await desktop.state()).toMatchObject({ kind: 'certified', aikPub: frame.aikPub })
    const after = await send(bob, 'alice', 'after')
    expect((await bob.syncContact('alice')).pin).toMatchObject({ aikPub: frame.aikPub, vouched: {} })
    expect([await read(desktop, after), await read(phone, after)]).toEqual(['after', null])
    // The message predates the reset, yet a device added by the desktop on the new chain can read
    // it, so the earlier history keys moved along.
    expect(await read(await alice.add(desktop), before)).toBe('before')
    // The new chain starts without a recovery entry, so the recovery key saved above is lost and
    // the person is told.
    expect(laptop.record.b2Alerts).toMatchObject([{ kind: 'recovery-dropped' }])
  })

  test('the new keys survive a foreign chain that is shown before the new one is', async () => {
    const { alice, laptop, desktop, phone, bob, lose } = await scene()
    const frame = must(await lose(phone.device.sdId, desktop.device.sdId))
    alice.publish(laptop, frame)
    await laptop.vault.own.applyOwnPage('alice', (await new TestAccount().first()).directory.page('alice'))
    expect((await laptop.syncOwn()).state).toMatchObject({ kind: 'certified', aikPub: frame.aikPub })
    const earlier = await send(bob, 'alice', 'earlier')
    expect(await read(await alice.add(laptop), earlier)).toBe('earlier')
  })

  test('a retry sends the same bytes unasked, and a replaced request that landed is still adopted', async () => {
    const { alice, laptop, desktop, phone, lose } = await scene()
    const first = must(await lose(phone.device.sdId))
    laptop.asked.length = 0
    // One element means no question was asked. The frames match down to the claim signature
    // because session and nonce are the same.
    expect([await lose(phone.device.sdId), ...laptop.asked]).toEqual([first])
    // Another set of kept devices cannot reuse the first frame, so new keys are minted and the
    // first request is replaced.
    expect((await lose(desktop.device.sdId))?.aikPub).not.toBe(first.aikPub)
    await alice.land(laptop, first)
    expect(await laptop.state()).toMatchObject({ kind: 'certified', aikPub: first.aikPub })
    expect(laptop.record.hk?.current?.hkId).toBe(laptop.record.ownPin?.hkIds?.at(-1))
  })
})

describe('leaving and wiping', () => {
  // The limit is inclusive: at 60,000 ms the earlier yes still covers the wipe, and one
  // millisecond later the person is asked again.
  test.each([
    [60_000, ['leave']],
    [60_001, ['leave', 'wipe']],
  ])('a wipe %i ms after the yes asks %j, and leaves only the mark', async (wait, questions) => {
    const { alice, laptop, desktop, removal } = await scene()
    // Gives the store a pin for bob, so that the wipe has more than the account record to delete.
    await laptop.syncContact('bob')
    laptop.asked.length = 0
    const frame = await removal.removeSelf('alice')
    expect(laptop.record.pendingHks ?? []).toEqual([])
    alice.directory.now += wait
    must(typeof frame === 'object' && alice.publish(laptop, must(frame)))
    await removal.wipe('alice')

    expect(laptop.asked.map(({ kind }) => kind)).toEqual(questions)
    expect([...laptop.store.entries.keys()]).toEqual(['held.alice'])
    expect((await desktop.syncOwn()).events).toMatchObject([{ kind: 'removed' }])
  })

  test('a no keeps everything, and a yes also deletes an unreadable record with its pins and ends the run', async () => {
    const { laptop, removal } = await scene()
    await laptop.syncContact('bob')
    await laptop.vault.approving.approveBegin('alice', { kind: 'link' })
    // Cut-off JSON makes the record unreadable, and the wipe has to cope with that.
    await laptop.store.write([['acct.alice', '{']])
    laptop.answer = async () => false
    await removal.wipe('alice')
    expect(laptop.store.entries.size).toBe(3)

    laptop.answer = async () => true
    await removal.wipe('alice')
    expect([...laptop.store.entries.keys()]).toEqual(['held.alice'])
    // The approval begun above is gone, so the wipe also ended what the vault held in memory.
    expect(await laptop.vault.approving.approveExpectSession('any')).toBe('none')
  })
})
