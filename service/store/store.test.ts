/*
 * Runs services over temporary data folders, reads their journal as text, and starts further
 * services on the same folder or a copied file to see what replay brings back. The last two tests
 * use a bare core, to reach a stored table and its index without sockets. A commit writes
 * synchronously, so the file can be read once a post returns; frames sent over a socket need a
 * `take` first.
 */
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { createCore } from '../create.ts'
import { startService } from '../index.ts'
import { helloWith } from '../testing/client.ts'
import { dataFolder } from '../testing/data-folder.ts'
import { DAY_MS, scene } from '../testing/scene.ts'
import { orderedIndex } from './indexes.ts'
import { storedTable } from './table.ts'

/**
 * Declared once for the module, because `storedTable` throws when a name is declared twice. Rows
 * still aren't shared between tests: `perService` opens one table for each store.
 */
const notes = storedTable<{ list: string; rank: number; tags: string[] }>('test-notes')
const notesIn = orderedIndex(
  notes,
  (note) => note.list,
  (note) => note.rank,
)

test('logins, messages and nonces outlive a restart, and the journal holds no secret', async () => {
  const { dataDir, file } = dataFolder()
  const { service, ada, ben, device, post } = await scene({ dataDir })
  const laptop = await device(ada)
  const send = { type: 'dm-send', toUserId: ben.id, body: 'kept', clientNonce: 'n' } as const
  await post('/auth/request-reset', ada)
  laptop.send(send)
  await laptop.take()
  const resetToken = service.mails()[0]?.link.split('=')[1]
  for (const secret of [ada.password, laptop.token, resetToken])
    expect(readFileSync(file, 'utf8')).not.toContain(secret)
  service.post(ben.id, ada.id, 'in the last moment')
  await service.close()

  const next = await scene({ dataDir })
  const again = await next.hello(laptop.token)
  again.send(send)
  // The repeated frame carries the old nonce. It is answered, yet the thread below holds 'kept'
  // once, so the nonce was read back from the journal.
  expect(await again.takeOnly('dm')).toHaveLength(1)
  expect(next.service.thread(ada.id, ben.id).map(({ body }) => body)).toEqual(['kept', 'in the last moment'])
  expect((await next.post('/auth/login', ada)).status).toBe(200)
})

test('a frame’s changes are one line, written before its first answer; a frame that changes nothing writes nothing', async () => {
  const { dataDir, file } = dataFolder()
  const { service, ada, ben } = await scene({ dataDir })
  const lineCount = () => readFileSync(file, 'utf8').split('\n').length
  const linesAtAnswer: number[] = []
  // The callback reads the file at the moment a frame goes out, so a line written after the answer
  // would give too low a count.
  const link = service.connect({ send: () => linesAtAnswer.push(lineCount()), close() {} })
  link?.receive(JSON.stringify(helloWith(service.signIn(ada.id).token)))
  const before = lineCount()
  linesAtAnswer.length = 0
  link?.receive(JSON.stringify({ type: 'dm-send', toUserId: ben.id, body: 'hi', clientNonce: 'n' }))
  link?.receive(JSON.stringify({ type: 'dm-history-req', withUserId: ben.id }))
  // With a count of 7 before, this is [8, 8]: the message's line was there before its answer, and
  // the history request added none.
  expect(linesAtAnswer).toEqual([before + 1, before + 1])
})

test('edits, reactions, reads and deletions are replayed; the start and the close remove deleted words', async () => {
  const [{ dataDir, file }, copy] = [dataFolder(), dataFolder()]
  const { service, ada, ben, device } = await scene({ dataDir })
  const [first, second, third] = ['mistyped', 'regretted', 'third'].map((body) => service.post(ada.id, ben.id, body))
  const [a, b] = [await device(ada), await device(ben)]
  a.sendRaw({ type: 'dm-edit', messageId: first?.id, newBody: 'first' })
  a.sendRaw({ type: 'dm-delete', messageId: second?.id })
  b.sendRaw({ type: 'dm-react', messageId: third?.id, emoji: '👍', add: true })
  b.sendRaw({ type: 'dm-read', withUserId: ada.id, upToTs: first?.ts })
  await Promise.all([a.take(), b.take()])

  writeFileSync(copy.file, readFileSync(file))
  const replayed = (await scene({ dataDir: copy.dataDir })).service
  expect(replayed.thread(ben.id, ada.id)).toMatchObject([{ body: 'first' }, { reactions: [{ emoji: '👍' }] }])
  expect(replayed.thread(ben.id, ada.id)).toEqual(service.thread(ben.id, ada.id))
  expect(replayed.conversations(ben.id)).toMatchObject([{ unread: 1 }])
  await service.close()
  for (const each of [file, copy.file]) expect(readFileSync(each, 'utf8')).not.toMatch(/mistyped|regretted/)
})

