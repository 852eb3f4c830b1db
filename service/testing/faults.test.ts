/*
 * Checks what a client hears and what the service stores while faults are active. The first three
 * tests run on one in-memory link with a manual clock, where results can be read straight after a
 * call; the last two use a scene with sockets and HTTP. Faults change what passes while they are
 * active, so imposing, writing and healing must happen in the order shown.
 */
import { expect, test } from 'vitest'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { manualClock } from '../../shared/manual-clock.ts'
import { createMemoryService } from '../index.ts'
import { helloWith, openClient } from './client.ts'
import { scene } from './scene.ts'

/** Ada's link without a socket; Ben is offline. */
function inMemory() {
  const clock = manualClock()
  const service = createMemoryService({ clock })
  const [ada, ben] = [service.createAccount('Ada'), service.createAccount('Ben')]
  service.makeFriends(ada.id, ben.id)
  const heard: string[] = []
  // The wire turns each frame into one word: a message's body, else a refusal's reason, else the
  // frame's type.
  const link = service.connect({
    send(text) {
      const frame = JSON.parse(text)
      heard.push(frame.message?.body ?? frame.reason ?? frame.type)
    },
    close: () => heard.push('closed'),
  })
  const send = (frame: ClientFrame) => link?.receive(JSON.stringify(frame))
  // The hello gives the line its owner, which faults aimed at `ada.id` are matched against. Its
  // greeting is then cleared from `heard`.
  send(helloWith(service.signIn(ada.id).token))
  heard.length = 0
  const write = (body: string) => send({ type: 'dm-send', toUserId: ben.id, body, clientNonce: body })
  const stored = () => service.thread(ada.id, ben.id).map(({ body }) => body)
  return { service, faults: service.faults, clock, ada, ben, heard, send, write, stored }
}

test('a delay keeps the order, also across its healing; a hold lets others pass', () => {
  const { faults, clock, heard, send, write } = inMemory()
  faults.delay(500)
  write('slow')
  // Healing removes the rule but not the wait already begun: 'behind it' has no delay of its own,
  // yet queues behind 'slow' until 500 ms have passed.
  faults.healAll()
  write('behind it')
  expect(heard).toEqual([])
  clock.advance(500)

  const release = faults.hold({ type: 'dm' })
  write('held')
  send({ type: 'ping' })
  release()
  expect(heard).toEqual(['slow', 'behind it', 'pong', 'held'])
})

test('a black hole is silent both ways, and catches up in order', () => {
  const { service, faults, ada, ben, heard, write, stored } = inMemory()
  const heal = faults.blackHole(ada.id)
  write('hers')
  service.post(ben.id, ada.id, 'his')
  expect([heard, stored()]).toEqual([[], ['his']])
  heal()
  // Healing delivers frames to clients first, so 'his' is heard before 'hers' reaches the service
  // and is echoed.
  expect(heard).toEqual(['his', 'hers'])
})

test('a send can be stored without an echo, repeated or refused; a drop loses what is on its way', () => {
  const { faults, clock, ada, ben, heard, write, stored } = inMemory()
  const during = (heal: () => void, body: string) => {
    write(body)
    heal()
  }
  during(faults.lose({ who: ada.id, type: 'dm' }), 'unechoed')
  during(faults.lose({ who: ben.id }), 'untouched')
  // Both copies carry the same nonce: the message is stored once but echoed twice.
  during(faults.repeat({ toward: 'service' }), 'repeated')
  during(faults.refuseSends('throttled'), 'refused')
  during(faults.delay(100, { toward: 'service' }), 'on its way')
  faults.drop(ada.id)
  // Closing the line clears its lanes, which cancels the 100 ms timer of 'on its way'.
  expect(clock.pendingTimers()).toBe(0)
  expect(heard).toEqual(['untouched', 'repeated', 'repeated', 'throttled', 'closed'])
  expect(stored()).toEqual(['unechoed', 'untouched', 'repeated'])
  // 'unechoed' and 'untouched' count once and 'repeated' twice; the refused and the delayed send
  // were never delivered to the service.
  expect(faults.received({ who: ada.id, type: 'dm-send' })).toHaveLength(4)
})

test('one person is kept offline, HTTP too, while another carries on', async () => {
  const { service, ada, ben, device, hello, post } = await scene()
  const [laptop, friend] = [await device(ada), await device(ben)]
  const heal = service.faults.keepOffline(ada.id)
  await laptop.closed
  await expect(hello(laptop.token)).rejects.toThrow('closed')
  await expect(post('/auth/logout', { token: laptop.token })).rejects.toThrow()
  await expect(post('/auth/login', ada)).rejects.toThrow()
  expect((await post('/auth/login', ben)).status).toBe(200)
  expect(await friend.take()).toMatchObject([{ userId: ada.id, status: 'offline' }])
  heal()
  // The logout above was cut before it reached the service, so the laptop's token still works.
  expect((await hello(laptop.token)).greeting[0]?.type).toBe('auth-ok')
})

test('the service refuses, hangs, goes away, and comes back on its port as it was', async () => {
  const { service, ada, device, hello, post, clock } = await scene()
  const laptop = await device(ada)
  const { tries } = service.faults.refuseConnections()
  await expect(openClient(service.url)).rejects.toThrow()
  expect(tries).toEqual([clock.now()])
  service.faults.refuseHttp('/auth/login', 403, 'account-suspended')
  expect(await post('/auth/login', ada)).toEqual({ status: 403, body: { error: 'account-suspended' } })

  service.faults.hangHttp()
  // The expectation is attached before the close, so the rejection it causes is already handled.
  const hanging = expect(post('/auth/logout', { token: laptop.token })).rejects.toThrow()
  // Closing waits until the request has arrived, as it would otherwise not be hanging yet.
  await expect.poll(() => service.faults.requests('/auth/logout')).toHaveLength(1)
  await service.close()
  await Promise.all([hanging, laptop.closed])
  // Connections are still refused from the start of the test, so the hello below needs this.
  service.faults.healAll()
  await service.reopen()
  expect((await hello(laptop.token)).greeting[0]?.type).toBe('auth-ok')
})
