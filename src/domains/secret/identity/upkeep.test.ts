/*
 * Drives a connected sync controller against a mocked host and checks what it reports when the
 * server's answers are late, missing or at odds with the vault. A test sets vault.report to choose
 * what the next reading of the vault shows, feeds server frames through hear and moves time with
 * pass. Most outcomes rest on two sources, the server's answer and the vault's report, and the
 * tests fix which of them wins.
 */
import { expect, test, vi } from 'vitest'
import type { RingDone } from '../../../../bridge/secret-records.ts'
import type { ServerFrame } from '../../../../shared/frames/index.ts'
import type { SecretStatusDevice } from '../../../../shared/frames/secret.ts'
import { certified, connectedSync, listed, SIGNED, uncertified } from './test-sync.ts'

const DAY_MS = 86_400_000
const ACCEPTED = { type: 'secret-result', op: 'roster', ok: true } as const
/**
 * The default certified report lists the laptop too, so this one stands for the vault after the
 * laptop's removal.
 */
const WITHOUT_LAPTOP = certified({ devices: [listed('desk')] })
const RESET = { ...SIGNED, claimSig: 'claim' }
const notice = (kind: string, sdId?: string): ServerFrame => ({ type: 'secret-notice', notice: { kind, sdId }, at: 1 })

/**
 * By default a finished ring pass that left nothing to do. A test names only the fields that
 * should make the controller act.
 */
const ringDone = (fields: Partial<RingDone>) => ({
  done: {
    grew: false,
    holdsHead: true,
    outstanding: false,
    incomplete: false,
    acked: [],
    evictedUnacked: [],
    openedRetained: [],
    ...fields,
  },
})

test('writes go out one at a time, and the late answer to one doesn’t settle the next', async () => {
  const { controller, host, sentOf, hear, pass } = await connectedSync()
  host.recoveryRemove.mockResolvedValue(SIGNED)
  const outcomes = Promise.all([controller.recoveryRemove(), controller.recoveryRemove()])
  // An answer for another op doesn't match the waiting roster write, so the first publish keeps
  // its turn and the second stays queued.
  await hear({ ...ACCEPTED, op: 'reset' })
  expect(sentOf('secret-roster-publish')).toHaveLength(1)
  // The first write is given up within this wait and counts as unanswered, which lets the queued
  // one go out.
  await pass(15_000)
  const [first, second] = sentOf('secret-roster-publish')
  // By now only the second write waits. The first answer has the right op but the old ref; if it
  // were accepted, its ok would settle the second write, which the server in fact refused as
  // stale.
  await hear({ ...ACCEPTED, ref: first?.ref }, { ...ACCEPTED, ok: false, refused: 'stale', ref: second?.ref })
  expect(await outcomes).toEqual(['unanswered', 'stale'])
  // Only the second write was refused. The first went unanswered and might still land, so it must
  // not release its roster.
  expect(host.publishRefused).toHaveBeenCalledOnce()
})

test('a write whose turn comes after a reconnect is not sent', async () => {
  const { controller, host, sentOf, connect } = await connectedSync()
  host.recoveryRemove.mockResolvedValue(SIGNED)
  const outcomes = Promise.all([controller.recoveryRemove(), controller.recoveryRemove()])
  // The new connection ends the generation that both calls began under. The write already sent
  // loses its answer, and the other one fails the live check, so one frame in all goes out.
  await connect()
  expect(await outcomes).toEqual(['unanswered', 'unanswered'])
  expect(sentOf('secret-roster-publish')).toHaveLength(1)
})

// Each row pairs the server's answers with the list that the vault shows afterwards. The list
// proves success: ok with the laptop still listed gives unanswered, while silence with the laptop
// gone gives ok. A refusal without a reason becomes invalid, and so does one whose reason is the
// word ok, which could otherwise pass for success.
test.each([
  ['"ok", and the list lacks it', [ACCEPTED], WITHOUT_LAPTOP, 'ok'],
  ['"ok", but the list still has it', [ACCEPTED], certified(), 'unanswered'],
  ['nothing, but the list lacks it', [], WITHOUT_LAPTOP, 'ok'],
  ['no', [{ ...ACCEPTED, ok: false }], certified(), 'invalid'],
  ['no, for the reason "ok"', [{ ...ACCEPTED, ok: false, refused: 'ok' }], certified(), 'invalid'],
])('removing a device, when the server says %s', async (_, answers, after, expected) => {
  const { controller, host, vault, hear, pass } = await connectedSync()
  host.removeDevice.mockResolvedValue(SIGNED)
  const outcome = controller.removeDevice('laptop')
  await hear()
  // Changed only after the empty hear has let the request go out, so that the preparation still
  // reads the old list and only the check after the answer sees the new one.
  vault.report = after
  await hear(...answers)
  await pass(15_000)
  expect(await outcome).toBe(expected)
})

