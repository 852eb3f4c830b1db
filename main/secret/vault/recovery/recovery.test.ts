/*
 * Plays the recovery key and the restore from end to end against test vaults that share one
 * in-memory directory. A first device saves a recovery key, then an install begins with the code,
 * opens the blob, walks the pages up to a verdict, collects the ring, publishes a frame and lands
 * it. That order matters: the question is put only on publishing, and a frame counts for nothing
 * until the chain lists it. The account object holds the shared state, namely the served chain,
 * the blob and the clock, so a test can lie about a page, put back an older blob or move the time.
 */
import { describe, expect, test } from 'vitest'
import type { RosterPage } from '../../../../shared/secret/pins/types.ts'
import { verifyRestoreAuth } from '../../../../shared/secret/recovery/keys.ts'
import { rosterDeviceOf, signRosterV2 } from '../../../../shared/secret/roster/signed.ts'
import { VIA } from '../../../../shared/secret/roster/types.ts'
import { makeDevice } from '../../../../shared/secret/testing.ts'
import { aikBytes } from '../keys.ts'
import { successorOf } from '../publishing/successor.ts'
import { greet, must, read, send, TestAccount } from '../test-account.ts'
import { NONCE, SESSION, type TestInstall } from '../test-vault.ts'

/**
 * Bob gets alice's directory, since the two must find each other's chains there. The recovery key
 * is saved before anything is sent or added, so each test starts from a head that already lists
 * it.
 */
async function scene() {
  const alice = new TestAccount()
  const laptop = await alice.first()
  const code = await alice.saveRecoveryKey(laptop)
  const bob = await new TestAccount('bob', alice.directory).first()
  return { alice, laptop, code, bob }
}

/**
 * Stands for what a server could do to a page before the install sees it.
 */
type Lie = (page: RosterPage) => RosterPage

/** Opens the blob, walks the chains and collects the keys. */
async function walk(alice: TestAccount, { vault: { restore } }: TestInstall, lie: Lie = (page) => page) {
  const opened = await restore.restoreBlob('alice', alice.blob)
  let step = await restore.restorePage('alice', lie(alice.directory.page('alice', must(opened.ok && opened.ask))))
  // A step holds either the next `ask` or the verdict, so the loop ends at the first step without
  // an `ask`.
  while ('ask' in step) step = await restore.restorePage('alice', lie(alice.directory.page('alice', step.ask)))
  await alice.runPass((next) => restore.restoreRingStep('alice', next))
  return step.verdict
}

/**
 * Without a third argument this is a fresh install. Tests that go on after a refusal, a restart or
 * an undone restore pass the old one, so that its stored record counts.
 */
async function begun(alice: TestAccount, code: string, install = alice.install()) {
  await install.vault.restore.restoreBegin('alice', { code }, 'New', 'desktop')
  return install
}

const publish = ({ vault }: TestInstall) => vault.restore.restorePublish('alice', SESSION, NONCE)

/**
 * The verdict isn't looked at here: a walk that may not be published shows up later, in the state
 * or in what can be read.
 */
async function restored(alice: TestAccount, code: string, lie?: Lie) {
  const install = await begun(alice, code)
  await walk(alice, install, lie)
  await alice.land(install, await publish(install))
  return install
}

/**
 * When the install is the last device, this leaves an empty roster. Such a roster is final, so the
 * next restore has to start a new chain.
 */
const leave = async (alice: TestAccount, install: TestInstall) =>
  alice.land(install, await install.vault.removal.removeSelf('alice'))

