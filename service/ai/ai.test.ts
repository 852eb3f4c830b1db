/*
 * These tests play three parties against a running service: an AI tool that holds a token, the
 * person who connected it, and the people it writes to or reads about. `withTool` sets up the
 * usual case, with Ada as the owner and Ben as her friend, while the community and company tests
 * start from scenes of their own. A tool call returns its outcome, and the tests then check what
 * the people's devices received or what the service stored. Permissions are switched on one at a
 * time, with a refused call before the last one, which shows that each is needed.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { AI_CAP, aiPermissionVersion } from '../../shared/ai.ts'
import { PERM } from '../../shared/permissions.ts'
import { blocks } from '../../shared/time/test-blocks.ts'
import { newTool, SHOWS_AI } from '../testing/ai-tool.ts'
import { answersTo, communityScene } from '../testing/community-scene.ts'
import { companyScene } from '../testing/company-scene.ts'
import { dataFolder } from '../testing/data-folder.ts'
import { DAY_MS, scene } from '../testing/scene.ts'

const EVERYTHING = 63
/**
 * A refusal is an ordinary result that the tool can read. A dead token makes the call itself fail,
 * which is why those tests expect a rejection with `UNAUTHORIZED`.
 */
const REFUSED = { outcome: 'refused' }
const UNAUTHORIZED = { code: 401 }

/** Ada has connected a tool; Ben is online. */
async function withTool(fields: Parameters<typeof newTool>[2] = {}, options: Parameters<typeof scene>[0] = {}) {
  // `fields` shape the token and `options` the scene. The helpers returned are bound to this pair:
  // `say` writes as Ada's tool, to Ben unless told otherwise, while `consent` and `answer` act as
  // Ben.
  const all = await scene(options)
  const { service, ada, ben, device } = all
  const [a, b] = [await device(ada, SHOWS_AI), await device(ben, SHOWS_AI)]
  const tool = await newTool(service, a, fields)

  async function consent() {
    b.send({ type: 'ai-permission-list-req' })
    return (await b.takeOnly('ai-permissions')).at(-1)?.permissions[0]
  }
  // Reads the permission first and sends back its state and version, so that the answer counts as
  // up to date. A test that needs an outdated answer has to build the frame itself.
  async function answer(allow: boolean, seePresence?: boolean) {
    const seen = await consent()
    const expected = { expect: seen?.state ?? '', expectAt: aiPermissionVersion(seen) }
    b.send({ type: 'ai-permission-set', fromUserId: ada.id, allow, seePresence, ...expected })
    await b.take()
  }
  const say = (body: string, to = 'Ben') => tool.call('send_dm', { to, body })
  const bodies = () => service.thread(ben.id, ada.id).map(({ body }) => body)
  return { ...all, a, b, tool, consent, answer, say, bodies }
}

test('messages are held until Allow, refused once switched off, and an outdated answer changes nothing', async () => {
  const { service, ada, ben, b, consent, answer, say, bodies } = await withTool()
  expect([await say('one'), await say('two')]).toMatchObject([{ outcome: 'held' }, { outcome: 'held' }])
  // Ben's device may learn that something waits for him, but not what it says.
  expect(JSON.stringify(await b.take())).not.toContain('two')
  const request = await consent()
  expect(request).toMatchObject({ state: 'pending', held: 2 })

  // Allowing delivers what was held, in the order it was written and marked with the name of the
  // token.
  await answer(true)
  expect(service.thread(ben.id, ada.id)).toMatchObject(
    ['one', 'two'].map((body) => ({ body, ai: { tokenName: 'Scribe' } })),
  )
  await answer(false)
  // Ben's permission is off by now, so `expect` matches. The version still comes from the pending
  // request, and that alone makes this answer outdated.
  b.send({
    type: 'ai-permission-set',
    fromUserId: ada.id,
    allow: true,
    expect: 'off',
    expectAt: aiPermissionVersion(request),
  })
  // Allowing all AIs doesn't undo the separate no that Ben gave to Ada's.
  b.send({ type: 'set-ai-allow-all', on: true })
  await b.take()
  expect(await say('three')).toMatchObject(REFUSED)
  expect(bodies()).toEqual(['one', 'two'])
})