test('a roster that was never answered is published before a new one is signed', async () => {
  const { controller, host, sentOf, hear } = await connectedSync()
  // Held for one read only: the flush before signing finds this roster, and later reads don't find
  // it again.
  host.heldNext.mockResolvedValueOnce({ roster: 'held', sig: 'sig' })
  const outcome = controller.removeDevice('laptop')
  await hear()
  expect(host.removeDevice).not.toHaveBeenCalled()
  await hear(ACCEPTED)
  // The held roster's ok doesn't count as the removal's. The host then supplies no signed removal,
  // so the call ends as declined and the held roster stays the only publish.
  expect(await outcome).toBe('declined')
  expect(sentOf('secret-roster-publish')).toMatchObject([{ roster: 'held' }])
})

// Here wipes says whether the host's wipe really empties the vault, and asked is how often wipe
// must be called. A null removal stops before the wipe, while the other removals, even the
// rejected one, go on to it. If the keys are still there afterwards, the outcome is declined,
// whatever became of the roster. A local removal counts as ok only for the sole device; with the
// laptop still listed it is unpublished.
test.each([
  { removal: null, wipes: true, outcome: 'declined', asked: 0 },
  { removal: 'local' as const, wipes: true, outcome: 'unpublished', asked: 1 },
  { removal: 'local' as const, isSole: true, wipes: true, outcome: 'ok', asked: 1 },
  { removal: SIGNED, wipes: true, outcome: 'unanswered', asked: 1 },
  { removal: SIGNED, wipes: false, outcome: 'declined', asked: 1 },
  { removal: new Error('vault record'), wipes: false, outcome: 'declined', asked: 1 },
])('leaving says that the keys are gone only if they are: %o', async ({ removal, isSole, wipes, outcome, asked }) => {
  const { controller, host, vault, pass } = await connectedSync(certified(isSole ? { devices: [listed('desk')] } : {}))
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  host.removeSelf.mockImplementation(async () => (removal instanceof Error ? Promise.reject(removal) : removal))
  host.wipe.mockImplementation(async () => {
    if (wipes) vault.report = { kind: 'none' }
  })
  const leaving = controller.leave()
  await pass(15_000)
  expect(await leaving).toBe(outcome)
  expect(host.wipe).toHaveBeenCalledTimes(asked)
  // The state has to agree with the words: declined leaves the vault certified and hasLeft unset
  // or false, and the other outcomes need an empty vault and hasLeft true, even if no roster was
  // confirmed.
  expect(controller.state.vault?.kind).toBe(outcome === 'declined' ? 'certified' : 'none')
  expect(controller.state.hasLeft ?? false).toBe(outcome !== 'declined')
})

test('a device whose person disowned its keys says so, and asks for no removal that it can’t sign', async () => {
  const { controller, host, pass } = await connectedSync(certified({ disowned: true }))
  const outcomes = Promise.all([controller.removeDevice('laptop'), controller.lostOrStolen(['laptop'])])
  await pass(0)
  expect(await outcomes).toEqual(['disowned', 'disowned'])
  // The disowned mark in the vault's report settles both calls before the host is asked to sign.
  expect([host.removeDevice, host.lostOrStolen].map((verb) => verb.mock.calls.length)).toEqual([0, 0])
})

test('lost or stolen is judged by the identity key when its answer is lost', async () => {
  const { controller, host, vault, sentOf, pass } = await connectedSync()
  // The part of the host's result that belongs in the frame. The host also returns prevHash and
  // aikPub, which are added separately below.
  const sent = { ...RESET, link: 'link', keys: { seals: [] }, keptSdIds: ['desk'], revokeSdIds: ['laptop'] }
  host.lostOrStolen.mockResolvedValue({ ...sent, prevHash: 'hash', aikPub: 'new' })
  const first = controller.lostOrStolen(['laptop'])
  await pass(15_000)
  expect(await first).toBe('unanswered')
  const second = controller.lostOrStolen(['laptop'])
  // Lets the second reset go out while the vault still shows the old key. The new aikPub appears
  // only afterwards and equals the one the host returned, which proves that the reset landed
  // although no answer came.
  await pass(0)
  vault.report = certified({ aikPub: 'new' })
  await pass(15_000)
  expect(await second).toBe('ok')
  // Neither reset was refused. One that went unanswered may still land, so what the host holds for
  // it must not be discarded.
  expect(host.discardPending).not.toHaveBeenCalled()
  // An exact comparison, so it also shows that prevHash and aikPub were not sent.
  expect(sentOf('secret-identity-reset')[0]).toEqual({
    type: 'secret-identity-reset',
    ...sent,
    ref: expect.any(String),
  })
})

