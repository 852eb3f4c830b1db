/*
 * Runs identity resets, upgrades to version 2, vetoes and recovery handling through whole test
 * vaults. A TestAccount makes installs that share a directory; a signed frame counts for the
 * account only after land, and other installs learn of it by syncing. Several tests therefore sign
 * a frame, change something, and only then land it or ask again.
 */
import { expect, test } from 'vitest'
import { tamper } from '../../../../shared/secret/pins/marks.ts'
import { verifyResetCheck, verifyVeto } from '../../../../shared/secret/roster/account-signatures.ts'
import { must, read, send, TestAccount } from '../test-account.ts'
import { NONCE, SESSION, type TestInstall } from '../test-vault.ts'

const reset = ({ vault }: TestInstall) => vault.publishing.resetIdentity('alice', SESSION, NONCE, 'Laptop', 'desktop')

test('an upgrade gives both devices the history key, survives a restart, and tells a contact nothing', async () => {
  const alice = new TestAccount()
  const laptop = await alice.first({ v2: false })
  const desktop = await alice.add(laptop)
  const bob = await new TestAccount('bob', alice.directory).first()
  await bob.syncContact('alice')
  const frame = await laptop.vault.publishing.upgradeV2('alice')
  // The restart comes after signing and before landing, so the second call can return the same
  // frame only from the stored record.
  laptop.restart()
  expect(await laptop.vault.publishing.upgradeV2('alice')).toEqual(frame)
  await alice.land(laptop, frame)
  await alice.catchUp(desktop)

  expect(await bob.syncContact('alice')).toMatchObject({ events: [], pin: { v2: {} } })
  expect(desktop.record.hk?.current).toEqual(must(laptop.record.hk?.current))
  expect(await read(desktop, await send(bob, 'alice', 'hello'))).toBe('hello')
  // Once the head is version 2 there is nothing left to upgrade, hence null.
  expect(await laptop.vault.publishing.upgradeV2('alice')).toBeNull()
})

test('an unanswered upgrade of an earlier identity is not sent for the new one', async () => {
  const alice = new TestAccount()
  const laptop = await alice.first({ v2: false })
  await laptop.vault.publishing.upgradeV2('alice')
  // The reset puts a new AIK at the head. The first upgrade's entry names the old AIK and roster
  // hash, so it does not follow that head and a new frame must be signed.
  await alice.land(laptop, await reset(laptop))
  await alice.land(laptop, await laptop.vault.publishing.upgradeV2('alice'))
  expect(await laptop.state()).toMatchObject({ kind: 'certified', v2: true })
})

test.each([true, false])('whoever starts fresh still reads what they wrote before (version 2: %s)', async (v2) => {
  const alice = new TestAccount()
  const laptop = await alice.first({ v2 })
  await new TestAccount('bob', alice.directory).first()
  const before = await send(laptop, 'bob', 'before')
  await alice.land(laptop, await reset(laptop))
  // The message was sent under the old identity, so a reset must not discard what opens it.
  expect(await read(laptop, before)).toBe('before')
})

test('a recovery entry whose anchor is not held is dropped, with an alert and a new history key', async () => {
  const alice = new TestAccount()
  const laptop = await alice.first()
  const desktop = await alice.add(laptop)
  await alice.saveRecoveryKey(laptop)
  await desktop.syncOwn()
  // The desktop knows the listed recovery entry but has no anchor that fits it, so its successor
  // is signed with recovery null and the alert is stored with it.
  await alice.land(desktop, await desktop.vault.removal.removeDevice('alice', laptop.device.sdId))
  expect(desktop.record).toMatchObject({ ownPin: { v2: { recovery: null } }, b2Alerts: [{ kind: 'recovery-dropped' }] })
})

test('a reset is linked from a holder, even a red one, and not from a thief or disowned keys', async () => {
  const alice = new TestAccount()
  const laptop = await alice.first()
  const desktop = await alice.add(laptop)
  const ownPin = must(laptop.record.ownPin)
  // A tampered pin still leaves the laptop holding its AIK, while the desktop's refusal of the key
  // change disowns the same AIK. The third install never held it.
  await laptop.patch({ ownPin: must(tamper(ownPin, 'fork', 0).pin) })
  await desktop.patch({ keysChangedNo: [ownPin.aikPub] })
  const frames = await Promise.all([laptop, desktop, alice.install()].map(reset))
  expect(frames.map((frame) => 'link' in must(frame))).toEqual([true, false, false])
  expect(await reset(laptop)).toEqual(frames[0])
  // The user's refusal wins even though a signed reset is already pending.
  laptop.answer = async () => false
  expect(await reset(laptop)).toBeNull()
})

test('only a holder can veto a reset or ask for one, and a displaced install cannot start fresh', async () => {
  const alice = new TestAccount()
  const laptop = await alice.first()
  const { aikPub } = must(laptop.record.ownPin)
  const thief = alice.install()
  const frame = await reset(thief)
  const { publishing } = laptop.vault
  expect(verifyVeto(await publishing.vetoSig('alice', 'r1'), aikPub, 'alice', 'r1')).toBe(true)
  expect(verifyResetCheck((await publishing.resetCheckSig('alice', 5))?.sig, aikPub, 'alice', 5)).toBe(true)
  expect(await thief.vault.publishing.vetoSig('alice', 'r1')).toBeNull()

  // The thief's reset lands, so the laptop's sync finds its AIK replaced. It then counts as
  // restorable, and a fresh start is refused.
  await alice.land(thief, frame)
  await laptop.syncOwn()
  await expect(reset(laptop)).rejects.toThrow('displaced')
})
