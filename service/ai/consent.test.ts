/*
 * Follows messages that an AI tool writes to Ben before he has agreed, up to the thread where they
 * do or don't arrive. While they wait, the tests change the token or let time pass; then Ben
 * answers the request or lets every friend's AI write. The devices claim to show AI, because the
 * lists of permissions and drafts are pushed only to such connections.
 */
import { expect, test } from 'vitest'
import { AI_CAP, aiPermissionVersion } from '../../shared/ai.ts'
import type { AiTokenSettings } from '../../shared/frames/index.ts'
import { newTool, SHOWS_AI } from '../testing/ai-tool.ts'
import { DAY_MS, scene } from '../testing/scene.ts'

// Each row gives its name, the settings a token gets after its message is held, and the messages
// that arrive. In the last row both do: one token still allows Ben, and the other allowed him
// until it expired.
test.each<[string, (friendId: string) => Partial<AiTokenSettings>, string[]]>([
  ['chosen friends, and not this one', () => ({ recipients: [] }), []],
  ['no messages any more', () => ({ caps: AI_CAP.SEE_FRIENDS }), []],
  ['chosen friends, and this one', (friendId) => ({ recipients: [friendId] }), ['lasting', 'expired']],
])(
  'a held message arrives only where its token may still write, or could to its end: %s',
  async (_, settings, arrived) => {
    const { service, clock, ada, ben, device } = await scene()
    const [a, b] = [await device(ada, SHOWS_AI), await device(ben, SHOWS_AI)]
    for (const [body, expiry] of [['lasting'], ['expired', 'day']] as const) {
      const tool = await newTool(service, a, { expiry })
      await tool.call('send_dm', { to: 'Ben', body })
      await tool.configure(settings(ben.id))
    }
    // Ends the token made for a day, but not the wait of the messages, which lasts seven days.
    clock.advance(DAY_MS)

    // The last list counts: an answer must carry the state and version of the request as it stands
    // now.
    const request = (await b.takeOnly('ai-permissions')).at(-1)?.permissions[0]
    const expected = { expect: 'pending', expectAt: aiPermissionVersion(request) }
    b.send({ type: 'ai-permission-set', fromUserId: ada.id, allow: true, ...expected })
    await b.take()
    expect(service.thread(ben.id, ada.id).map(({ body }) => body)).toEqual(arrived)
  },
)

test('"Ask me first" holds back what waits for a friend already, but not what its owner has sent', async () => {
  const { service, ada, ben, device } = await scene()
  const [a, b] = [await device(ada, SHOWS_AI), await device(ben, SHOWS_AI)]
  const tool = await newTool(service, a)
  const draftIds = async () => (await a.takeOnly('ai-drafts')).at(-1)?.drafts.map(({ id }) => id) ?? []
  await tool.configure({ askFirst: true })
  await tool.call('send_dm', { to: 'Ben', body: 'sent by Ada' })
  // Ben hasn't answered yet, so this message is held as well, but marked as approved by its owner.
  for (const draftId of await draftIds()) a.send({ type: 'ai-draft-send', draftId })
  await tool.configure({ askFirst: false })
  await tool.call('send_dm', { to: 'Ben', body: 'unseen by Ada' })
  a.send({
    type: 'ai-token-update',
    tokenId: tool.tokenId,
    seq: 2,
    caps: 1,
    askFirst: true,
    recipients: null,
    places: [],
  })
  // Only the message Ada hasn't seen came back as a draft. The approved one still waits for Ben.
  expect(await draftIds()).toHaveLength(1)

  b.send({ type: 'set-ai-allow-all', on: true })
  await b.take()
  expect(service.thread(ben.id, ada.id).map(({ body }) => body)).toEqual(['sent by Ada'])
})

test('who lets every friend’s AI write gets what was held, and keeps their own "no"', async () => {
  const { service, ada, ben, eve, device } = await scene()
  service.makeFriends(ben.id, eve.id)
  const [b, e] = [await device(ben, SHOWS_AI), await device(eve, SHOWS_AI)]
  const tools = [await newTool(service, await device(ada, SHOWS_AI)), await newTool(service, e)]
  for (const tool of tools) await tool.call('send_dm', { to: 'Ben', body: 'held' })
  const request = (await b.takeOnly('ai-permissions')).at(-1)?.permissions.find((each) => each.fromUserId === eve.id)
  const expected = { expect: 'pending', expectAt: aiPermissionVersion(request) }
  // The "no" has to come before the setting below, which would otherwise allow Eve's request while
  // it is pending.
  b.send({ type: 'ai-permission-set', fromUserId: eve.id, allow: false, ...expected })
  b.send({ type: 'set-ai-allow-all', on: true })
  await b.take()
  expect([ada, eve].map(({ id }) => service.thread(ben.id, id).length)).toEqual([1, 0])
})