// The server says ok in both rows, and only the vault's chain differs. An unchanged chain turns
// that ok into unanswered; a new identity key and epoch 3 confirm it. The middle outcome is an
// object because startFresh answers with one, while the other two calls give a string.
test.each([
  ['stands still', certified(), ['unanswered', { ok: false, refused: 'unanswered' }, 'unanswered']],
  ['shows it', certified({ aikPub: 'new', epoch: 3 }), ['ok', { ok: true }, 'ok']],
])('a change of keys that the server accepts, when the verified chain %s', async (_, after, expected) => {
  const { controller, host, vault, hear } = await connectedSync()
  const lost = { link: 'link', keys: { seals: [] }, keptSdIds: [], revokeSdIds: [], prevHash: 'hash', aikPub: 'new' }
  host.lostOrStolen.mockResolvedValue({ ...RESET, ...lost })
  host.resetIdentity.mockResolvedValue(RESET)
  host.recoveryRemove.mockResolvedValue(SIGNED)
  const outcomes = []
  for (const change of [() => controller.lostOrStolen(['laptop']), controller.startFresh, controller.recoveryRemove]) {
    // Put back for each change, or the second would start from a chain that already shows the
    // result of the first.
    vault.report = certified()
    const outcome = change()
    await hear()
    vault.report = after
    // Two of the changes wait for a reset answer and recoveryRemove for a roster answer. Sending
    // both serves all three, since a write passes over an answer with another op.
    await hear({ ...ACCEPTED, op: 'reset' }, ACCEPTED)
    outcomes.push(await outcome)
  }
  expect(outcomes).toEqual(expected)
  expect(host.discardPending).not.toHaveBeenCalled()
})

test('a server can’t keep a leaving device’s keys on it by refusing with "declined"', async () => {
  const { controller, host, vault, hear } = await connectedSync()
  host.removeSelf.mockResolvedValue(SIGNED)
  host.wipe.mockImplementation(async () => void Object.assign(vault, { report: { kind: 'none' } }))
  const outcome = controller.leave()
  // Passed on unchanged, this reason would read as the person's own no, which means that the keys
  // are still here. It becomes invalid instead, and the wipe goes ahead.
  await hear({ ...ACCEPTED, ok: false, refused: 'declined' })
  expect([await outcome, controller.state.vault]).toEqual(['invalid', { kind: 'none' }])
})

test('starting fresh without the identity key tells when it will land', async () => {
  // The vault stays uncertified, so no verified chain can confirm the change. Here the server's ok
  // and its landing time are passed on, unlike in the certified case, where ok alone gives
  // unanswered.
  const { controller, host, hear } = await connectedSync(uncertified())
  host.resetIdentity.mockResolvedValue(RESET)
  const outcome = controller.startFresh()
  await hear({ ...ACCEPTED, op: 'reset', landsAt: 99 })
  expect(await outcome).toEqual({ ok: true, landsAt: 99 })
})

test.each<[string, Partial<SecretStatusDevice> & { daysAgo?: number }, number]>([
  ['speaks version 2', { v2: true, daysAgo: 1 }, 1],
  ['doesn’t, and was used yesterday', { daysAgo: 1 }, 0],
  ['doesn’t, and was last used 15 days ago', { daysAgo: 15 }, 1],
  ['never claimed', {}, 1],
])('the upgrade, when the other device %s', async (_, { daysAgo, ...fields }, tries) => {
  const { host, clock, sentOf, hear } = await connectedSync()
  // Stays undefined without daysAgo, which the upgrade reads as never claimed. For the row with 15
  // days the claim lies 1,296,000,000 ms back, beyond the stale limit; one day, 86,400,000 ms, is
  // within it and blocks.
  const lastClaimAt = daysAgo && clock.now() - daysAgo * DAY_MS
  const devices = [{ sdId: 'laptop', addedEpoch: 2, online: false, v2: false, lastClaimAt, ...fields }]
  const status: ServerFrame = { type: 'secret-status', hasIdentity: true, devices }
  host.upgradeV2.mockResolvedValue(SIGNED)
  await hear(status)
  // A fitting status isn't enough while the version-2 feature is still off.
  expect(host.upgradeV2).not.toHaveBeenCalled()
  await hear({ type: 'features-update', features: { secretChats: true, secretV2: true } })
  await hear(ACCEPTED, status)
  expect(sentOf('secret-roster-publish')).toHaveLength(tries)
})

