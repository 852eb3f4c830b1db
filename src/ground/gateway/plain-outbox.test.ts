import { expect, test, vi } from 'vitest'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import { PlainOutbox } from './plain-outbox.ts'

const message = (clientNonce: string): ClientFrame => ({ type: 'dm-send', toUserId: 'ada', body: 'Hello', clientNonce })
const read = (withUserId: string): ClientFrame => ({ type: 'dm-history-req', withUserId })

test('any number of written changes leaves the unanswered message in its place', () => {
  const [save, onDrop] = [vi.fn(), vi.fn()]
  const outbox = new PlainOutbox({ save, onDrop, now: () => 0, watchDelivery: () => () => false })
  outbox.setPersistReady()
  outbox.send(message('first'), () => true)
  for (let at = 0; at < 60; at++) {
    outbox.send({ type: 'dm-react', messageId: `m${at}`, emoji: '👍', add: true }, () => true)
  }
  expect([outbox.has('first'), onDrop.mock.calls]).toEqual([true, []])
  const stored = save.mock.lastCall?.[0]
  expect([stored.length, stored[0].msg]).toEqual([50, message('first')])
})

test.each([
  { queued: 'reads', frameOf: read, kept: true },
  { queued: 'messages', frameOf: message, kept: false },
])('a queue full of $queued keeps an unanswered message: $kept', ({ frameOf, kept }) => {
  const [save, onDrop] = [vi.fn(), vi.fn()]
  const outbox = new PlainOutbox({ save, onDrop, now: () => 0 })
  outbox.setPersistReady()
  outbox.send(message('first'), () => true)
  outbox.queueStore.save(Array.from({ length: 50 }, (_, at) => ({ msg: frameOf(`n${at}`), queuedAt: at + 1 })))

  expect([outbox.has('first'), onDrop.mock.calls.length]).toEqual([kept, kept ? 0 : 1])
  const stored = save.mock.lastCall?.[0]
  expect([stored.length, stored[0].msg]).toEqual([50, message(kept ? 'first' : 'n0')])
})
