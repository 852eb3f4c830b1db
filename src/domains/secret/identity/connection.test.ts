import { expect, test, vi } from 'vitest'
import type { ServerFrame } from '../../../../shared/frames/index.ts'
import { secretDeviceStep } from './device-views.ts'
import { EMPTY_STATE } from './state.ts'
import { certified, connectedSync, lateAnswer, page, playSync, SIGNED, settle, uncertified } from './test-sync.ts'

const NO_IDENTITY: ServerFrame = { type: 'secret-status', hasIdentity: false, devices: [] }
const REQUEST = { ...SIGNED, claimSig: 'claim' }
const changed = (epoch: number): ServerFrame => ({ type: 'secret-roster-changed', userId: 'me', aikPub: 'aik', epoch })

test('a certified install claims its connection, reads its chain from the head, and settles', async () => {
  const { controller, host, sent, connect, hear } = playSync()
  host.ownHead.mockResolvedValue({ aikPub: 'aik', epoch: 0 })
  await connect()
  expect(sent.slice(0, 2)).toEqual([
    { type: 'secret-device-claim', sdId: 'desk', sig: 'claim' },
    { type: 'secret-roster-req', userId: 'me', aikPub: 'aik', sinceEpoch: 0 },
  ])
  await hear({ type: 'secret-claimed' }, { type: 'secret-claimed', refused: 'already' })
  expect(controller.state).toMatchObject({ enabled: true, claimed: true, ownSettled: true })
  await hear({ type: 'secret-claimed', refused: 'invalid' })
  expect(controller.state.claimed).toBe(false)
})

test('a vault that can’t be bound leaves the connection unsettled, and says why', async () => {
  const { controller, host, sent, connect, pass } = playSync()
  host.bind.mockRejectedValue(new Error('bound to another login'))
  await connect()
  await pass(60_000)
  expect(controller.state.hostError).toBe('bound to another login')
  expect(sent).toEqual([])
})

test('a chain that isn’t served is asked again, ever more slowly, until it is', async () => {
  const { controller, gateway, sentOf, connect, hear, pass } = playSync()
  const refuse = () => hear({ type: 'secret-roster-refused', userId: 'me', reason: 'rate-limited' })
  gateway.servesOwnChain = false
  await connect()
  await refuse()
  await pass(5000)
  await refuse()
  gateway.servesOwnChain = true
  await pass(9999)
  expect(controller.state.ownSettled).toBeUndefined()
  await pass(1)
  await pass(120_000)
  expect(controller.state.ownSettled).toBe(true)
  expect(sentOf('secret-roster-req')).toHaveLength(3)
})

test.each<[string, ServerFrame, number]>([
  ['a later head', changed(3), 2],
  ['the head that the walk reaches', changed(2), 1],
  ['a notice', { type: 'secret-notice', notice: { kind: 'device-added' }, at: 1 }, 1],
])('%s, announced during a sync, makes for this many walks', async (_, frame, walks) => {
  const { controller, gateway, sentOf, hear } = await connectedSync()
  gateway.servesOwnChain = false
  const synced = controller.syncOwn()
  await hear(frame)
  gateway.servesOwnChain = true
  await hear(page('me'))
  expect(await synced).toBe(true)
  expect(sentOf('secret-roster-req')).toHaveLength(walks)
})

test.each([
  [64, true],
  [65, false],
])('a chain of %i pages is read: %s', async (pages, ok) => {
  const { controller, host, ownPage } = await connectedSync()
  host.applyOwnPage.mockImplementation(async () => ownPage({ needMore: host.applyOwnPage.mock.calls.length < pages }))
  expect(await controller.syncOwn()).toBe(ok)
})

test('a sign-out answers whoever waits, and a late word of the vault changes nothing', async () => {
  const { controller, host, ownPage } = await connectedSync()
  const applying = lateAnswer<ReturnType<typeof ownPage>>()
  host.applyOwnPage.mockReturnValue(applying.promise)
  const waits = [controller.syncOwn(), controller.askForKeys(), controller.fetchContact('kit')]
  await settle()
  const listener = vi.fn()
  controller.subscribe(listener)
  controller.reset()
  expect(await Promise.all(waits)).toEqual([false, 'unanswered', false])
  applying.resolve(ownPage())
  await settle()
  expect(controller.state).toStrictEqual(EMPTY_STATE)
  expect(listener).toHaveBeenCalledOnce()
})