test('a ring pass pages through bundles; requests during it make one more, and work left another a minute later', async () => {
  const { controller, host, sentOf, hear, pass } = await connectedSync()
  const grew = vi.fn()
  controller.subscribeHks(grew)
  const bundle = (madeBySdId: string) => ({ madeBySdId, bundle: 'bundle', fromPublish: false })
  // A step with begin starts a pass, and one with an answer continues it, so counting calls of
  // ringStep would count the first pass twice.
  const passes = () => host.ringStep.mock.calls.filter(([, step]) => 'begin' in step).length
  // The first two results belong to one pass, which asks for bundles and then ends. The third ends
  // the follow-up pass with work outstanding, which is what brings the retry a minute later.
  host.ringStep
    .mockResolvedValueOnce({ ask: { kind: 'bundles', hkId: 'hk' } })
    .mockResolvedValueOnce(ringDone({ grew: true, holdsHead: false }))
    .mockResolvedValueOnce(ringDone({ outstanding: true, holdsHead: false }))
  await hear(notice('hk-bundle'))
  await pass(0)
  // Three notices during a running pass merge into a single further pass.
  await hear(notice('hk-bundle'), notice('hk-retained'), notice('hk-bundle'))
  // Cursor 0 still means that another page follows. Read as no cursor, it would end the paging
  // before the laptop's bundle.
  await hear({ type: 'secret-hk-bundles', hkId: 'hk', bundles: [bundle('desk')], cursor: 0 })
  await hear({ type: 'secret-hk-bundles', hkId: 'hk', bundles: [bundle('laptop')] })
  expect(host.ringStep).toHaveBeenLastCalledWith('me', { answer: [bundle('desk'), bundle('laptop')] })
  await pass(0)
  // One millisecond short of the minute, so the count must still be two; the next millisecond
  // starts the third pass. That one leaves nothing outstanding, so ten more minutes add none.
  await pass(59_999)
  expect(passes()).toBe(2)
  await pass(1)
  await pass(600_000)
  expect(passes()).toBe(3)
  expect(grew).toHaveBeenCalledOnce()
  // Two passes ended without the head, yet the seals are requested only once.
  expect(sentOf('secret-key-seals-req')).toHaveLength(1)
})

test('a device that waits for its key asks for seals once it is claimed, and is certified by one', async () => {
  const { controller, host, vault, sentOf, hear } = await connectedSync(uncertified({ awaitingKey: 'asked' }))
  await controller.syncOwn()
  expect(sentOf('secret-key-seals-req')).toEqual([])
  // The claim and the notice arrive together and must lead to one request, not two.
  await hear({ type: 'secret-claimed' }, notice('keys-changed'))
  expect(sentOf('secret-key-seals-req')).toHaveLength(1)
  // The report changes only when the seals are opened, so a certified state at the end shows that
  // the controller read the vault again afterwards.
  host.openKeySeals.mockImplementation(async () => {
    vault.report = certified()
    return { added: 1, holdsHead: true }
  })
  await hear({ type: 'secret-key-seals', seals: [] })
  expect(controller.state.vault?.kind).toBe('certified')
})

test('only the vault decides who gets a seal', async () => {
  const { host, sentOf, hear } = await connectedSync()
  host.resealFor.mockImplementation(async (_, sdId) =>
    sdId === 'laptop' ? ['start', 'head'].map((seal) => ({ sdId, seal })) : [],
  )
  await hear(notice('seal-requested', 'stranger'), notice('seal-requested', 'laptop'))
  // The array lengths must match too, so a seal put for the stranger would fail here. The laptop's
  // single request yields both seals, in the vault's order.
  expect(sentOf('secret-key-seal-put')).toMatchObject(['start', 'head'].map((seal) => ({ sdId: 'laptop', seal })))
})
