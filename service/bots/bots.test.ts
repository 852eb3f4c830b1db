/*
 * Drives the bot features through a running service: people and bots connect, send frames, and the
 * tests compare the frames that come back and the state that the service then holds. `withBot`
 * sets up a community with one bot installed and connected, while the portal test starts from a
 * plain scene and goes through HTTP. The steps of a test share one scene, so later expectations
 * rest on what earlier steps installed, sent or took from a queue.
 */
import { expect, test } from 'vitest'
import { parseBotInstallLink } from '../../shared/bot-link.ts'
import type { BotCommand, ClientFrame, CommandArg } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { REFUSALS } from '../communities/refusals.ts'
import { answersTo, communityScene, errorOf } from '../testing/community-scene.ts'
import { scene } from '../testing/scene.ts'
import { ANSWER_TIMEOUT_MS } from './commands.ts'

/**
 * The minimum of 2 gives the command test one value to refuse, 1, and one to accept, 6.
 */
const ROLL: BotCommand = {
  name: 'roll',
  description: 'Rolls a die',
  options: [{ name: 'sides', description: '', type: 'integer', required: true, min: 2 }],
}

async function withBot(permissions?: number) {
  const s = await communityScene()
  const { botId, token } = s.service.createBot(s.eve.id, { name: 'Dice' })
  // Without a number the field is left out altogether, so the install falls back on its own
  // default permissions.
  s.service.installBot(s.communityId, botId, permissions === undefined ? {} : { permissions })
  return { ...s, botId, bot: await s.hello(undefined, { botToken: token }) }
}

test('a bot that may only read can do nothing else, and no frame of a person is open to it', async () => {
  const { service, communityId, general: channelId, lounge, ada, device, bot } = await withBot(PERM.VIEW)
  const { id: messageId } = service.postInChannel(ada.id, channelId, 'hi')
  // Shows that the bot is connected and can read, so the refusals below come from its rights and
  // not from a dead connection.
  expect(await bot.takeOnly('channel-message')).toHaveLength(1)
  const owner = await device(ada)
  const answers = await answersTo(
    bot,
    { type: 'channel-send', channelId, body: 'spam' },
    { type: 'channel-react', communityId, channelId, messageId, emoji: '👍', add: true },
    { type: 'channel-typing', communityId, channelId, isTyping: true },
    { type: 'channel-delete-msg', communityId, channelId, messageId },
    { type: 'community-roster-req', communityId },
    { type: 'voice-join', communityId, channelId: lounge },
    { type: 'community-create', name: 'Bots only' },
    { type: 'friend-request', username: ada.handle },
    { type: 'profile-request', userId: ada.id },
  )
  // Nine frames go out and exactly two answers come back, for toMatchObject also compares the
  // length of an array. The other seven get no reply at all.
  expect(answers).toMatchObject([{ type: 'channel-rejected', reason: 'no-permission' }, { error: REFUSALS.noRight }])
  // Ada was connected before the bot sent anything, so the empty queue shows that the friend
  // request, among others, never reached her.
  expect(await owner.take()).toEqual([])
})

test('a bot hears public channels, or only those it is limited to, and only while it may read', async () => {
  const { service, communityId, general, ada, ben, botId, bot, privateChannel } = await withBot()
  const [vault, other] = [privateChannel(), service.createChannel(communityId, 'other').id]
  async function heard() {
    // Clears what earlier steps left behind, so that only the messages of this round count.
    await bot.take()
    for (const channelId of [general, vault, other]) {
      service.postInChannel(ada.id, channelId, 'hi')
      bot.send({ type: 'channel-history-req', communityId, channelId })
    }
    // A channel can be heard live or through its history. Both are gathered, so the bot counts as
    // hearing a channel if either way is open.
    const messages = (await bot.take()).flatMap((frame) => {
      if (frame.type === 'channel-history') return frame.messages
      return frame.type === 'channel-message' ? frame.message : []
    })
    // The same message may arrive both ways, hence the Set. It keeps the order of first hearing,
    // which the expectations rely on.
    return [...new Set(messages.map(({ channelId }) => channelId))]
  }
  expect(await heard()).toEqual([general, other])
  // Naming channels replaces the default reach: the private channel opens, and the public ones
  // close.
  service.installBot(communityId, botId, { channelIds: [vault] })
  expect(await heard()).toEqual([vault])
  // Ben can't see the private channel. He learns that the bot is limited, but not to which
  // channel.
  expect(service.community(ben.id, communityId).bots).toMatchObject([
    { scoped: true, channelIds: [], commandChannelIds: [] },
  ])

  // Posting without reading: the bot hears nothing but can still write. No channels are named this
  // time, and the earlier limit stays, as the checks below show: 'news' arrives in the vault,
  // while the general channel still ends with 'hi'.
  service.installBot(communityId, botId, { permissions: PERM.POST })
  expect(await heard()).toEqual([])
  await answersTo(
    bot,
    ...[general, vault].map((channelId): ClientFrame => ({ type: 'channel-send', channelId, body: 'news' })),
  )
  expect(service.channelThread(ada.id, general).at(-1)?.body).toBe('hi')
  expect(service.channelThread(ada.id, vault).at(-1)).toMatchObject({
    body: 'news',
    fromUserId: botId,
    fromKind: 'bot',
  })
})

