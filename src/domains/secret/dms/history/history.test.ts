/*
 * Plays server frames against a threads controller with a fake vault and clock, and checks which
 * history requests go out and what becomes of the answers. The cases cover paging after an outage,
 * the seeding of contacts after a restore, and the backfill of key wraps.
 */
import { expect, test } from 'vitest'
import { openHkWrap } from '../../../../../shared/secret/message/content-key.ts'
import { pinnedAt } from '../../../../../shared/secret/pins/test-pages.ts'
import { headerOf } from '../rows.ts'
import { HK_ID, ME, openThread, playThreads, said } from '../test-threads.ts'

const ROW = said('a', 'old words')

test('after an outage a newest page replaces all rows, and older pages come again as far back as the reader was', async () => {
  const at = (ts: number) => ({ ...said(`row ${ts}`, `words ${ts}`), ts })
  const [first, second, third, fourth] = [at(1), at(2), at(3), at(4)]
  const me = await openThread([first, second, third])
  await me.connect()
  // The page reaches back to row 3, which was held before the outage, so rows 1 and 2 are set
  // aside as earlier ones instead of being dropped.
  await me.page([third, fourth], { hasMore: true })
  expect([me.shown(), me.thread().earlier.length]).toEqual([['words 3', 'words 4'], 2])

  const { unwraps } = me.vault
  const { before } = me.sentOf('dm-history-req').at(-1) ?? {}
  await me.page([first], { before, hasMore: true })
  expect([before, me.shown(), me.thread().earlier]).toEqual([3, ['words 1', 'words 3', 'words 4'], []])
  // Row 1 comes out of the earlier rows with its text, so its key isn't unwrapped a second time.
  expect(me.vault.unwraps).toBe(unwraps)

  me.controller.open('kit')
  const asked = me.sentOf('dm-history-req').length
  await me.page([fourth], { hasMore: true })
  expect([me.shown(), me.sentOf('dm-history-req').length]).toEqual([['words 1', 'words 3', 'words 4'], asked])

  await me.connect()
  // Row 6 is newer than all that was held, so there may be a hole before it. Nothing is kept, and
  // the page asks for nothing older.
  await me.page([at(6)], { hasMore: true })
  expect([me.shown(), me.thread().earlier, me.sentOf('dm-history-req').length]).toEqual([['words 6'], [], asked + 1])
})

// Three pages are read per thread, so an own row on a fourth is never reached.
test.each([
  [3, 1],
  [4, 0],
])('after a restore, an own row on page %i seeds %i contacts and reaches no thread', async (pages, seeded) => {
  const me = playThreads()
  me.vault.seed = { pin: pinnedAt(ME), until: me.clock.now() + 60_000 }
  const connecting = me.connect()
  await me.hear({
    type: 'conversation-list',
    conversations: [],
    secretThreads: [{ id: 'kit', lastActivityTs: 1, unread: 0 }],
  })
  await connecting
  for (let page = 1; page <= 3; page++) {
    // Lets the pause before each page run out, so that the request is sent before it is answered.
    await me.pass(250)
    const row = page === pages ? said('mine', 'hi', { by: ME }) : { ...ROW, ts: ROW.ts - page }
    // The answer has to repeat the `before` of the request, or it isn't taken for the page read
    // aside.
    await me.page([row], { before: me.sentOf('dm-history-req').at(-1)?.before, hasMore: true })
  }
  expect([me.vault.seeded.length, me.vault.seed, me.shown()]).toEqual([seeded, null, []])
})

test('the backfill wraps what opens to the own key, repeats a limited page, and stops at an alert', async () => {
  const me = await openThread()
  // A new revision changes the identity's signature but not the head, so the backfill goes on from
  // its cursor and doesn't restart.
  const nudge = (alertsRevision: number) => {
    me.setIdentity({ ownSettled: true, alertsRevision })
    return me.pass(0)
  }
  // The ciphertext of another message under the signature of this one: it doesn't verify, so no
  // wrap is offered for it.
  const forged = { ...ROW, id: 'b', envelope: { ...ROW.envelope, ct: said('b', 'other').envelope.ct } }
  const offer = { type: 'secret-backfill-page', rows: [ROW, forged], cursor: 'next' } as const
  await nudge(1)
  await me.hear({ ...offer, rows: [...offer.rows] })
  const items = me.sentOf('secret-hk-backfill').flatMap((frame) => frame.items)
  expect(items).toMatchObject([{ messageId: 'a', hkId: HK_ID }])
  const uuid = headerOf(ROW.envelope)?.uuid ?? ''
  expect(openHkWrap(items[0]?.wrap, 'kit', uuid, 0, 'me', ME.hks[0]?.sk ?? new Uint8Array())).toHaveLength(32)

  await me.hear({
    type: 'secret-hk-backfill-result',
    refused: [{ messageId: 'a', editSeq: 0, hkId: HK_ID, reason: 'rate-limited' }],
  })
  await nudge(2)
  me.vault.alerts = [{ kind: 'keys-changed', key: 'k', at: 1 }]
  // An empty page counts as passed on, so the cursor becomes 'next'. The alert then stops the run
  // before another request.
  await me.hear({ ...offer, rows: [] })
  me.vault.alerts = []
  expect(me.sentOf('secret-backfill-page-req')).toHaveLength(2)
  await nudge(3)
  await me.hear({ type: 'secret-backfill-page', rows: [] })
  await nudge(4)
  // The rate-limited page was asked for twice without a cursor. The last page had none, so the
  // fourth nudge asks for nothing.
  expect(me.sentOf('secret-backfill-page-req').map(({ cursor }) => cursor)).toEqual([undefined, undefined, 'next'])
})
