/*
 * Follows a new login of Ada's through approval by a device she already has, first by relayed
 * steps and then by a pairing ticket. Ben's device and a further login of Ada's try to interfere,
 * and the expected lists show that their steps and tickets get nowhere.
 */
import { expect, test } from 'vitest'
import { SECRET_PROVISION_TTL_MS } from '../../shared/secret/limits.ts'
import { secretScene } from '../testing/secret-scene.ts'

const type = 'secret-provision'

test('steps travel between the two sides of one account, under the names that the service gives', async () => {
  const { install, ada, laptop, desktop, bens } = await secretScene()
  const [newcomer, bystander] = [await install(ada), await install(ada)]
  newcomer.send({ type, step: 'await', sdId: newcomer.keys.sdId })
  await newcomer.take()
  expect(await laptop.take()).toMatchObject([{ type: 'secret-device-waiting', fromSession: newcomer.sessionId }])

  // One belongs to another account, the other to Ada's but without a claimed device, which an
  // offer needs.
  for (const intruder of [bens, bystander]) {
    intruder.send({ type, step: 'offer', toSession: newcomer.sessionId, data: 'forged' })
    await intruder.take()
  }
  // Names no receiver, so it goes to the sign-in that is waiting.
  laptop.send({ type, step: 'offer', data: 'offer' })
  await laptop.take()
  // Both sender fields are forged. The laptop must see the real session and no device id, as the
  // newcomer has claimed none.
  newcomer.sendRaw({ type, step: 'hello', toSession: laptop.sessionId, fromSession: 'x', fromSdId: desktop.keys.sdId })
  const fromLaptop = { type, fromSession: laptop.sessionId, fromSdId: laptop.keys.sdId }
  expect(await newcomer.take()).toEqual([{ ...fromLaptop, step: 'offer', data: 'offer' }])
  // Without an address, an abort reaches those the laptop has exchanged steps with.
  laptop.send({ type, step: 'abort' })
  expect(await laptop.take()).toEqual([{ type, step: 'hello', fromSession: newcomer.sessionId }])
  expect(await newcomer.take()).toEqual([{ ...fromLaptop, step: 'abort' }])
  for (const other of [desktop, bystander]) expect(await other.takeOnly(type)).toEqual([])

  await newcomer.close()
  await expect.poll(() => laptop.takeOnly('secret-device-waiting')).toMatchObject([{ until: 0 }])
})

test('a ticket is for one login of the account, for a minute; a second one is a conflict', async () => {
  const { install, ada, laptop, bens, clock } = await secretScene()
  const [phone, spy] = [await install(ada), await install(ada)]
  for (const client of [laptop, spy]) client.send({ type: 'secret-pair-ticket-req' })
  expect(await spy.takeOnly('secret-pair-ticket')).toMatchObject([{ refused: 'not-claimed' }])
  const ticket = (await laptop.takeOnly('secret-pair-ticket'))[0]?.ticket ?? ''
  const redeem = async (client: typeof laptop) => {
    client.send({ type: 'secret-pair-redeem', ticket })
    return (await client.takeOnly('secret-pair-redeem-result'))[0]?.ok
  }
  // The calls run in this order. The phone's second try succeeds because the ticket is already its
  // own.
  expect([await redeem(bens), await redeem(phone), await redeem(phone), await redeem(spy)]).toEqual([
    false,
    true,
    true,
    false,
  ])
  // Two notices for three redemptions: the phone's repeat isn't reported again.
  expect(await laptop.takeOnly('secret-pair-redeemed')).toMatchObject([
    { sessionId: phone.sessionId, conflict: false },
    { sessionId: spy.sessionId, conflict: true },
  ])
  // A ticket ends at exactly this age, even for the login that redeemed it.
  clock.advance(SECRET_PROVISION_TTL_MS)
  expect(await redeem(phone)).toBe(false)
})
