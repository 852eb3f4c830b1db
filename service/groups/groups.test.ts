/*
 * Runs groups through a test service with several connected clients, and compares the frames that
 * each of them receives. Most tests start from the same three-member group, act through a client
 * or directly on the service, and then take what arrived. Taking also empties a client's inbox, so
 * the order of the take calls decides which frames an expectation sees. The tests cover creation,
 * messages, membership, outsiders, blocks and closed conversations.
 */
import { expect, test } from 'vitest'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { scene } from '../testing/scene.ts'

/** Ada owns a group with Ben and Cy, who aren't each other's friends. Eve is outside, and Ben's friend. */
async function trio() {
  const world = await scene()
  const { service, ada, ben, eve, device } = world
  const cy = service.createAccount('Cy')
  service.makeFriends(ada.id, cy.id)
  service.makeFriends(ben.id, eve.id)
  const groupId = service.createGroup(ada.id, [ben.id, cy.id], 'Trio').id
  const [a, b, c, e] = [await device(ada), await device(ben), await device(cy), await device(eve)]
  // Empties what the three members have received while the scene was set up, so that a test's
  // first take holds only what the test caused.
  for (const client of [a, b, c]) await client.take()
  return { ...world, cy, groupId, a, b, c, e }
}

test('a group is made of friends only, reaches them at once, and is listed at every sign-in', async () => {
  const { ada, ben, eve, device } = await scene()
  const [a, b] = [await device(ada), await device(ben)]
  // Four requests that must fail: no one at all, only Ada herself, a friend together with a
  // stranger, and an unknown id. One stranger is enough to refuse the whole list.
  for (const memberIds of [[], [ada.id], [ben.id, eve.id], ['nobody']]) a.send({ type: 'group-create', memberIds })
  expect(await a.takeOnly('group-error')).toHaveLength(4)

  // Ben is named twice and must be listed once. The name loses its leading space and is cut from
  // 70 letters to 64.
  a.send({ type: 'group-create', memberIds: [ben.id, ben.id], name: ` ${'n'.repeat(70)}` })
  await a.take()
  const members = [
    { userId: ada.id, role: 'owner', status: 'online' },
    { userId: ben.id, role: 'member' },
  ]
  const group = { name: 'n'.repeat(64), ownerId: ada.id, members }
  expect(await b.takeOnly('group-upsert')).toMatchObject([{ group }])
  // A new sign-in gets the group list and then the conversation list as the last two frames of its
  // greeting.
  expect((await device(ben)).greeting.slice(-2)).toMatchObject([
    { groups: [group] },
    { conversations: [{ kind: 'group', unread: 0 }] },
  ])
})

test('every member gets the same message, edit, reaction, pin and receipt; a repeated send counts once', async () => {
  const { a, b, c, ada, ben, groupId } = await trio()
  // Both sends carry the same nonce, so the second is answered with the first message again and
  // "again" is never stored.
  for (const body of ['hi', 'again']) a.send({ type: 'group-send', groupId, body, clientNonce: 'g1' })
  const [echo, repeat] = await a.takeOnly('group-message')
  expect(repeat).toEqual(echo)
  const { id: messageId = '', ts = 0 } = echo?.message ?? {}
  a.send({ type: 'group-edit', groupId, messageId, newBody: 'hello' })
  // Ada's frames have to be handled before Ben's, which come over another connection; otherwise
  // the order expected below wouldn't be certain.
  await a.take()
  b.send({ type: 'group-typing', groupId, isTyping: true })
  b.send({ type: 'group-react', groupId, messageId, emoji: '👍', add: true })
  b.send({ type: 'group-pin', groupId, messageId, pinned: true })
  b.send({ type: 'group-read', groupId, upToTs: ts })
  // Ben tries to delete a message that Ada wrote. Nothing in Cy's frames below tells of a
  // deletion, and the history still holds the message.
  b.send({ type: 'group-delete', groupId, messageId })
  await b.take()

  c.send({ type: 'group-history-req', groupId })
  // The list must match in length too, so a second group-message from the repeated send would fail
  // here.
  expect(await c.take()).toMatchObject([
    { type: 'group-message', message: { groupId, fromUserId: ada.id, body: 'hi' } },
    { type: 'group-edited', groupId, body: 'hello' },
    { type: 'group-typing', groupId, fromUserId: ben.id },
    { type: 'group-reaction', groupId, userId: ben.id },
    { type: 'group-pinned', groupId, pinned: true },
    { type: 'group-receipt', groupId, userId: ben.id, upToTs: ts },
    { messages: [{ body: 'hello', pinnedBy: ben.id }], reads: [{ userId: ben.id, upToTs: ts }] },
  ])
})