describe('the recovery key', () => {
  // Each of these happens while the save question is open. The limit is 600000 ms and the check is
  // `>`, so 600001 is the first value that is too late.
  const MEANWHILE: Record<string, (install: TestInstall) => unknown> = {
    'its window was closed': ({ vault }) => vault.recovery.recoveryEnd('alice'),
    'ten minutes have passed': ({ directory }) => Object.assign(directory, { now: directory.now + 600_001 }),
    'the person signed out': ({ vault }) => vault.signOut(),
  }

  test.each(Object.entries(MEANWHILE))('is not listed when %s', async (_, happen) => {
    const laptop = await new TestAccount().first()
    await laptop.vault.recovery.recoveryBegin('alice')
    // The event comes first and the answer is still yes, so a null result can't be put down to the
    // person saying no.
    laptop.answer = () => Promise.resolve(happen(laptop)).then(() => true)
    expect(await laptop.vault.recovery.recoverySave('alice')).toBeNull()
  })

  test('counts as saved only once the chain lists it, and a replaced or removed one restores nothing', async () => {
    const { alice, laptop, code: old } = await scene()
    const { recovery } = laptop.vault
    const { blob } = alice
    // The second `recoveryBegin` wipes the key of the first, so only the second code is worth
    // anything from here on.
    await recovery.recoveryBegin('alice')
    const { code } = must(await recovery.recoveryBegin('alice'))
    const frame = await recovery.recoverySave('alice')
    // The frame is signed but not landed. The own head still lists the old key, and
    // `recoverySaved` compares with the head and not with what was signed.
    expect(await recovery.recoverySaved('alice')).toBe(false)
    await alice.land(laptop, frame)
    expect(await recovery.recoverySaved('alice')).toBe(true)
    expect(await walk(alice, await begun(alice, code))).toMatchObject({ kind: 'ok' })

    await alice.land(laptop, await recovery.recoveryRemove('alice'))
    // The blob still opens with this code, but the head no longer lists the key, and the head
    // decides.
    expect(await walk(alice, await begun(alice, code))).toEqual({ kind: 'replaced' })
    const withOld = await begun(alice, old)
    // The present blob was sealed for the newer key, so the old code can't open it.
    expect(await withOld.vault.restore.restoreBlob('alice', alice.blob)).toEqual({ ok: false, reason: 'no-open' })
    // With the blob from before the replacement the old code does open it, and the walk must find
    // out that the key was replaced.
    alice.blob = blob
    expect(await walk(alice, withOld)).toEqual({ kind: 'replaced' })
    expect(await publish(withOld)).toBeNull()
  })
})