// Each run ends the wait in one of four ways, and then Ben allows Ada's AI after all. That late
// Allow must not bring the old message back.
test.each(['declined', 'unanswered', 'revoked', 'unfriended'])('a held message is never read once %s', async (end) => {
  const { service, clock, ada, ben, a, tool, answer, say, bodies } = await withTool()
  await say('held')
  if (end === 'declined') await answer(false)
  if (end === 'unanswered') clock.advance(7 * DAY_MS)
  if (end === 'revoked') a.send({ type: 'ai-token-revoke', tokenId: tool.tokenId })
  if (end === 'unfriended') a.send({ type: 'friend-remove', userId: ben.id })
  await a.take()
  // Restores the friendship for the `unfriended` run, so that the message stays away because it
  // was dropped and not because the two are strangers.
  service.makeFriends(ada.id, ben.id)
  await answer(true)
  expect(bodies()).toEqual([])
})

test('a token does only what was ticked, and knows only the friends it was given', async () => {
  const { a, b, eve, tool, say } = await withTool()
  expect(await tool.toolNames()).toEqual(['send_dm'])
  expect(await tool.call('list_friends')).toMatchObject(REFUSED)
  // Three different reasons to refuse: a person the token wasn't given, a blank message, and
  // arguments of the wrong shape.
  expect([await say('hi', eve.handle), await say(' '), await tool.call('send_dm', { to: 1 })]).toMatchObject([
    REFUSED,
    REFUSED,
    REFUSED,
  ])

  // Eve is picked here but is no friend of Ada's, so the list stays empty and writing to her
  // fails. Ben is a friend but no longer picked, so he is out of reach as well, although the token
  // now has the other rights.
  await tool.configure({ caps: EVERYTHING, recipients: [eve.id] })
  expect(await tool.call('list_friends')).toEqual({ friends: [] })
  expect([await say('hi'), await say('hi', 'Eve')]).toMatchObject([REFUSED, REFUSED])

  // Ben tries to revoke a token that is Ada's. He is told that there is no such token, and the
  // next call shows that it still works.
  b.send({ type: 'ai-token-revoke', tokenId: tool.tokenId })
  expect(await b.takeOnly('ai-token-error')).toMatchObject([{ error: 'no-such-token' }])
  expect(await tool.call('set_status', { presence: 'busy', text: 'Sailing' })).toEqual({ outcome: 'set' })
  expect(await a.takeOnly('ai-status')).toMatchObject([{ presence: 'busy', tokenName: 'Scribe' }])
  expect((await b.takeOnly('presence')).at(-1)).toMatchObject({ status: 'busy', customStatus: { text: 'Sailing' } })
  expect(await tool.call('get_my_schedule')).toMatchObject({ work: [], events: [] })
  // The same call without dates succeeded, so it is the span of ten years that is refused.
  expect(await tool.call('get_my_schedule', { from: '2026-01-01', to: '2036-01-01' })).toMatchObject(REFUSED)
})

test('a friend is seen online only while they allow both the AI and that', async () => {
  const { ada, ben, a, b, tool, answer } = await withTool({ caps: AI_CAP.SEE_PRESENCE })
  a.send({ type: 'ai-permission-ask', toUserId: ben.id })
  expect(await a.takeOnly('ai-ask-result')).toMatchObject([{ outcome: 'asked' }])
  // Asking isn't enough: until Ben answers, the tool sees nobody. His first answer allows the AI
  // but not the sight of his presence, which gives the same empty list.
  expect(await tool.call('who_is_online')).toEqual({ friends: [] })
  await answer(true, false)
  expect(await tool.call('who_is_online')).toEqual({ friends: [] })
  b.send({ type: 'ai-permission-presence', fromUserId: ada.id, on: true })
  await b.take()
  expect(await tool.call('who_is_online')).toMatchObject({ friends: [{ name: 'Ben', status: 'online' }] })
})

