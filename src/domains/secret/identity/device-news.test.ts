import { expect, test } from 'vitest'
import type { ServerFrame } from '../../../../shared/frames/index.ts'
import { verifiedDevices } from './device-views.ts'
import { certified, connectedSync, listed, playSync, uncertified } from './test-sync.ts'

const waits = (fromSession: string, until = 1): ServerFrame => ({
  type: 'secret-device-waiting',
  fromSession,
  sdId: `device-${fromSession}`,
  label: 'Phone',
  platform: 'android',
  until,
})
const alert = (sdId: string) => ({ ...listed(sdId), addedAt: 5 })
const joined = (sdId: string) => ({
  kind: 'added' as const,
  epoch: 3,
  device: { ...alert(sdId), edPub: 'ed', xPub: 'x', addedEpoch: 3 },
})

test('three sign-ins an hour are shown, each at most twice', async () => {
  const { controller, hear, pass } = await connectedSync()
  const shown = () => controller.state.waiting.map(({ fromSession }) => fromSession).join('')
  await hear(waits('a'), waits('a'), waits('b'), waits('c'), waits('d'))
  expect(shown()).toBe('cba')
  controller.dismissWaiting('b')
  await hear(waits('b'), waits('a', 0), waits('a'))
  expect(shown()).toBe('ac')
  await hear(waits('a', 0), waits('a'))
  expect(shown()).toBe('c')
  await pass(3_600_000)
  await hear(waits('d'))
  expect(shown()).toBe('d')
})

test('an install that can’t approve anyone keeps no hints', async () => {
  const { controller, hear } = await connectedSync(uncertified())
  await hear(waits('a'))
  expect(controller.state.waiting).toEqual([])
})

test.each([
  [true, [alert('device-a')]],
  [false, []],
])('a device that joined stops waiting, and is asked about if this install was certified: %s', async (was, added) => {
  const { controller, host, ownPage, hear } = await connectedSync()
  await hear(waits('a'))
  host.applyOwnPage.mockResolvedValueOnce(ownPage({ events: [joined('desk'), joined('device-a')], wasCertified: was }))
  await controller.syncOwn()
  expect(controller.state).toMatchObject({ waiting: [], added })
  expect(controller.state.notices[0]?.notice).toEqual({ kind: 'self-event', event: joined('device-a') })
})

test('an unanswered device is asked about at each sign-in, even with secret chats switched off', async () => {
  const { controller, host, connect } = playSync()
  host.unansweredAdded.mockResolvedValue([alert('laptop')])
  await connect({})
  controller.dismissAdded('laptop')
  await connect({})
  expect(controller.state.added).toEqual([])
  controller.reset()
  await connect({})
  expect(controller.state.added).toEqual([alert('laptop')])
  await controller.answerAdded('laptop')
  expect(host.ackAdded.mock.calls).toEqual([['me', 'laptop']])
})

test('devices that came and went can’t push out the alert about one that is still listed', async () => {
  const { controller, host, connect } = playSync()
  const gone = Array.from({ length: 16 }, (_, at) => alert(`gone-${at}`))
  host.unansweredAdded.mockResolvedValue([...gone, alert('laptop')])
  await connect()
  expect(controller.state.added).toEqual([...gone.slice(0, 15), alert('laptop')])
})

test('the device list is the verified one, whatever the server names', async () => {
  const { controller, hear } = await connectedSync(certified())
  const told = (sdId: string) => ({ sdId, addedEpoch: 2, lastClaimAt: 9, online: true, v2: true })
  await hear({ type: 'secret-status', hasIdentity: true, devices: [told('ghost'), told('laptop')] })
  expect(verifiedDevices(controller.state)).toEqual([
    { ...listed('desk'), addedEpoch: 0, lastClaimAt: null, online: false },
    { ...listed('laptop'), addedEpoch: 2, lastClaimAt: 9, online: true },
  ])
})
