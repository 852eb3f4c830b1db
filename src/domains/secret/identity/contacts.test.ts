import { expect, test } from 'vitest'
import type { PageResult } from '../../../../shared/secret/pins/types.ts'
import { connectedSync, lateAnswer, page, pinOf } from './test-sync.ts'

const STATUS = { type: 'secret-status' as const, hasIdentity: true, devices: [] }
const partly = (epoch: number): PageResult => ({ pin: pinOf('kit', { epoch }), events: [], needMore: true })

async function withKit() {
  const played = await connectedSync()
  return {
    ...played,
    kit: () => played.controller.state.contacts.kit,
    asked: () => played.sentOf('secret-roster-req').filter(({ userId }) => userId === 'kit'),
  }
}

test('a long chain that is asked twice at once is walked once, and both callers wait for its last page', async () => {
  const { controller, host, hear, kit, asked } = await withKit()
  host.applyContactPage.mockResolvedValueOnce(partly(16))
  const ends: boolean[] = []
  for (const _ of [1, 2]) void controller.fetchContact('kit').then((end) => ends.push(end))
  await hear()
  expect(kit()?.state).toBe('loading')
  await hear(page('kit'))
  expect(ends).toEqual([])
  await hear(page('kit'))
  expect(ends).toEqual([true, true])
  expect(asked().map(({ sinceEpoch }) => sinceEpoch)).toEqual([undefined, 16])
  expect(kit()?.state).toBe('ok')
})

test('whoever asks after the page has come gets a newer one, once the first is applied', async () => {
  const { controller, host, hear, asked } = await withKit()
  const applying = lateAnswer<PageResult>()
  host.applyContactPage.mockReturnValueOnce(applying.promise)
  void controller.fetchContact('kit')
  await hear(page('kit'))
  void controller.fetchContact('kit')
  await hear()
  expect(asked()).toHaveLength(1)
  applying.resolve({ pin: pinOf('kit'), events: [], needMore: false })
  await hear()
  expect(asked()).toHaveLength(2)
})

test('a page that comes after its request was given up is not applied beside its repeat', async () => {
  const { controller, host, hear, pass, kit, asked } = await withKit()
  const fetched = controller.fetchContact('kit')
  await pass(15_000)
  expect(await fetched).toBe(false)
  await pass(5000)
  expect(asked()).toHaveLength(1)
  await hear(page('kit'), STATUS)
  expect(host.applyContactPage).not.toHaveBeenCalled()
  await hear(page('kit'))
  expect(kit()?.state).toBe('ok')
})

test('a contact is not left loading by a reconnect or a failing vault', async () => {
  const { controller, host, hear, pass, connect, kit, asked } = await withKit()
  void controller.fetchContact('kit')
  await connect()
  host.applyContactPage.mockRejectedValueOnce(new Error('disk full'))
  await hear(page('kit'))
  expect(controller.state.hostError).toBe('disk full')
  await pass(5000)
  await hear(page('kit'))
  expect(kit()?.state).toBe('ok')
  await connect()
  expect(asked()).toHaveLength(3)
})

test('"Trust again" that was lost with the connection does not raise its question at the next fetch', async () => {
  const { controller, host, hear, connect } = await withKit()
  await controller.reverify('kit')
  await connect()
  void controller.fetchContact('kit')
  await hear(page('kit'))
  expect(host.reverifyContact).not.toHaveBeenCalled()
  expect(host.applyContactPage).toHaveBeenCalledOnce()
})

test('a tampered contact is read from the start, and stays red until the vault pins it anew', async () => {
  const { controller, host, hear, kit, asked } = await withKit()
  const red = pinOf('kit', { tampered: { reason: 'fork', at: 1 } })
  host.pin.mockResolvedValue(red)
  host.contactHead.mockResolvedValue({ aikPub: 'aik-kit', epoch: 4 })
  host.applyContactPage.mockResolvedValue({ pin: red, events: [], needMore: false })
  host.reverifyContact
    .mockResolvedValueOnce({ pin: null, needMore: true, aikPub: 'aik-kit', epoch: 16 })
    .mockResolvedValueOnce({ pin: pinOf('kit'), needMore: false })
  void controller.fetchContact('kit')
  await controller.reverify('kit')
  await hear(page('kit'))
  await hear(page('kit'))
  expect(kit()?.state).toBe('tampered')
  await hear(page('kit'))
  expect(kit()?.state).toBe('ok')
  expect(asked().map(({ sinceEpoch }) => sinceEpoch)).toEqual([undefined, undefined, 16])
})

test('a refusal keeps the pin; pages and refusals that nobody asked for change nothing', async () => {
  const { controller, host, hear, kit } = await withKit()
  const refused = { type: 'secret-roster-refused', userId: 'kit', reason: 'not-friends' } as const
  await hear(refused, page('kit'), page('me'))
  expect(kit()).toBeUndefined()
  expect(host.applyOwnPage).not.toHaveBeenCalled()
  host.pin.mockResolvedValue(pinOf('kit'))
  void controller.fetchContact('kit')
  await hear(refused)
  expect(kit()).toEqual({ pin: pinOf('kit'), state: 'refused', reason: 'not-friends' })
})

test('a changed identity stays "changed" until the person accepts it', async () => {
  const { controller, host, hear, kit } = await withKit()
  const pendingChange = { fromAikPub: 'old', linked: false, wasVerified: false, at: 1 }
  host.applyContactPage.mockResolvedValue({ pin: pinOf('kit', { pendingChange }), events: [], needMore: false })
  void controller.fetchContact('kit')
  await hear(page('kit'))
  await controller.acceptChange('kit')
  expect(kit()?.state).toBe('changed')
  host.acceptChange.mockResolvedValue(pinOf('kit'))
  await controller.acceptChange('kit')
  expect(kit()?.state).toBe('ok')
})