// Ada picks the group for her tool, and Ben, who made the group, allows AIs in it. The test tries
// each half alone before it has both.
test('a post needs a picked place whose owner allows AIs, also when its draft is sent', async () => {
  const { service, ada, ben, a, b, tool } = await withTool({ caps: AI_CAP.POST })
  const groupId = service.createGroup(ben.id, [ada.id], 'Crew').id
  const places = [{ kind: 'group', groupId } as const]
  const post = (body: string) => tool.call('post_message', { place: `g:${groupId}`, body })
  const allow = async (on: boolean) => {
    b.send({ type: 'group-ai-set', groupId, allow: on })
    await b.take()
  }
  await allow(true)
  expect(await post('not picked')).toMatchObject(REFUSED)
  await allow(false)
  await tool.configure({ places })
  // A picked place where AIs aren't allowed is missing from the list too, so the tool isn't
  // offered what it can't use.
  expect([await post('not allowed'), await tool.call('list_places')]).toMatchObject([REFUSED, { places: [] }])
  await allow(true)
  expect(await post('posted')).toMatchObject({ outcome: 'sent' })

  await tool.configure({ places, askFirst: true })
  await post('drafted')
  const draftId = (await a.takeOnly('ai-drafts'))[0]?.drafts[0]?.id ?? ''
  // The draft belongs to Ada, so Ben's attempt to send it has no effect, as the thread at the end
  // shows.
  b.send({ type: 'ai-draft-send', draftId })
  await allow(false)
  a.send({ type: 'ai-draft-send', draftId })
  // The group's switch is checked again when the draft is sent, not just when it is written. The
  // refusal keeps the draft, so it can go out once the switch is back on.
  expect(await a.takeOnly('ai-draft-result')).toMatchObject([REFUSED])
  await allow(true)
  // Sent twice in a row, yet the thread below holds it once: a draft is used up by being sent.
  for (const _ of [1, 2]) a.send({ type: 'ai-draft-send', draftId })
  await a.take()
  expect(service.groupThread(ben.id, groupId).map(({ body }) => body)).toEqual(['posted', 'drafted'])
})

test('a post in a channel needs the manager’s switch and the person’s own right to see and post there', async () => {
  // The roles are turned round here: Ada manages the channel, and the tool belongs to Ben, so its
  // posts carry his id.
  const { service, ada, ben, device, communityId, general: channelId, everyone } = await communityScene()
  const [manager, member] = [await device(ada), await device(ben, SHOWS_AI)]
  const tool = await newTool(service, member, { caps: AI_CAP.POST })
  await tool.configure({ places: [{ kind: 'channel', communityId, channelId }] })
  const post = (body: string) => tool.call('post_message', { place: `c:${channelId}`, body })

  expect(await post('not allowed')).toMatchObject(REFUSED)
  await answersTo(manager, { type: 'channel-ai-set', communityId, channelId, allow: true })
  expect(await post('posted')).toMatchObject({ outcome: 'sent' })
  expect(await manager.takeOnly('channel-message')).toMatchObject([
    { message: { fromUserId: ben.id, body: 'posted', ai: { tokenName: 'Scribe' } } },
  ])
  // The manager's switch is still on, so these refusals come from Ben's own rights in the channel.
  // Losing the right to post hides the place from the tool's list just as losing sight of the
  // channel does.
  for (const deny of [PERM.POST, PERM.VIEW]) {
    service.setOverride(channelId, everyone.id, { deny })
    expect([await post('denied'), await tool.call('list_places')]).toMatchObject([REFUSED, { places: [] }])
  }
})

test('a token ends when it is revoked, when it expires, and with "Sign out others", which a bot survives', async () => {
  const { service, clock, ada, a, tool, hello, device } = await withTool()
  // Two more tokens of the same person, so that each way of ending is shown on one while another
  // goes on working.
  const [brief, lasting] = [await newTool(service, a, { expiry: 'day' }), await newTool(service, a)]
  a.send({ type: 'ai-token-revoke', tokenId: tool.tokenId })
  await a.take()
  await expect(tool.toolNames()).rejects.toMatchObject(UNAUTHORIZED)
  clock.advance(DAY_MS)
  await expect(brief.toolNames()).rejects.toMatchObject(UNAUTHORIZED)
  expect(await lasting.toolNames()).toEqual(['send_dm'])

  const botToken = service.createBot(ada.id, { name: 'Tide' }).token
  const laptop = await device(ada)
  // Sent from `a`, which stays signed in while the laptop is thrown out. The tool's token ends
  // along with the other devices, although it was connected from `a`.
  a.send({ type: 'session-revoke-others' })
  await a.take()
  expect(await laptop.takeOnly('rejected')).toHaveLength(1)
  await expect(lasting.toolNames()).rejects.toMatchObject(UNAUTHORIZED)
  expect((await hello(undefined, { botToken })).greeting[0]?.type).toBe('bot-ready')
})

test('a new password ends every token of that account, and nobody else’s', async () => {
  const { service, post, ada, a, b, tool } = await withTool()
  const [second, bens] = [await newTool(service, a), await newTool(service, b)]
  await post('/auth/request-reset', ada)
  const form = await (await fetch(service.mails().at(-1)?.link ?? '')).text()
  const token = /name="token" value="([^"]+)"/.exec(form)?.[1] ?? ''
  const submit = (password: string) =>
    fetch(`${service.httpUrl}/auth/reset`, { method: 'POST', body: new URLSearchParams({ token, password }) })

  // A password that is too short changes nothing, so the tokens must outlive it. The same reset
  // link is then used again with a good one.
  await submit('short')
  expect(await tool.toolNames()).toEqual(['send_dm'])
  await submit('a new one')
  for (const ended of [tool, second]) await expect(ended.toolNames()).rejects.toMatchObject(UNAUTHORIZED)
  expect(await bens.toolNames()).toEqual(['send_dm'])
})