test('a newcomer has nothing unread and has seen nothing; the longest-standing member follows the owner', async () => {
  const { a, b, c, e, ada, ben, cy, eve, service, groupId } = await trio()
  // Posted before Eve joins: it must not count as unread for her, although she may read it.
  const { ts } = service.postInGroup(ada.id, groupId, 'before')
  // Cy is a member but not Eve's friend, so he can't add her. Ben is her friend and can, without
  // being the owner.
  c.send({ type: 'group-add-member', groupId, userId: eve.id })
  expect(await c.takeOnly('group-error')).toHaveLength(1)
  b.send({ type: 'group-add-member', groupId, userId: eve.id })
  await b.take()
  expect(await e.take()).toMatchObject([{ group: { id: groupId } }, { conversations: [{ id: groupId, unread: 0 }] }])
  e.send({ type: 'group-read', groupId, upToTs: ts })
  await e.take()
  // Exactly one receipt from Eve is expected, the one for her own group-read. Joining by itself
  // must not have told the others that she had seen anything.
  expect(await a.takeOnly('group-receipt')).toMatchObject([{ userId: eve.id }])

  // Ben isn't the owner yet, so this is refused, and aiPosts is still false when he takes over
  // below.
  b.send({ type: 'group-ai-set', groupId, allow: true })
  expect(await b.takeOnly('group-error')).toHaveLength(1)
  a.send({ type: 'group-leave', groupId })
  expect(await a.take()).toEqual([{ type: 'group-removed', groupId }])
  const members = [{ userId: ben.id, role: 'owner' }, { userId: cy.id }, { userId: eve.id }]
  // The members stood as Ada, Ben, Cy, Eve. With Ada gone Ben is first, so he becomes the owner,
  // and the others keep their order.
  expect((await c.takeOnly('group-upsert')).at(-1)?.group).toMatchObject({ ownerId: ben.id, members, aiPosts: false })

  // The last of these three to leave takes the group and its thread along, so nothing is left to
  // read afterwards.
  for (const client of [b, c, e]) {
    client.send({ type: 'group-leave', groupId })
    await client.take()
  }
  expect(service.groupThread(ben.id, groupId)).toEqual([])
})

test.each(['an outsider', 'a former member'])('%s reads and changes nothing of a group', async (who) => {
  const { a, b, e, ada, ben, eve, service, groupId } = await trio()
  // With this friendship Eve may write to Ada directly, just as Ben may, so the dm-send below
  // can't fail merely for want of one.
  service.makeFriends(ada.id, eve.id)
  const { id: messageId } = service.postInGroup(ben.id, groupId, 'secret')
  const attacker = who === 'an outsider' ? e : b
  // Ends Ben's membership. For Eve, who has none, it does nothing, so one line serves both cases.
  attacker.send({ type: 'group-leave', groupId })
  await attacker.take()
  await a.take()

  const source = { ref: `group:${groupId}`, messageId }
  // Each frame names the real group or message, so a refusal can't come from a wrong id. One edit
  // goes through the direct-message frame, to show that the other chat kind doesn't open a way in.
  const attacks: ClientFrame[] = [
    { type: 'group-send', groupId, body: 'hi' },
    { type: 'group-edit', groupId, messageId, newBody: 'changed' },
    { type: 'dm-edit', messageId, newBody: 'changed' },
    { type: 'group-delete', groupId, messageId },
    { type: 'group-react', groupId, messageId, emoji: '👎', add: true },
    { type: 'group-pin', groupId, messageId, pinned: true },
    { type: 'group-pins-req', groupId },
    { type: 'group-history-req', groupId },
    { type: 'group-read', groupId, upToTs: 8e15 },
    { type: 'group-typing', groupId, isTyping: true },
    { type: 'group-add-member', groupId, userId: eve.id },
    { type: 'group-ai-set', groupId, allow: true },
    { type: 'message-full-req', ...source },
    { type: 'dm-send', toUserId: ada.id, body: 'x', forwardOf: source },
    { type: 'message-search-req', query: 'secr' },
  ]
  for (const frame of attacks) attacker.send(frame)
  const answers = await attacker.take()
  expect(answers[0]).toMatchObject({ type: 'group-rejected', reason: 'not-member' })
  // Only the first answer is checked for its exact reason. The others may differ, but none may
  // carry the message's text or the group's name.
  expect(JSON.stringify(answers)).not.toMatch(/secret|Trio/)
  // Ada is in the group and a friend of the sender, so she'd hear of any change, and of the
  // forwarded message had it gone through.
  expect(await a.take()).toEqual([])
})

