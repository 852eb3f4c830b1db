/*
 * Drives text and voice channels through a running service: each test builds a community scene,
 * connects clients with `device`, sends frames as they would, and compares the frames that come
 * back with what the service then holds. Taking frames from a client removes them, so an exact
 * match covers only what arrived since the last take. Time moves only when a test advances the
 * clock, which makes counts and cut-off times exact.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS } from '../../shared/days.ts'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { answersTo, communityScene, errorOf } from '../testing/community-scene.ts'
import { REFUSALS } from './refusals.ts'

test('a mention is stored once, counted in the list, and read on all devices', async () => {
  const { service, communityId, general: channelId, ada, ben, eve, device } = await communityScene()
  const author = await device(ada)
  const mentions = [{ userId: ben.id, name: 'Ben' }]
  // Sent twice under one `clientNonce`, as a client does when it repeats a message. Both sends are
  // answered with the message, and the unread count of 1 further down shows that only one was
  // stored.
  const send: ClientFrame = { type: 'channel-send', channelId, body: '@Ben', mentions, clientNonce: 'c1' }
  const echo = { message: { communityId, channelId, clientNonce: 'c1' } }
  expect(await answersTo(author, send, send)).toMatchObject([echo, echo])
  const upToTs = service.channelThread(ben.id, channelId)[0]?.ts ?? 0

  // Both devices connect after the message was sent, so the count has to come from the greeting
  // and not from a pushed frame.
  const [laptop, phone] = [await device(ben), await device(ben)]
  const list = phone.greeting.find((frame) => frame.type === 'community-list')
  expect(list?.communities[0]?.channels[0]).toMatchObject({ unread: 1, mentionUnread: 1 })
  // Empties the author's frames, so that the later match sees the receipt alone.
  await author.take()
  await answersTo(laptop, { type: 'channel-read', communityId, channelId, upToTs })
  expect(await phone.take()).toEqual([
    { type: 'read-elsewhere', kind: 'channel', id: channelId, communityId, upToTs, unread: 0, mentionUnread: 0 },
  ])
  expect(await author.take()).toMatchObject([{ type: 'channel-receipt', userId: ben.id, upToTs }])

  // Eve joins after the message: it doesn't count as unread for her, yet her search finds it.
  service.addMember(communityId, eve.id)
  expect(service.communities(eve.id)[0]?.channels[0]?.unread).toBe(0)
  expect(await answersTo(await device(eve), { type: 'message-search-req', query: 'ben' })).toMatchObject([
    { hits: [{ conv: `chan:${channelId}`, communityId }] },
  ])
})

test('pinning and deleting others’ words need MANAGE_MESSAGES in that channel; nobody edits them', async () => {
  const { service, communityId, general: channelId, lounge, ben, cy, device, roleFor } = await communityScene()
  const on = { communityId, channelId, messageId: service.postInChannel(cy.id, channelId, 'mine').id }
  const member = await device(ben)
  const moderate = async () => {
    const answers = await answersTo(
      member,
      { type: 'channel-edit', ...on, newBody: 'not mine' },
      { type: 'channel-pin', ...on, pinned: true },
      { type: 'channel-delete-msg', ...on },
    )
    return answers.map(({ type }) => type)
  }
  // Three frames, one answer: without the right, the pin and the deletion bring no frame back.
  expect(await moderate()).toEqual(['message-edit-rejected'])
  service.setOverride(channelId, roleFor([ben]), { allow: PERM.MANAGE_MESSAGES })
  expect(await moderate()).toEqual(['message-edit-rejected', 'channel-pinned', 'channel-deleted', 'read-elsewhere'])
  // `seatHolding` gives a seat in text channels only, so a message to a voice channel is rejected.
  expect(await answersTo(member, { type: 'channel-send', channelId: lounge, body: 'hi' })).toMatchObject([
    { type: 'channel-rejected' },
  ])
})

test('a shorter history deletes at once, then by the hour, and also while nobody was connected', async () => {
  const { service, communityId, general: channelId, ada, ben, device, clock } = await communityScene()
  // Leaves messages that are exactly three, two and one days old.
  for (const body of ['three days', 'two days', 'one day']) {
    service.postInChannel(ada.id, channelId, body)
    clock.advance(DAY_MS)
  }
  const bodies = () => service.channelThread(ada.id, channelId).map(({ body }) => body)
  const member = await device(ben)
  // The cut lies exactly at the second message, which survives it, so two stay unread. An hour
  // later that message is past the cut and one is left.
  service.updateCommunity(communityId, { channelRetentionDays: 2 })
  expect(await member.takeOnly('channel-pruned')).toMatchObject([
    { channelId, before: clock.now() - 2 * DAY_MS, unread: 2 },
  ])
  clock.advance(HOUR_MS)
  expect(await member.takeOnly('channel-pruned')).toMatchObject([{ unread: 1 }])

  service.faults.drop()
  // The last message is now two days and an hour old, but stays stored while nobody is connected.
  // Ada's connection prunes it before her own frame switches the limit off.
  clock.advance(DAY_MS)
  expect(bodies()).toEqual(['one day'])
  await answersTo(await device(ada), { type: 'community-update', communityId, channelRetentionDays: 0 })
  expect(bodies()).toEqual([])
  // A limit of 0 is kept as no limit at all, so the property is gone.
  expect(service.community(ben.id, communityId)).not.toHaveProperty('channelRetentionDays')
})

test('the first into a voice channel needs START_CALL, the next JOIN_CALL; a place ends with its connection or right', async () => {
  const { service, communityId, lounge: channelId, everyone, ada, ben, cy, device, roleFor } = await communityScene()
  // Ada owns the community, so this denial doesn't bind her and she can open the call that Ben may
  // only join.
  service.setOverride(channelId, everyone.id, { deny: PERM.START_CALL })
  service.setOverride(channelId, roleFor([cy]), { deny: PERM.JOIN_CALL })
  const join: ClientFrame = { type: 'voice-join', communityId, channelId }
  const [owner, member] = [await device(ada), await device(ben)]
  expect(await errorOf(member, join)).toBe(REFUSALS.noRight)
  await answersTo(owner, join)
  expect(await answersTo(member, join)).toMatchObject([{ type: 'voice-state', participantIds: [ada.id, ben.id] }])

  const watcher = await device(cy)
  const types = watcher.greeting.map(({ type }) => type)
  // `COMMUNITY_DOMAINS` sets this order: the list of communities comes first, and who is in voice
  // directly after it.
  expect(types.indexOf('voice-state')).toBe(types.indexOf('community-list') + 1)
  expect(await errorOf(watcher, join)).toBe(REFUSALS.noRight)
  // Ada loses her place with her connection and Ben his with the ban, which gives one
  // `voice-state` for each, in that order.
  service.faults.drop(ada.id)
  service.ban(communityId, ben.id)
  expect(await watcher.takeOnly('voice-state')).toMatchObject([{ participantIds: [ben.id] }, { participantIds: [] }])
})