test('the server’s switch turns secret chats off and on within one connection', async () => {
  const { controller, hear } = await connectedSync(uncertified())
  await controller.join()
  await hear({ type: 'features-update' })
  expect(controller.state.run).toMatchObject({ phase: 'failed', reason: 'aborted' })
  await expect(controller.setUp()).rejects.toThrow('secret chats unavailable')
  await hear({ type: 'features-update', features: { secretChats: true } })
  expect(controller.state).toMatchObject({ enabled: true, ownSettled: true })
})

test('a new account’s identity is made silently, once for each connection', async () => {
  const { controller, host, vault, hear, connect } = await connectedSync({ kind: 'none' })
  await hear(NO_IDENTITY, NO_IDENTITY)
  expect(host.createIdentity.mock.calls).toEqual([['me', 'session', 'nonce', 'Desk', 'desktop', { silent: true }]])

  host.createIdentity.mockResolvedValue(REQUEST)
  await connect()
  await hear(NO_IDENTITY)
  expect(secretDeviceStep(controller.state)).toBe('setting-up')
  vault.report = certified()
  await hear({ type: 'secret-result', op: 'publish', ok: true })
  expect(controller.state).toMatchObject({ settingUp: false, claimed: true, vault: { kind: 'certified' } })
})

test.each([uncertified({ displaced: true }), uncertified({ red: true })])(
  'a server that says "no identity" gets no new one from an install that knew better',
  async (report) => {
    const { host, hear } = await connectedSync(report)
    await hear(NO_IDENTITY)
    expect(host.createIdentity).not.toHaveBeenCalled()
  },
)

test.each([
  { refused: undefined, landed: true, chainRead: true, outcome: 'ok', discards: 0 },
  { refused: undefined, landed: false, chainRead: true, outcome: 'unanswered', discards: 0 },
  { refused: 'exists', landed: false, chainRead: true, outcome: 'exists', discards: 1 },
  { refused: 'exists', landed: false, chainRead: false, outcome: 'exists', discards: 0 },
])('the own chain judges a first identity that wasn’t accepted: %o', async (given) => {
  const { controller, host, vault, gateway, hear, pass } = await connectedSync(uncertified())
  host.createIdentity.mockResolvedValue(REQUEST)
  gateway.servesOwnChain = given.chainRead
  if (given.landed) vault.report = certified()
  const outcome = controller.setUp()
  if (given.refused) await hear({ type: 'secret-result', op: 'publish', ok: false, refused: given.refused })
  await pass(15_000)
  expect(await outcome).toBe(given.outcome)
  expect(host.discardPending).toHaveBeenCalledTimes(given.discards)
})

test('a first identity that the server accepts but the own chain doesn’t show is no success', async () => {
  const { controller, host, hear } = await connectedSync(uncertified())
  host.createIdentity.mockResolvedValue(REQUEST)
  const outcome = controller.setUp()
  await hear({ type: 'secret-result', op: 'publish', ok: true })
  expect([await outcome, controller.state.claimed]).toEqual(['unanswered', false])
  expect(host.discardPending).not.toHaveBeenCalled()
})

test('of two overlapping reads of the alerts, the earlier one is not shown', async () => {
  const { controller, host } = await connectedSync()
  const slow = lateAnswer<[]>()
  const alert = { kind: 'keys-changed', key: 'aik', at: 1 } as const
  host.b2Alerts.mockReturnValueOnce(slow.promise).mockResolvedValueOnce([alert])
  const earlier = controller.refreshB2Alerts()
  await controller.noteHeadAlert('own-head-differs', 'kit')
  slow.resolve([])
  await earlier
  expect(controller.state.b2Alerts).toEqual([alert])
})
