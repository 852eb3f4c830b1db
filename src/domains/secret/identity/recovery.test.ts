import { expect, test } from 'vitest'
import type { HttpResult } from '../../../../bridge/records.ts'
import { NO_ROOM_ERROR } from '../../../../shared/secret/error.ts'
import { checkPendingReset } from './reset-veto.ts'
import { certified, connectedSync, page, SIGNED, uncertified } from './test-sync.ts'

const HOUR_MS = 3_600_000
const BLOB = { type: 'secret-recovery', blob: 'blob', updatedAt: 50 } as const
const STALE = { type: 'secret-result', op: 'restore', ok: false, refused: 'stale' } as const

test.each([
  { signed: null, ok: true, listed: false, outcome: 'not-saved' },
  { signed: SIGNED, ok: true, listed: false, outcome: 'not-saved' },
  { signed: SIGNED, ok: true, listed: true, outcome: 'saved' },
  { signed: SIGNED, ok: undefined, listed: false, outcome: 'pending' },
])('a recovery key is saved only when the own chain lists it, and always forgotten: %o', async (given) => {
  const { controller, host, hear, pass } = await connectedSync()
  host.recoverySave.mockResolvedValue(given.signed)
  host.recoverySaved.mockResolvedValue(given.listed)
  const outcome = controller.recoverySave()
  if (given.ok) await hear({ type: 'secret-result', op: 'roster', ok: true })
  await pass(15_000)
  expect(await outcome).toBe(given.outcome)
  expect(host.recoveryEnd).toHaveBeenCalledOnce()
})

async function newInstall() {
  const played = await connectedSync(uncertified())
  const secrets = { keys: { seals: [] }, blob: 'blob', recAuthSig: 'auth' }
  played.host.restorePublish.mockResolvedValue({
    ...SIGNED,
    ...secrets,
    claimSig: 'c',
    revokeSdIds: [],
    rosterHash: 'h',
  })
  return played
}

test.each([
  [true, { kind: 'ok', stale: false }],
  [false, { kind: 'refused', reason: 'stale' }],
])('a restore starts over when the head moves, twice at most; the third lands: %s', async (lands, expected) => {
  const { controller, host, vault, hear } = await newInstall()
  await controller.join()
  const outcome = controller.restore({ main: true })
  expect(controller.restore({ main: true })).toBe(outcome)
  expect(controller.state.run).toBeNull()
  expect(await controller.joinShown()).toBe('skipped')
  for (const isLast of [false, false, true]) {
    await hear(BLOB)
    if (isLast && lands) vault.report = certified()
    await hear(isLast && lands ? { type: 'secret-result', op: 'restore', ok: true } : STALE)
  }
  expect(await outcome).toEqual(expected)
  expect(host.restoreEnd).toHaveBeenCalledOnce()
})

test('a restore that finds the list of devices full blames neither the server nor the keys', async () => {
  const { controller, host, hear } = await newInstall()
  host.restorePublish.mockRejectedValue(new Error(NO_ROOM_ERROR))
  const outcome = controller.restore({ main: true })
  await hear(BLOB)
  expect([await outcome, controller.state.hostError]).toEqual([{ kind: 'refused', reason: 'no-room' }, null])
  expect(host.restoreEnd).toHaveBeenCalledOnce()
})

test('a restore whose answer is lost keeps its frame, and names the devices unused since the key was made', async () => {
  const { controller, host, hear, pass } = await newInstall()
  const device = (sdId: string, lastClaimAt?: number) => ({ sdId, lastClaimAt, addedEpoch: 1, online: false, v2: true })
  await hear({
    type: 'secret-status',
    hasIdentity: true,
    devices: [device('old', 49), device('used', 50), device('never')],
  })
  host.restorePage.mockResolvedValue({
    verdict: { kind: 'ok', stale: false, empty: false, others: [], blobUpdatedAt: 50 },
  })
  const outcome = controller.restore({ main: true })
  await hear(BLOB)
  await pass(15_000)
  expect(await outcome).toEqual({ kind: 'refused', reason: 'unanswered' })
  expect(host.restorePublish).toHaveBeenCalledWith('me', 'session', 'nonce', { oldClaims: ['old', 'never'] })
  expect(host.restoreRefused).not.toHaveBeenCalled()
})

test('a sync that is asked during the restore’s walk follows it, and takes none of its pages', async () => {
  const { controller, host, gateway, sentOf, hear } = await newInstall()
  host.restorePage.mockResolvedValue({ verdict: { kind: 'replaced' } })
  gateway.servesOwnChain = false
  const outcome = controller.restore({ main: true })
  await hear(BLOB)
  const synced = controller.syncOwn()
  await hear()
  expect(sentOf('secret-roster-req')).toHaveLength(1)
  await hear(page('me'))
  expect(await outcome).toEqual({ kind: 'walk', verdict: 'replaced' })
  expect(host.applyOwnPage).not.toHaveBeenCalled()
  await hear(page('me'))
  expect(await synced).toBe(true)
})

async function owner(...answers: HttpResult[]) {
  const played = await connectedSync()
  played.host.vetoSig.mockResolvedValue('veto')
  played.host.resetCheckSig.mockImplementation(async (_, ts) => ({ aikPub: 'aik', sig: `at ${ts}` }))
  played.httpPost.mockRejectedValue(new Error('offline'))
  for (const answer of answers) played.httpPost.mockResolvedValueOnce(answer)
  return played
}

const http = (status: number, body: unknown = null): HttpResult => ({ status, body })

test('one veto for each reset waits out a busy server, also after a sign-out', async () => {
  const { controller, clock, httpPost, pass } = await owner(http(429), http(503), http(200, { ok: true }))
  const veto = controller.veto('reset', clock.now())
  expect(controller.veto('reset', clock.now())).toBe(veto)
  controller.reset()
  await pass(29_999)
  expect(httpPost.mock.calls).toEqual([['/secret/reset-veto', { userId: 'me', resetId: 'reset', sig: 'veto' }]])
  await pass(1)
  await pass(5000)
  expect(await veto).toBe(true)
  expect(controller.vetoing('reset')).toBe(false)
})

test.each([
  [0, 95, true],
  [0, 97, false],
  [503, 97, true],
  [503, 721, false],
  [403, 0, false],
])('a veto first answered with status %i still goes on after %i hours: %s', async (status, hours, goesOn) => {
  const { controller, clock, pass } = await owner(http(status))
  void controller.veto('reset', clock.now() + 9000 * HOUR_MS)
  await pass(hours * HOUR_MS)
  expect(controller.vetoing('reset')).toBe(goesOn)
})

const PENDING = { resetId: 'reset', landsAt: 9 }

test.each<[HttpResult[], object]>([
  [[http(200, { ok: true })], { kind: 'none' }],
  [[http(500), http(200, { ok: true, pending: PENDING })], { kind: 'pending', ...PENDING }],
  [[http(200, { serverTime: 7 }), http(200, { ok: true, serverTime: 8 })], { kind: 'none' }],
  [[http(200, { ok: false })], { kind: 'unknown' }],
  [[http(200, { ok: true, pending: { landsAt: 9 } })], { kind: 'unknown' }],
  [[http(0), http(0), http(0)], { kind: 'unknown' }],
])('the signed-out check, answered %j', async (answers, expected) => {
  const played = await owner(...answers)
  const check = checkPendingReset(played, 'me')
  await played.pass(5000)
  await played.pass(5000)
  expect(await check).toEqual(expected)
  expect(played.httpPost).toHaveBeenCalledTimes(answers.length)
})