test('deleted words leave the disk within a day, while the service runs', async () => {
  const { dataDir, file } = dataFolder()
  const { service, clock, ada, ben, device } = await scene({ dataDir })
  const a = await device(ada)
  a.send({ type: 'dm-delete', messageId: service.post(ada.id, ben.id, 'regretted').id })
  await a.take()
  // `save` appends until a day has passed since the last rewrite. The next change then rewrites
  // the journal from the live rows, which already include 'next' and lack the deleted message.
  clock.advance(DAY_MS)
  service.post(ada.id, ben.id, 'next')
  expect(readFileSync(file, 'utf8')).not.toContain('regretted')
  const { service: restarted } = await scene({ dataDir })
  expect(restarted.thread(ada.id, ben.id).map(({ body }) => body)).toEqual(['next'])
})

test('a torn last line is dropped whole, and later lines are still read', async () => {
  const [{ dataDir, file }, copy] = [dataFolder(), dataFolder()]
  const { service, ada, ben } = await scene({ dataDir })
  for (const body of ['kept', 'torn']) service.post(ada.id, ben.id, body)
  writeFileSync(copy.file, readFileSync(file).subarray(0, -5))

  const next = await scene({ dataDir: copy.dataDir })
  // This relies on the start having rewritten the file: appended to the torn rest, the new line
  // would fuse with it into one damaged line, and the last start would throw.
  next.service.post(ada.id, ben.id, 'later')
  await service.close()
  writeFileSync(file, readFileSync(copy.file))
  const last = await scene({ dataDir })
  expect(last.service.thread(ada.id, ben.id).map(({ body }) => body)).toEqual(['kept', 'later'])
})

test.each(['[["accounts","u1",{', '{}', '[["accounts"]]', ''])(
  'the damaged line "%s" stops the start, and the file is left as it is',
  async (line) => {
    const { dataDir, file } = dataFolder()
    const text = `[["mutes","u1",[]]]\n${line}\n[["mutes","u2",[]]]\n`
    writeFileSync(file, text)
    // The damaged line ends in a newline, so it doesn't count as torn. `load` reads the whole
    // journal before it rewrites anything, so the throw leaves the file untouched.
    await expect(startService({ dataDir })).rejects.toThrow('is damaged in line 2')
    expect(readFileSync(file, 'utf8')).toBe(text)
  },
)

test('a second copy that can’t have the port leaves the journal alone', async () => {
  const { dataDir, file } = dataFolder()
  const { service } = await scene({ dataDir })
  // A start that got as far as `load` would take this for a torn line and rewrite the file without
  // it.
  appendFileSync(file, '[["being written')
  const before = readFileSync(file, 'utf8')
  await expect(startService({ dataDir, port: service.port })).rejects.toThrow('EADDRINUSE')
  expect(readFileSync(file, 'utf8')).toBe(before)
})

test('a row changes only through its table and in a transaction, which a timer has', () => {
  const { dataDir, file } = dataFolder()
  const clock = manualClock()
  const { ctx } = createCore({ dataDir, clock })
  ctx.store.load()
  const write = () => notes(ctx).set('n', { list: 'a', rank: 1, tags: ['timed'] })
  expect(write).toThrow('outside a transaction')
  ctx.clock.after(1, write)
  clock.advance(1)
  expect(readFileSync(file, 'utf8')).toContain('timed')
  // The compiler lets this pass, but `freeze` reached the nested list when the row was set, so
  // writing its index 0 throws.
  expect(() => Object.assign(notes(ctx).get('n')?.tags ?? [], ['changed'])).toThrow('read only')
})

test('an index follows rows that are added, changed, moved and deleted', () => {
  const { ctx } = createCore({})
  const put = (key: string, list: string, rank: number, tag = key) => notes(ctx).set(key, { list, rank, tags: [tag] })
  const lists = () =>
    ['a', 'b'].map((list) =>
      notesIn(ctx, list)
        .flatMap(({ tags }) => tags)
        .join(' '),
    )
  ctx.store.transact(() => {
    put('x', 'a', 2)
    put('y', 'a', 1)
    put('z', 'a', 2)
    // The first look builds the index from the rows; after that the table's listeners update it,
    // even before the commit. x and z share rank 2 and stand in the order of adding.
    expect(lists()).toEqual(['y x z', ''])
    put('x', 'a', 2, 'X')
    put('y', 'a', 3)
    // X kept its list and rank, so it was swapped in place; removed and added again, it would
    // stand behind z. y went from rank 1 to 3 and moved to the end.
    expect(lists()).toEqual(['X z y', ''])
    put('z', 'b', 2)
    notes(ctx).delete('x')
    expect(lists()).toEqual(['y', 'z'])
  })
})
