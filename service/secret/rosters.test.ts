/*
 * Plays the clients' side of rosters against a running service: it signs chains with real keys,
 * writes them over test connections, and compares the answers, the pushed frames and the stored
 * head. The scene gives Ada a laptop and a desktop with claims, a chain at epoch 2, and Ben as a
 * friend who follows her. The chain helpers only build a roster in memory, and the service learns
 * of it when its newest entry is written, so the order of the writes decides which one becomes the
 * head. Waiting periods pass by moving the scene's clock.
 */
import { cpSync } from 'node:fs'
import { expect, test } from 'vitest'
import { SECRET_RESET_DELAY_MS } from '../../shared/secret/limits.ts'
import { applyRosterPage } from '../../shared/secret/pins/apply.ts'
import { pinAsk } from '../../shared/secret/pins/queries.ts'
import { pinnedAt } from '../../shared/secret/pins/test-pages.ts'
import type { RosterPin } from '../../shared/secret/pins/types.ts'
import { sealRecoveryBlob } from '../../shared/secret/recovery/blob.ts'
import { deriveRecoveryKeys, signRestoreAuth } from '../../shared/secret/recovery/keys.ts'
import { signResetCheck, signVeto } from '../../shared/secret/roster/account-signatures.ts'
import { VIA } from '../../shared/secret/roster/types.ts'
import {
  appendRoster,
  deviceEntry,
  extendChain,
  headV2,
  linkChains,
  linkedReset,
  makeDevice,
  startChain,
  type TestChain,
} from '../../shared/secret/testing.ts'
import { JOIN_TOKEN } from '../../shared/server.ts'
import type { TestClient } from '../testing/client.ts'
import { dataFolder } from '../testing/data-folder.ts'
import { scene } from '../testing/scene.ts'
import { newest, only, secretScene } from '../testing/secret-scene.ts'

const publish = (chain: TestChain) => ({ type: 'secret-roster-publish', ...newest(chain) }) as const

/**
 * The link is the old identity key's signature over the new start. A chain without one sends
 * undefined, which makes the reset a fresh start that has to wait.
 */
const reset = (chain: TestChain, { claimSig }: { claimSig: string }) =>
  ({ type: 'secret-identity-reset', ...newest(chain), claimSig, link: chain.link?.linkSig }) as const

/** Walks the chain as a client does, by the clients' own rules. */
async function follow(client: TestClient, from: RosterPin): Promise<RosterPin | null> {
  // Each page moves the pin and says whether more is needed. The next question is the one that the
  // page's result asks for or, failing that, the one that follows from the new pin.
  let [pin, ask]: [RosterPin | null, object] = [from, pinAsk(from)]
  for (let needMore = true; needMore; ) {
    client.send({ type: 'secret-roster-req', userId: from.userId, ...ask })
    const [page] = await client.takeOnly('secret-roster')
    // The JSON round trip leaves plain data without undefined fields, as a page would arrive over
    // the wire.
    const result = applyRosterPage(pin, JSON.parse(JSON.stringify(page)), 0, from.userId)
    ;({ pin, needMore } = result)
    ask = result.ask ?? pinAsk(pin)
  }
  return pin
}

test('a claim holds for its own connection and a listed device only', async () => {
  const { install, ada, laptop } = await secretScene()
  // A second login to Ada's account with device keys of its own, which no roster lists.
  const thief = await install(ada)
  thief.send({ type: 'secret-device-claim', sdId: laptop.keys.sdId, sig: laptop.claimSig })
  // Two answers in order: the laptop's claim replayed on this connection has a signature that
  // doesn't fit it, and the thief's own claim is sound but names an unlisted device.
  expect(only(await thief.claim(), 'secret-claimed')).toMatchObject([{ refused: 'invalid' }, { refused: 'not-listed' }])
  expect(await laptop.claim()).toEqual([{ type: 'secret-claimed', refused: 'already' }])
})