test('a blocked member’s mentions don’t count, and a deleted unread message is counted off', async () => {
  const { b, c, ada, ben, cy, service, groupId } = await trio()
  const mentions = [{ userId: ben.id, name: 'Ben' }]
  service.postInGroup(ada.id, groupId, '@Ben', { mentions })
  const { id: messageId } = service.postInGroup(cy.id, groupId, '@Ben', { mentions })
  b.send({ type: 'block-user', userId: cy.id })
  // Both messages count as unread, but of the two mentions only Ada's is left, as Ben has blocked
  // Cy.
  expect(await b.takeOnly('conversation-list')).toMatchObject([{ conversations: [{ unread: 2, mentionUnread: 1 }] }])
  c.send({ type: 'group-delete', groupId, messageId })
  await c.take()
  // Removing Cy's unread message brings the count from 2 to 1 without Ben having read anything.
  expect(await b.takeOnly('read-elsewhere')).toMatchObject([{ kind: 'group', id: groupId, unread: 1 }])
})

test('members see each other’s presence, name and profile, until one blocks the other', async () => {
  const { b, c, ada, ben, cy, service } = await trio()
  c.send({ type: 'set-presence', status: 'busy' })
  c.send({ type: 'profile-update', displayName: 'Cyril' })
  await c.take()
  b.send({ type: 'profile-request', userId: cy.id })
  // Ben and Cy aren't friends, so the shared group alone lets Ben see all this. The empty objects
  // stand for members whose details don't matter here.
  expect(await b.take()).toMatchObject([
    { type: 'presence', userId: cy.id, status: 'busy' },
    { group: { members: [{}, {}, { displayName: 'Cyril' }] } },
    { profile: { status: 'busy', mutuals: [{ userId: ada.id }], formerHandles: [{}] } },
  ])

  c.send({ type: 'block-user', userId: ben.id })
  c.send({ type: 'set-presence', status: 'away' })
  await c.take()
  b.send({ type: 'profile-request', userId: cy.id })
  // One frame only: the profile request gets no answer after the block, and the group shows Cy as
  // offline to Ben.
  expect(await b.take()).toMatchObject([{ group: { members: [{}, {}, { status: 'offline' }] } }])
  // The same member at the same moment, as Ada sees him: the block changes the view of the blocked
  // pair, not the stored presence.
  expect(service.groups(ada.id)[0]?.members[2]?.status).toBe('away')
})

test('a closed group returns with the next message, not for those that were unread', async () => {
  const { b, ada, ben, service, groupId } = await trio()
  service.postInGroup(ada.id, groupId, 'unread')
  b.send({ type: 'conversation-hide', convoId: groupId, hidden: true })
  await b.take()
  // The unread message was there before the conversation was hidden, so it doesn't bring it back.
  // The next one does.
  expect(service.conversations(ben.id)).toEqual([])
  service.postInGroup(ada.id, groupId, 'back')
  expect(service.conversations(ben.id)).toMatchObject([{ id: groupId, lastMessage: { body: 'back' } }])
})