test('a manager can’t make a bot a moderator, or send it where they can’t look', async () => {
  const { communityId, ben, botId, device, roleFor, privateChannel } = await withBot()
  // Ben holds KICK himself, so the refusal to give it to a bot can't be put down to a right that
  // he lacks.
  roleFor([ben], PERM.MANAGE_COMMUNITY | PERM.KICK)
  const manager = await device(ben)
  // A plain install. Each attempt below changes one field of it, so the error can be traced to
  // that field.
  const install = { type: 'community-bot-install', communityId, botId, permissions: PERM.VIEW } as const
  expect(await errorOf(manager, { ...install, permissions: PERM.KICK })).toBe(REFUSALS.notForBots)
  // A channel that Ben can't see gets the same answer as one that doesn't exist.
  expect(await errorOf(manager, { ...install, channelIds: [privateChannel()] })).toBe(REFUSALS.noChannel)
})

test('a bot can be mentioned, answered, found and forwarded, and gets only the names of members', async () => {
  const { service, communityId, general, ada, ben, botId, bot } = await withBot()
  const { id: messageId } = service.postInChannel(botId, general, 'six')
  const mentions = [{ userId: botId, name: 'Dice', kind: 'bot' as const }]
  expect(service.postInChannel(ben.id, general, '@Dice again', { mentions, replyToId: messageId })).toMatchObject({
    mentions,
    replyTo: { fromKind: 'bot' },
  })
  const { forwardedFrom } = service.post(ben.id, ada.id, '', { forwardOf: { ref: `chan:${general}`, messageId } })
  // Unlike toMatchObject, toEqual fails on extra fields, so the forwarded copy is shown to carry
  // these names and kinds and nothing more.
  expect(forwardedFrom).toEqual({ authorName: 'Dice', authorKind: 'bot', sourceKind: 'channel', sourceName: 'general' })
  await bot.take()
  bot.send({ type: 'community-roster-req', communityId })
  const [roster] = await bot.takeOnly('community-roster')
  // Exact again: any further field about a member in the bot's roster would fail here.
  expect(roster?.members[0]).toEqual({ userId: ada.id, displayName: 'Ada', roleIds: [], status: 'offline' })
})