test('a head gets one successor, and the same bytes again are no conflict', async () => {
  const { service, ada, laptop, desktop, adaChain } = await secretScene()
  // Two rival successors of the same head, both at epoch 3. The first to be written wins, and the
  // second is then stale.
  const [first, second] = [1, 2].map(() => extendChain(adaChain, { add: [makeDevice()] }))
  if (!first || !second) throw new Error('no chains')
  expect(await laptop.write(publish(first))).toBe('ok')
  expect(await desktop.write(publish(second))).toBe('stale')
  expect(await desktop.write(publish(extendChain(first, { add: [makeDevice()] })))).toBe('ok')
  // By now the head is at epoch 4, so these bytes are an old entry of the chain. A client that
  // lost the first answer can still repeat its write, and the head doesn't move back.
  laptop.send({ ...publish(first), ref: 'again' })
  expect(await laptop.takeOnly('secret-result')).toEqual([
    { type: 'secret-result', op: 'roster', ok: true, ref: 'again' },
  ])
  expect(service.secretHead(ada.id)?.epoch).toBe(4)
})

test('what the clients would refuse is not stored', async () => {
  const { service, ada, laptop, desktop, adaChain, benChain } = await secretScene()
  const start = startChain(ada.id, { device: laptop.keys })
  // Removes a device but keeps the keys that it knows.
  const withoutRotation = extendChain(adaChain, { remove: [desktop.keys], rotate: false })
  // Names a new recovery key without sending its blob, which blobFits refuses. The third chain in
  // the loop is Ben's, written to Ada's account.
  const withoutBlob = extendChain(adaChain, { recovery: deriveRecoveryKeys(new Uint8Array(16), ada.id) })
  for (const chain of [withoutRotation, withoutBlob, extendChain(benChain)]) {
    expect(await laptop.write(publish(chain))).toBe('invalid')
  }
  // A first start is taken only while the account has no identity.
  expect(await laptop.write({ type: 'secret-identity-publish', ...newest(start), claimSig: laptop.claimSig })).toBe(
    'exists',
  )
  expect(service.secretHead(ada.id)?.hash).toBe(adaChain.current.hash)
})

test('a removed device can do nothing with the identity key that it still knows, but wait', async () => {
  const { service, install, ada, laptop, desktop, adaChain } = await secretScene()
  const without = extendChain(adaChain, { remove: [desktop.keys] })
  await laptop.write(publish(without))
  // Pushed without a question: the roster change itself ends the desktop's claim.
  expect(await desktop.take()).toContainEqual({ type: 'secret-claimed', refused: 'not-listed' })
  expect(await desktop.claim()).toEqual([{ type: 'secret-claimed', refused: 'not-listed' }])
  // The desktop still has the identity key and can sign a well-formed successor. What stops it is
  // the lost claim, not the signature.
  expect(await desktop.write(publish(extendChain(without, { add: [makeDevice()] })))).toBe('not-claimed')

  // A fresh login with unlisted keys, used by someone who also knows the old identity key.
  const disguised = await install(ada)
  const takeOver = (device = desktop.keys) => linkChains(without, startChain(ada.id, { device }))
  // Coming back under its own keys, the removed device is recognised. Under new keys it gets as
  // far as "waits": the link is valid, but the new start carries on no device of the present head,
  // so it doesn't land at once.
  expect(await desktop.write(reset(takeOver(), desktop))).toBe('known-device')
  expect(await disguised.write(reset(takeOver(disguised.keys), disguised))).toBe('waits')
  expect(service.secretHead(ada.id)?.hash).toBe(without.current.hash)
})

test('only the account and its friends read a chain, and answers keep the order of asking', async () => {
  const { install, ada, eve, bens } = await secretScene()
  const stranger = await install(eve)
  // Both clients send two questions without waiting, so the arrays below also check that the
  // answers come in that order. The status is about the asker's own account.
  for (const client of [stranger, bens]) {
    client.send({ type: 'secret-roster-req', userId: ada.id })
    client.send({ type: 'secret-status-req' })
  }
  expect(await stranger.take()).toMatchObject([{ type: 'secret-roster-refused' }, { hasIdentity: false }])
  expect(await bens.take()).toMatchObject([{ type: 'secret-roster' }, { devices: [{ online: true, v2: true }] }])
})

test('a device is told when another of the account comes online', async () => {
  const { install, ada, laptop, desktop } = await secretScene()
  await desktop.close()
  // Empties the queue of what the desktop's leaving caused, so that the status taken below can
  // only come from its return.
  await laptop.take()
  const returned = await install(ada, desktop.keys)
  await returned.claim()
  expect(await laptop.takeOnly('secret-status')).toMatchObject([{ devices: [{ online: true }, { online: true }] }])
})