test('the schedule holds the person’s own hours, days off and events of the days asked for', async () => {
  const { service, communityId, ada, ben, hana, at, device } = await companyScene()
  const tool = await newTool(service, await device(ada, SHOWS_AI), { caps: AI_CAP.SEE_SCHEDULE })
  // Hana's changed hours and Ben's day off are there to be left out: neither may show up in what
  // Ada's tool reads.
  const changes = [{ dayKey: '2026-01-06', blocks: blocks('10-12') }]
  await (await at(ada)).ask({ type: 'schedule-deviation-set', userId: hana.id, changes })
  service.grantLeave(communityId, ada.id, { fromDay: '2026-01-07' })
  service.grantLeave(communityId, ben.id, { fromDay: '2026-01-08' })
  const startsAt = '2026-01-06T10:00:00.000Z'
  service.createEvent(ada.id, communityId, { title: 'Sync', startsAt: Date.parse(startsAt) })
  // Made in Auckland, where these days begin on the evening before.
  for (const [title, day] of [
    ['Fair', '2026-01-08'],
    ['Clean-up', '2026-01-09'],
  ] as const) {
    // Midnight of 8 January at +13:00 is 11:00 UTC on the 7th, and that of the 9th is 11:00 UTC on
    // the 8th. By the clock, `Clean-up` would begin within the days asked for, yet it must be
    // missing below: an all-day event goes by the day it names.
    const midnight = Date.parse(`${day}T00:00+13:00`)
    const times = { startsAt: midnight, endsAt: midnight + DAY_MS, allDay: true, startDay: day, endDay: day }
    service.createEvent(ada.id, communityId, { title, ...times })
  }
  // Falls on 13 January, after the last day asked for.
  service.createEvent(ada.id, communityId, { title: 'Later', startsAt: Date.parse(startsAt) + 7 * DAY_MS })

  const days = [
    { dayKey: '2026-01-06', blocks: blocks('9-17') },
    { dayKey: '2026-01-07', blocks: [], away: 'day' },
    { dayKey: '2026-01-08', blocks: blocks('9-17') },
  ]
  const asked = { from: '2026-01-06', to: '2026-01-08' }
  expect(await tool.call('get_my_schedule', asked)).toMatchObject({
    work: [{ communityId, zone: 'Europe/Amsterdam', days }],
    events: [
      { title: 'Sync', startsAt },
      { title: 'Fair', startDay: '2026-01-08' },
    ],
  })
  const hanas = await newTool(service, await device(hana, SHOWS_AI), { caps: AI_CAP.SEE_SCHEDULE })
  // The same question with Hana's token gives her shortened Tuesday, and neither Ada's day off nor
  // the events made by Ada.
  expect(await hanas.call('get_my_schedule', asked)).toMatchObject({
    work: [{ days: ['10-12', '9-17', '9-17'].map((hours) => ({ blocks: blocks(hours) })) }],
    events: [],
  })
})

test('activity folds, lasts 30 days and holds no words; the secret is neither stored nor logged', async () => {
  const { dataDir, file } = dataFolder()
  const { clock, log, a, tool, say } = await withTool({ caps: EVERYTHING }, { dataDir })
  // Messages and look-ups take turns, so like actions are never next to each other. They still
  // fold into two entries with a count of 2.
  for (const body of ['private one', 'private two']) {
    await say(body)
    await tool.call('list_friends')
  }
  const entries = async () => {
    a.send({ type: 'ai-token-list-req', watch: true })
    return (await a.takeOnly('ai-activity')).at(-1)?.entries
  }
  const logged = await entries()
  // The newest comes first: the look-up was the last thing the tool did. The entry for the
  // messages names Ben but holds nothing of their text.
  expect(logged).toMatchObject([
    { kind: 'saw-friends', count: 2 },
    { kind: 'dm-held', target: 'Ben', count: 2 },
  ])
  expect(JSON.stringify(logged)).not.toContain('private')
  // Looks through both the stored data and the log lines for the secret in its plain form.
  expect(readFileSync(file, 'utf8') + log.join()).not.toContain(tool.secret)
  clock.advance(30 * DAY_MS)
  expect(await entries()).toEqual([])
})
