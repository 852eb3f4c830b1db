/*
 * Posts a long direct message, a group message and sixty fillers, then checks over Ada's
 * connection which of them a query finds.
 */
import { expect, test } from 'vitest'
import { scene } from '../testing/scene.ts'

test('search finds words in full texts of every kind, newest first, literally and in any case', async () => {
  const { service, ada, ben, eve, device, clock } = await scene()
  const groupId = service.createGroup(eve.id, [ada.id]).id
  const long = service.post(ben.id, ada.id, `${'x'.repeat(9000)} ÉTÉ (1+1)`)
  clock.advance(1)
  const inGroup = service.postInGroup(eve.id, groupId, 'un été')
  // Sixty exceed the fifty hits of one answer, so 'message' comes back truncated.
  service.postMany(ben.id, ada.id, 60)
  const a = await device(ada)
  const found = async (query: string) => {
    a.send({ type: 'message-search-req', query })
    return (await a.takeOnly('message-search-result'))[0]
  }

  expect(await found(' Été')).toMatchObject({
    query: ' Été',
    truncated: false,
    hits: [
      { conv: `group:${groupId}`, messageId: inGroup.id, fromId: eve.id },
      { conv: `dm:${ben.id}`, messageId: long.id, body: expect.stringContaining('ÉTÉ') },
    ],
  })
  expect((await found('(1+'))?.hits).toHaveLength(1)
  // The first and last would match as patterns but not as plain text; 'x' does occur, but is too
  // short a query.
  for (const query of ['.*', 'x', '\\[']) expect((await found(query))?.hits).toEqual([])
  expect(await found('message')).toMatchObject({ truncated: true, hits: { length: 50 } })

  a.send({ type: 'block-user', userId: eve.id })
  // Without the friendship, Ben's conversation is no longer searched.
  a.send({ type: 'friend-remove', userId: ben.id })
  expect((await found('été'))?.hits).toEqual([])
})