test('a friend follows a long chain and a lost-or-stolen change without a question; the lost login ends', async () => {
  const { laptop, desktop, bens, adaChain } = await secretScene()
  let chain = adaChain
  // Adds sixteen successors, epochs 3 to 18, without waiting for each answer; the take after the
  // loop clears them.
  while (chain.current.epoch < 18) {
    chain = extendChain(chain)
    laptop.send(publish(chain))
  }
  await laptop.take()
  // Linked to the head at epoch 2, which has been succeeded since. A reset must start from the
  // present head.
  expect(await laptop.write(reset(linkedReset(adaChain, [laptop.keys]), laptop))).toBe('stale')
  const moved = linkedReset(chain, [laptop.keys])
  // Lands at once, because it is linked and carries the laptop on. The ids in revokeSdIds also end
  // the logins of those devices, which the next line sees on the desktop.
  expect(await laptop.write({ ...reset(moved, laptop), revokeSdIds: [desktop.keys.sdId] })).toBe('ok')
  expect(await desktop.take()).toContainEqual({ type: 'rejected', reason: 'session-revoked' })
  // Ben's pin is still at epoch 2, so he has to walk the whole chain and then cross over to the
  // new identity key, vouched for by the old one.
  const pin = await follow(bens, pinnedAt(adaChain))
  expect(pin).toMatchObject({ aikPub: moved.aikPub, vouched: { fromAikPub: adaChain.aikPub } })
  expect(pin?.tampered ?? pin?.pendingChange).toBeFalsy()
})

test('a device hears once of what happened while it was away', async () => {
  const { install, ada, laptop, desktop, adaChain } = await secretScene()
  await desktop.close()
  await laptop.write(publish(extendChain(adaChain, { add: [makeDevice('Phone')] })))
  // Each call is a new connection with the desktop's keys. The first claim records how far this
  // device has been told, so the second brings nothing.
  const noticesAtClaim = async () => only(await (await install(ada, desktop.keys)).claim(), 'secret-notice')
  expect(await noticesAtClaim()).toMatchObject([{ notice: { kind: 'device-added', label: 'Phone' } }])
  expect(await noticesAtClaim()).toEqual([])
})

test('the identity key sees and stops a thief’s fresh start without a login; no other key does', async () => {
  const { service, install, ada, laptop, adaChain, clock, post } = await secretScene()
  const thief = await install(ada)
  const fresh = startChain(ada.id, { device: thief.keys })
  // Without a link the reset only starts the waiting period. Another one in the meantime can't
  // replace it and gets "pending".
  expect(await thief.write(reset(fresh, thief))).toBe('waits')
  expect(await thief.write(reset(startChain(ada.id, { device: thief.keys }), thief))).toBe('pending')
  expect(await laptop.takeOnly('secret-status')).toMatchObject([{ pendingReset: { mine: false } }])

  const ask = (path: string, fields: object) =>
    post(`/secret/${path}`, { token: JOIN_TOKEN, userId: ada.id, ...fields })
  const check = (ts: number) => ask('reset-check', { ts, sig: signResetCheck(adaChain.aikSk, ada.id, ts) })
  clock.advance(3_600_000)
  // The signed time is an hour old, so the check fails. The answer carries the server's time, with
  // which a client whose clock is wrong can sign again.
  expect((await check(clock.now() - 3_600_000)).body).toEqual({ ok: false, serverTime: clock.now() })
  const { resetId } = (await check(clock.now())).body.pending
  const veto = ({ aikSk }: TestChain) => ask('reset-veto', { resetId, sig: signVeto(aikSk, ada.id, resetId) })
  expect((await veto(fresh)).body).toEqual({ ok: false })
  // With the failed veto above, these make twenty failures, and the next wrong one gets 429. The
  // right key still works after that, so wrong guesses can't shut the owner out.
  for (let tries = 0; tries < 19; tries++) await ask('reset-veto', { resetId, sig: '' })
  expect((await veto(fresh)).status).toBe(429)
  expect((await veto(adaChain)).body).toEqual({ ok: true })
  // Had the veto not held, the fresh start would have landed at this moment.
  clock.advance(SECRET_RESET_DELAY_MS)
  expect(service.secretHead(ada.id)?.aikPub).toBe(adaChain.aikPub)
})