test('a command is checked, answered once, privately or for all, or times out', async () => {
  const {
    service,
    communityId,
    general: channelId,
    everyone,
    ben,
    cy,
    eve,
    botId,
    bot,
    hello,
    device,
    clock,
  } = await withBot()
  // A second bot, connected but not the one asked, which later tries to answer in its place.
  const rival = service.createBot(eve.id, { name: 'Cards' })
  const rivalBot = await hello(undefined, { botToken: rival.token })
  const [asker, other] = [await device(ben), await device(cy)]
  // A refused run has no interactionId. The default keeps the field a string for the callers that
  // read it.
  async function run(options: CommandArg[] = [{ name: 'sides', value: 6 }]) {
    asker.send({ type: 'command-invoke', nonce: 'n', communityId, channelId, botId, command: 'roll', options })
    return { interactionId: '', ...(await asker.takeOnly('command-invoke-result'))[0] }
  }
  expect(await run()).toMatchObject({ error: 'unknown-command' })
  // The second name has a capital and a space, so it fails the name pattern and is dropped, while
  // ROLL is kept. The bot's list isn't refused as a whole.
  await answersTo(bot, { type: 'commands-set', commands: [ROLL, { name: 'No good', description: '' }] })
  expect(await other.take()).toMatchObject([
    { community: { bots: [{ online: true, commands: [ROLL], commandChannelIds: [channelId] }] } },
  ])
  expect(await run([{ name: 'sides', value: 1 }])).toMatchObject({
    error: 'invalid-options',
    detail: 'sides must be at least 2',
  })

  const { interactionId } = await run()
  expect(await bot.take()).toMatchObject([{ type: 'command-invoked', interactionId, userId: ben.id }])
  const whisper: ClientFrame = { type: 'command-reply', interactionId, body: 'four', private: true }
  // The rival learns only that there is nothing for it to answer, though the interaction is still
  // open.
  expect(await answersTo(rivalBot, whisper)).toMatchObject([{ type: 'channel-rejected', reason: 'not-found' }])
  // Sent twice, rejected once: the first reply goes through without an answer and ends the wait,
  // so the second finds nothing.
  expect(await answersTo(bot, whisper, whisper)).toMatchObject([{ type: 'channel-rejected' }])
  expect(await asker.take()).toMatchObject([
    { type: 'command-private-reply', message: { body: 'four', communityId, channelId } },
  ])
  // Neither the other member nor the stored thread gets the private reply.
  expect([await other.take(), service.channelThread(ben.id, channelId)]).toEqual([[], []])

  await answersTo(bot, { type: 'command-reply', interactionId: (await run()).interactionId, body: 'five' })
  expect(await other.take()).toMatchObject([
    { message: { fromKind: 'bot', interaction: { userId: ben.id, command: 'roll' } } },
  ])

  const unanswered = await run()
  // Moves the service's clock, so the timeout fires without a real wait of fifteen seconds.
  clock.advance(ANSWER_TIMEOUT_MS)
  expect(await asker.take()).toMatchObject([{ type: 'command-timeout', interactionId: unanswered.interactionId }])
  // Three accepted runs leave one entry, because a repeated command replaces its older entry. The
  // refused runs weren't noted.
  expect(await answersTo(asker, { type: 'command-recents-req', communityId, channelId })).toMatchObject([
    { recents: [{ botId, command: 'roll' }] },
  ])

  await bot.close()
  // The service notices the closed connection a little later, so the test waits for that before it
  // runs the command.
  await expect.poll(() => service.community(ben.id, communityId).bots?.[0]?.online).toBe(false)
  expect(await run()).toMatchObject({ error: 'bot-offline' })
  // From here the obstacles pile up, and each new one is tested earlier in `check` than the last.
  // The bot is still offline, yet its missing right is reported first, and then Ben's own.
  service.installBot(communityId, botId, { permissions: PERM.VIEW })
  expect(await run()).toMatchObject({ error: 'bot-unavailable' })
  service.setOverride(channelId, everyone.id, { deny: PERM.POST })
  expect(await run()).toMatchObject({ error: 'forbidden' })
})

test('the portal opens once for each address, and changes only its visitor’s bots', async () => {
  const { service, ada, eve, device, hello, post } = await scene()
  const owner = await device(ada)
  async function visit(token: string) {
    const { url } = (await post('/auth/portal/new', { token })).body
    // The page carries the pass in a form field, and the forms sent below must return it.
    const pass = /name="pass" value="([^"]+)"/.exec(await (await fetch(url)).text())?.[1] ?? ''
    // The address works for one visit only. The pass from that visit goes on working for several
    // forms.
    expect((await fetch(url)).status).toBe(401)
    return async (path: string, fields: Record<string, string>) => {
      const body = new URLSearchParams({ pass, ...fields })
      return (await fetch(`${service.httpUrl}/developer/${path}`, { method: 'POST', body })).text()
    }
  }
  // Gives undefined for a page without a token, which is how refused requests are told apart
  // below.
  const tokenIn = (html: string) => /<code>(.+?)<\/code>/.exec(html)?.[1]
  const connect = (html: string) => hello(undefined, { botToken: tokenIn(html) })
  const [submit, submitAsEve] = [await visit(owner.token), await visit(service.signIn(eve.id).token)]

  const created = await submit('create', { name: '<b>Dice' })
  const botId = parseBotInstallLink(/href="(palvorin:[^"]+)"/.exec(created)?.[1] ?? '')?.botId ?? ''
  expect(created).not.toContain('<b>')
  expect(await owner.take()).toMatchObject([{ type: 'bot-upsert', bot: { id: botId } }])
  const bot = await connect(created)
  expect(bot.greeting[0]).toEqual({ type: 'bot-ready', botId })

  // Eve has a valid pass of her own and knows the bot's id, but the bot isn't hers.
  expect(tokenIn(await submitAsEve('new-token', { botId }))).toBeUndefined()
  const renewed = await submit('new-token', { botId })
  await bot.closed
  // The page from creation still shows the old token, which no longer logs in once it is renewed.
  expect((await connect(created)).greeting).toEqual([{ type: 'auth-failed', reason: 'invalid' }])
  const { id: communityId } = service.createCommunity(eve.id)
  // Gives the bot a community to be removed from when it is deleted.
  service.installBot(communityId, botId)
  const again = await connect(renewed)
  await submit('delete', { botId })
  await again.closed
  expect(await owner.takeOnly('bot-removed')).toEqual([{ type: 'bot-removed', botId }])

  service.revoke(ada.id)
  // Once Ada is revoked, the pass that she got earlier creates nothing more.
  expect(tokenIn(await submit('create', { name: 'Late' }))).toBeUndefined()
})
