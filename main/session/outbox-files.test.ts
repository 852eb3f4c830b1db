/*
 * Checks what becomes of the two message queues, the gateway one and the secret one, across
 * restarts, sign-outs, changes of person and keychain failures. A queue belongs to one person at
 * one server, and a page's saves count in full only after it has loaded the queue for the current
 * login. Most tests therefore start from a signed-in device whose queues are loaded and filled,
 * then compare what a load returns or which files remain. A device started on the folder of
 * another stands for the next run.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { SECRET_OUTBOX_MAX_CHARS } from '../../shared/outbox.ts'
import { startDevice, startServer } from './test-device.ts'

const entry = (body: string | number) => ({ msg: { type: 'dm-send', body }, queuedAt: 1 })

/** Ada is signed in, her page has loaded both queues, and one message waits in each. */
async function withQueues(remember = true) {
  const [server, device] = [await startServer(), startDevice()]
  const { outboxes } = device
  await device.signIn(server.url, 'ada', remember)
  // Loading comes first, because saves from a page that hasn't seen its queues are treated
  // differently, as tests below show.
  await Promise.all([outboxes.load(), outboxes.loadSecret()])
  outboxes.save([entry('first')])
  outboxes.saveSecret({ text: 'secret' })
  await device.settled()
  return { server, device, outboxes }
}

const queuesOf = ({ outboxes }: ReturnType<typeof startDevice>) => Promise.all([outboxes.load(), outboxes.loadSecret()])

test('both queues survive a restart, the newest 200 entries of one', async () => {
  const { device, outboxes } = await withQueues()
  const many = Array.from({ length: 250 }, (_, at) => entry(at))
  outboxes.save(many)
  // Not a list, so it is ignored. It must not count as an empty queue, which would delete the
  // file.
  outboxes.save('not a list')
  await device.settled()
  // Of entries 0 to 249 the first 50 are dropped, which leaves 50 to 249.
  expect(await queuesOf(startDevice(device.folder))).toEqual([many.slice(50), { text: 'secret' }])
})

test('a load sees the save before it and does not disturb the one after it', async () => {
  const { outboxes } = await withQueues()
  outboxes.save([entry('before')])
  // Deliberately not awaited, so that the next save arrives while this load is still under way.
  const loading = outboxes.load()
  outboxes.save([entry('after')])
  expect([await loading, await outboxes.load()]).toEqual([[entry('before')], [entry('after')]])
})

test('a burst of saves costs one write, of the last', async () => {
  const { device, outboxes } = await withQueues()
  const encrypt = vi.spyOn(device.keychain, 'encryptStringAsync')
  for (let at = 1; at <= 300; at++) outboxes.save([entry(at)])
  expect(await outboxes.load()).toEqual([entry(300)])
  // Encryptions of the text "probe" aren't saves, so they are left out of the count.
  expect(encrypt.mock.calls.filter(([text]) => text !== 'probe')).toHaveLength(1)
})

test('empty queues, and a secret one that is too long, delete their files', async () => {
  const { device, outboxes } = await withQueues()
  // Builds a queue whose JSON has exactly this many characters. The empty frame takes 8, so for 10
  // the value is "xx". The limit itself still fits, and one more deletes the file.
  const queueOf = (chars: number) => ({ a: 'x'.repeat(chars - '{"a":""}'.length) })
  outboxes.saveSecret(queueOf(SECRET_OUTBOX_MAX_CHARS))
  expect(await outboxes.loadSecret()).not.toBeNull()
  outboxes.saveSecret(queueOf(SECRET_OUTBOX_MAX_CHARS + 1))
  outboxes.save([])
  await device.settled()
  expect(device.files()).toEqual(['session-user.json', 'session.json'])
})