test('a fresh start that nobody stops lands after three days, also across a restart', async () => {
  const { dataDir } = dataFolder()
  const { service, install, ada, bens, adaChain, clock } = await secretScene({ dataDir })
  const newcomer = await install(ada)
  const fresh = startChain(ada.id, { device: newcomer.keys })
  await newcomer.write(reset(fresh, newcomer))
  const copy = dataFolder().dataDir
  // Copied while the reset still waits, so the second service starts from a state in which it
  // hasn't landed.
  cpSync(dataDir, copy, { recursive: true })
  // One millisecond short of the delay the old head stands; the last one lets the reset land.
  clock.advance(SECRET_RESET_DELAY_MS - 1)
  expect(service.secretHead(ada.id)?.aikPub).toBe(adaChain.aikPub)
  clock.advance(1)
  // Nothing vouches for the new key, so the friend's pin moves on with an unlinked change that is
  // still pending.
  expect(await follow(bens, pinnedAt(adaChain))).toMatchObject({
    aikPub: fresh.aikPub,
    pendingChange: { linked: false },
  })

  // The shared clock is already past the deadline, so the restarted service must land the reset
  // from its stored data alone.
  const restarted = await scene({ dataDir: copy, clock })
  await restarted.device(ada)
  expect(restarted.service.secretHead(ada.id)?.aikPub).toBe(fresh.aikPub)
})

test('only the recovery key adds a device that nobody approved, and its blob goes with it', async () => {
  const { install, ada, laptop, adaChain } = await secretScene()
  const recovery = deriveRecoveryKeys(new Uint8Array(16).fill(1), ada.id)
  const { recPub, recAuthPub } = recovery
  const saved = extendChain(adaChain, { recovery: { recPub, recAuthPub } })
  // The service tests only the shape of the blob, so the identity key can stand in for the history
  // key here.
  const blob = sealRecoveryBlob({
    ...{ userId: ada.id, recPub, anchorAikPub: saved.aikPub, anchor: recPub, links: [] },
    ...{ aikSk: saved.aikSk, hkSk: saved.aikSk, epoch: 3, rosterHash: saved.current.hash },
  })
  expect(await laptop.write({ ...publish(saved), blob })).toBe('ok')

  const newcomer = await install(ada)
  const { roster, hash } = headV2(saved)
  // Built by hand because the new entry must say that it came by recovery. It follows the saved
  // head at epoch 3, hence epoch 4 and that head's hash.
  const devices = [...roster.devices, deviceEntry(newcomer.keys, 4, VIA.recovery)]
  const restored = appendRoster(saved, { ...roster, epoch: 4, prevHash: hash, devices })
  // The signature covers the session, its nonce and the new roster's hash, so it counts for this
  // connection and this roster only.
  const restore = (key: Uint8Array) =>
    newcomer.write({
      type: 'secret-recovery-restore',
      ...newest(restored),
      claimSig: newcomer.claimSig,
      recAuthSig: signRestoreAuth(key, ada.id, newcomer.sessionId, newcomer.nonce, restored.current.hash),
    })
  const askBlob = () => {
    newcomer.send({ type: 'secret-recovery-req' })
    return newcomer.takeOnly('secret-recovery')
  }
  // The newcomer gets the blob before a roster lists it, since it needs the keys inside to build
  // one.
  expect(await askBlob()).toMatchObject([{ blob }])
  // The identity key alone isn't enough to let a device in this way.
  expect(await restore(adaChain.aikSk)).toBe('invalid')
  expect(await restore(recovery.recAuthSk)).toBe('ok')
  // Once restored, the newcomer publishes like a listed device. Dropping the recovery key drops
  // the stored blob, so the next answer has none.
  expect(await newcomer.write(publish(extendChain(restored, { recovery: null })))).toBe('ok')
  expect(await askBlob()).toEqual([{ type: 'secret-recovery' }])
})

test.each([
  ['fork', 'fork'],
  ['olderHead', 'rollback'],
] as const)('the lie "%s" is one that a client catches', async (lie, reason) => {
  const { service, ada, ben, bens, adaChain } = await secretScene()
  // Makes the service serve Ben a false chain of Ada's until heal is called. Both walks start from
  // the same untouched pin, so the second shows that the mark came from the lie.
  const heal = service.lies[lie](ben.id, ada.id)
  expect((await follow(bens, pinnedAt(adaChain)))?.tampered).toMatchObject({ reason })
  heal()
  expect((await follow(bens, pinnedAt(adaChain)))?.tampered).toBeFalsy()
})