describe('a restore', () => {
  test('brings back the history of every key, and removes the other devices', async () => {
    const { alice, laptop, code, bob } = await scene()
    // This goes out before the laptop is removed and `second` after it, so the restored install
    // has to read on both sides of that change.
    const first = await send(bob, 'alice', 'first')
    const desktop = await alice.add(laptop)
    await alice.land(desktop, await desktop.vault.removal.removeDevice('alice', laptop.device.sdId))
    const second = await send(bob, 'alice', 'second')

    // The code is also taken in lower case.
    const install = await begun(alice, code.toLowerCase())
    expect(await walk(alice, install)).toMatchObject({ kind: 'ok', stale: false, others: [{ label: 'Desktop' }] })
    const frame = must(await publish(install))
    // Publishing twice on one head gives the same frame and puts the question once.
    expect([await publish(install), install.asked.length]).toEqual([frame, 1])
    const { recAuthPub } = must(desktop.record.ownPin?.v2?.recovery)
    // The signature is checked against the key on the desktop's own head. It covers the session,
    // the nonce and the roster hash, so it fits this connection and this frame only.
    expect(verifyRestoreAuth(frame.recAuthSig, recAuthPub, 'alice', SESSION, NONCE, frame.rosterHash)).toBe(true)
    expect(frame.revokeSdIds).toEqual([desktop.device.sdId])
    await alice.land(install, frame)
    await install.vault.seeding.seedEnd('alice')

    const third = await send(bob, 'alice', 'third')
    for (const [text, message] of Object.entries({ first, second, third }))
      expect(await read(install, message)).toBe(text)
    expect(await read(desktop, third)).toBeNull()
  })

  test('that landed unnoticed and was then undone on another device can be made again', async () => {
    const { alice, laptop, code } = await scene()
    const install = await begun(alice, code)
    // The restore question wants a choice about the other devices, while other questions want a
    // plain yes.
    install.answer = async ({ kind }) => (kind === 'restore' ? { removeOthers: false } : true)
    await walk(alice, install)
    // The chain takes the frame, but the install isn't told: `publish` is used here in place of
    // `land`.
    alice.publish(install, must(await publish(install)))
    install.vault.restore.restoreEnd('alice')
    const { device } = install
    await laptop.syncOwn()
    await alice.land(laptop, await laptop.vault.removal.removeDevice('alice', device.sdId))
    await install.syncOwn()

    expect((await greet(laptop, install)).verdict).toMatchObject({ kind: 'ok' })
    await walk(alice, await begun(alice, code, install))
    await alice.land(install, await publish(install))
    expect(await install.state()).toMatchObject({ kind: 'certified' })
    // The id that the laptop removed isn't used again, so the second restore comes back as a new
    // device.
    expect(install.device.sdId).not.toBe(device.sdId)
  })

  test('keeps the other devices when asked to, and seals the new key to them', async () => {
    const { alice, laptop, code } = await scene()
    const install = await begun(alice, code)
    install.answer = async () => ({ removeOthers: false })
    await walk(alice, install)
    await alice.land(install, await publish(install))
    await alice.catchUp(laptop)
    // The laptop gets the new history key from the seal in the restore's frame, so both must hold
    // the same current key.
    expect(laptop.record.hk?.current).toEqual(must(install.record.hk?.current))
  })

  // The last item is what bob's oldest message reads as. The second and third lies touch only
  // pages that name an earlier chain. With no entries there is no start to hold on to, with the
  // last one missing the hash doesn't match `prevHash`, and a false link doesn't verify: in each
  // case the walk back ends without that chain.
  const EARLIER_CHAIN: [string, Lie, string | null][] = [
    ['served', (page) => page, 'oldest'],
    ['withheld', (page) => (page.chainAikPub ? { ...page, entries: [] } : page), null],
    ['cut short', (page) => (page.chainAikPub ? { ...page, entries: page.entries.slice(0, -1) } : page), null],
    [
      'falsely linked',
      (page) => ({ ...page, inbound: page.inbound && { ...page.inbound, link: 'A'.repeat(86) } }),
      null,
    ],
  ]

  test.each(EARLIER_CHAIN)('after all devices left twice, with the first chain %s', async (_, lie, text) => {
    const { alice, laptop, code, bob } = await scene()
    const oldest = await send(bob, 'alice', 'oldest')
    await leave(alice, laptop)
    // This makes and empties a second chain, so the last restore must go back past it to reach the
    // chain of the oldest message.
    await leave(alice, await restored(alice, code))
    const install = await restored(alice, code, lie)
    await install.vault.seeding.seedEnd('alice')
    // A lie about an earlier chain costs old history but never the restore itself. The epoch is 1
    // because the restore on an empty roster started a third chain.
    expect(await install.state()).toMatchObject({ kind: 'certified', epoch: 1 })
    expect(await read(install, oldest)).toBe(text)
  })

  test('is refused on a head from before the blob, and on another identity', async () => {
    const { alice, laptop, code } = await scene()
    // Taken before the desktop comes and goes, so it's older than the head that the blob was last
    // sealed for.
    const older = alice.directory.page('alice')
    const desktop = await alice.add(laptop)
    await alice.land(laptop, await laptop.vault.removal.removeDevice('alice', desktop.device.sdId))
    const install = await begun(alice, code)
    expect(await walk(alice, install, () => older)).toEqual({ kind: 'rollback' })
    // An honest page after the verdict changes nothing, since that walk is over.
    expect(await install.vault.restore.restorePage('alice', alice.directory.page('alice'))).toEqual({ verdict: null })
    // Another install starts an identity of its own, and the blob still belongs to the one before.
    await alice.install().createIdentity()
    expect(await walk(alice, install)).toEqual({ kind: 'out-of-date' })
  })

  test('walks again after "stale", and asks again', async () => {
    const { alice, laptop, code } = await scene()
    const install = await begun(alice, code)
    await walk(alice, install)
    const loser = must(await publish(install))
    // The head moves on after the frame was signed, so the frame's `prevHash` no longer fits and
    // the directory turns it down.
    await alice.add(laptop)
    expect(alice.publish(install, loser)).toBe(false)
    await install.vault.restore.restoreRefused('alice', 'stale')
    await walk(alice, install)
    await alice.land(install, await publish(install))
    // The second question is needed because the new head has another device list than the one the
    // person answered for.
    expect([(await install.state()).kind, install.asked.length]).toEqual(['certified', 2])
  })

  test('that was refused once leaves no AIK behind by which a replayed chain brings a stolen device back', async () => {
    const { alice, laptop, code } = await scene()
    const install = await begun(alice, code)
    install.answer = async () => ({ removeOthers: false })
    await walk(alice, install)
    await publish(install)
    // Added while the first frame is out, so the second restore, which keeps the others, lists the
    // stolen device too.
    const stolen = await alice.add(laptop)
    await install.vault.restore.restoreRefused('alice', 'stale')
    await walk(alice, install)
    await alice.land(install, await publish(install))
    const withStolen = alice.directory.page('alice')

    await alice.catchUp(laptop)
    await alice.land(laptop, await laptop.vault.removal.lostOrStolen('alice', SESSION, NONCE, [stolen.device.sdId]))
    expect((await install.syncOwn()).state).toMatchObject({ awaitingKey: 'asked' })
    // The replayed page is correctly signed under the earlier AIK. The install must stay a mere
    // device and wait for the person's answer about the new keys.
    expect((await install.vault.own.applyOwnPage('alice', withStolen)).state.kind).toBe('device')
  })

  test('works on an install whose awaited keys were replaced by a fresh start', async () => {
    const { alice, laptop } = await scene()
    const [waiting, lost] = [await alice.add(laptop), await alice.add(laptop)]
    await waiting.syncOwn()
    await alice.land(laptop, await laptop.vault.removal.lostOrStolen('alice', SESSION, NONCE, [lost.device.sdId]))
    await waiting.syncOwn()
    const begin = (code: string) => waiting.vault.restore.restoreBegin('alice', { code }, 'New', 'desktop')
    // While the install waits for an answer about changed keys, a restore can't begin, even with a
    // valid code.
    expect(await begin(await alice.saveRecoveryKey(laptop))).toEqual({ ok: false, reason: 'state' })

    const code = await alice.saveRecoveryKey(await alice.first())
    await waiting.syncOwn()
    expect(await begin(code)).toEqual({ ok: true })
    await walk(alice, waiting)
    await alice.land(waiting, await publish(waiting))
    expect([(await waiting.state()).kind, waiting.record.awaitingKey]).toEqual(['certified', undefined])
  })

  test('says that the list is full when sixteen devices are to be kept, and stores nothing', async () => {
    const { alice, laptop, code } = await scene()
    const { ownPin: head, aikSk } = laptop.record
    const { devices, epoch, v2 } = must(head)
    // Fifteen phones and the laptop make sixteen, so there's no place for a seventeenth.
    const added = Array.from({ length: 15 }, () => ({
      ...rosterDeviceOf(makeDevice(), 'Phone', 'android', alice.directory.now, epoch + 1),
      via: VIA.code,
    }))
    const start = { linkedStart: false, restoredStart: false }
    // History key and recovery key are carried over unchanged, so that the code still fits this
    // head.
    const next = { ...successorOf(must(head), [...devices, ...added]), ...start }
    alice.publish(
      laptop,
      signRosterV2({ ...next, hk: must(v2).hk, recovery: must(v2).recovery }, aikBytes(must(aikSk))),
    )
    const install = await begun(alice, code)
    // Compared by identity at the end: the same object means that neither the walk nor the failed
    // publish wrote anything.
    const before = install.store.entries
    await walk(alice, install)
    install.answer = async () => ({ removeOthers: false })
    await expect(publish(install)).rejects.toThrow('no room for this device')
    expect(install.store.entries).toBe(before)
  })

  test('signs one frame for a head, also across a refusal and a restart', async () => {
    const { alice, laptop, code } = await scene()
    // On an empty roster the restore makes a new AIK and a new history key, so an equal frame
    // after the restart can only have come from the store.
    await leave(alice, laptop)
    const install = await begun(alice, code)
    await walk(alice, install)
    const frame = await publish(install)
    await install.vault.restore.restoreRefused('alice', 'rate-limited')
    install.restart()
    await walk(alice, await begun(alice, code, install))
    expect([await publish(install), install.asked.length]).toEqual([frame, 1])
    await alice.land(install, frame)
    expect((await install.state()).kind).toBe('certified')
  })

  test('stores nothing when it ends during its question, and lasts a quarter of an hour', async () => {
    const { alice, code } = await scene()
    const install = await begun(alice, code)
    const before = install.store.entries
    await walk(alice, install)
    // `restoreEnd` returns undefined, so this ends the restore and then answers yes.
    install.answer = async () => install.vault.restore.restoreEnd('alice') === undefined
    expect(await publish(install)).toBeNull()
    expect(install.store.entries).toBe(before)

    await begun(alice, code, install)
    // A quarter of an hour is 900000 ms, and this is one past it.
    alice.directory.now += 900_001
    expect(await install.vault.restore.restoreBlob('alice', alice.blob)).toEqual({ ok: false, reason: 'state' })
  })
})