test("what a login that wasn't remembered left goes to that person at that server, and nobody else", async () => {
  const { server, device } = await withQueues(false)
  expect(device.files()).toEqual(['outbox.json', 'secret-outbox.json'])
  // The owner isn't among the readable keys; it is sealed in with the queue.
  expect(Object.keys(JSON.parse(readFileSync(device.path('outbox.json'), 'utf8')))).toEqual(['enc', 'data'])

  async function queuesFor(serverUrl: string, who: string) {
    const next = startDevice(device.folder)
    // Before anyone signs in there is no owner, so the stored queues aren't shown. The empty save
    // that follows must not wipe them either.
    expect(await queuesOf(next)).toEqual([[], null])
    next.outboxes.save([])
    await next.signIn(serverUrl, who)
    return queuesOf(next)
  }
  expect(await queuesFor(server.url, 'ada')).toEqual([[entry('first')], { text: 'secret' }])
  expect(await queuesFor(server.url, 'bob')).toEqual([[], null])
  // The same user id at another server makes a different owner, because the owner includes the
  // service.
  expect(await queuesFor((await startServer()).url, 'ada')).toEqual([[], null])
})

test.each([true, false])("a late save never becomes the next person's (signed out between: %s)", async (signsOut) => {
  const { server, device, outboxes } = await withQueues()
  if (signsOut) await device.auth.logout(server.url)
  await device.signIn(server.url, 'bob')
  // These come from a page that still shows Ada's queues. Bob's haven't been loaded yet, so both
  // saves are dropped; after the load below, his own save counts.
  outboxes.save([entry('late')])
  outboxes.saveSecret({ text: 'late' })
  expect(await queuesOf(device)).toEqual([[], null])
  outboxes.save([entry('his own')])
  expect(await outboxes.load()).toEqual([entry('his own')])
})

test('loads and saves all around a sign-out end with nothing stored', async () => {
  const { server, device, outboxes } = await withQueues()
  outboxes.save([entry('before')])
  // All three calls start without waiting for each other. The load ahead of the sign-out still
  // gets Ada's entry, the one behind it gets nothing, and the save after them is dropped.
  const calls = [outboxes.load(), device.auth.logout(server.url), outboxes.load()]
  outboxes.save([entry('after')])
  expect(await Promise.all(calls)).toEqual([[entry('before')], { ok: true }, []])
  await device.settled()
  expect(device.files()).toEqual([])
})

test("queues that couldn't be read are not wiped by the saves of a page that never saw them", async () => {
  const next = startDevice((await withQueues()).device.folder)
  next.keychain.mode = 'locked'
  expect(await queuesOf(next)).toEqual([[], null])
  // The page takes its queues for empty because the load failed, and saves them as such. That must
  // not delete what is still in the files.
  next.outboxes.save([])
  next.outboxes.saveSecret(null)
  await next.settled()

  next.keychain.mode = 'works'
  for (const body of ['second', 'third']) {
    next.outboxes.save([entry(body)])
    await next.settled()
  }
  // What was never read stays in front of the page's own entries. Each save carries the page's
  // whole queue, so "third" replaces "second" instead of joining it. Once this load has shown the
  // page everything, an empty save really empties the queue.
  expect(await queuesOf(next)).toEqual([[entry('first'), entry('third')], { text: 'secret' }])
  next.outboxes.save([])
  expect(await next.outboxes.load()).toEqual([])
})

test('without a keychain a save keeps the older gateway queue and deletes the stale secret one', async () => {
  const { device, outboxes } = await withQueues()
  device.keychain.mode = 'missing'
  outboxes.save([entry('second')])
  outboxes.saveSecret({ text: 'newer' })
  await device.settled()
  device.keychain.mode = 'works'
  // Neither new save could be encrypted. The gateway queue falls back to its older content, while
  // the secret one is gone rather than out of date.
  expect(await queuesOf(device)).toEqual([[entry('first')], null])
})

test('a file that is not encrypted is deleted, whatever it says', async () => {
  const { device, outboxes } = await withQueues()
  // The owner is the right one, so the missing encryption alone gets the file rejected. The
  // session file differs here: its old plain form is still read.
  const planted = JSON.stringify({ owner: await device.login.owner(), queue: [entry('planted')] })
  writeFileSync(device.path('outbox.json'), JSON.stringify({ enc: false, data: btoa(planted) }))
  expect([await outboxes.load(), device.files().includes('outbox.json')]).toEqual([[], false])
})