test('after a restore, only the newest row of a device that was still listed seeds a contact', async () => {
  const { alice, laptop, code, bob } = await scene()
  const stolen = await alice.add(laptop)
  const older = await send(laptop, 'bob', 'older')
  // Each step of the clock gives the next rows a later time: `older`, then `newer`, then the three
  // below.
  alice.directory.now++
  const newer = await send(laptop, 'bob', 'newer')
  alice.directory.now++
  const [thiefs, friends, newest] = [
    await send(stolen, 'bob', '?'),
    await send(bob, 'alice', '?'),
    await send(laptop, 'bob', '!'),
  ]
  await alice.land(laptop, await laptop.vault.removal.removeDevice('alice', stolen.device.sdId))
  const install = await restored(alice, code)
  const { seeding } = install.vault

  // In order: from a device that's no longer listed, from bob and not from the own account, with
  // the signature of another row, valid, and valid but older than the one just taken. `older` must
  // come after `newer`, or it would be taken as well.
  const rows = [thiefs, friends, { ...newer, sig: older.sig }, newer, older]
  const taken = await Promise.all(rows.map((row) => seeding.seedContact('alice', 'bob', row)))
  expect(taken).toEqual([false, false, false, true, false])
  // The row was sent to bob, so it says nothing about carol.
  expect(await seeding.seedContact('alice', 'carol', newest)).toBe(false)
  expect((await seeding.restoreSeedContext('alice'))?.pin.devices).toMatchObject([{ label: 'Laptop' }])

  await new TestAccount('bob', alice.directory).first()
  expect((await install.syncContact('bob')).pin?.pendingChange).toBeDefined()
  // This row is later than the one that was taken, and is still turned down once bob's keys have a
  // change pending.
  expect(await seeding.seedContact('alice', 'bob', newest)).toBe(false)
  alice.directory.now += 60_000
  expect(await seeding.restoreSeedContext('alice')).toBeNull()
})
