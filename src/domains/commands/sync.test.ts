import { expect, test, vi } from 'vitest'
import { type ClientFrame, parseFrame, type ServerFrame } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { createBotSync } from './bots.ts'
import { createCommandSync, RESULT_TIMEOUT_MS } from './commands.ts'
import { COMMAND_STATUS_LINGER_MS } from './statuses.ts'

const ROLL = { communityId: 'yard', channelId: 'talk', botId: 'dice', botName: 'Dicer', command: 'roll', options: [] }

function play(isLive = true) {
  const clock = manualClock()
  const sent: ClientFrame[] = []
  const sync = createCommandSync(
    () => ({ send: (frame) => sent.push(frame) > 0, awaitLive: async () => isLive }),
    clock,
  )
  async function invoke(command = 'roll') {
    const outcome = sync.actions.invokeCommand({ ...ROLL, command })
    await Promise.resolve()
    const { nonce } = Object(sent.at(-1))
    const answer = (fields: object) => {
      sync.handle({ type: 'command-invoke-result', nonce, ...fields })
      return outcome
    }
    return { outcome, answer }
  }
  return { clock, sent, sync, invoke, status: () => sync.state.get().commandStatus.talk?.text }
}

test('an accepted command clears only its own status, and its timeout names the bot once', async () => {
  const { sync, invoke, status } = play()
  const first = await invoke()
  await invoke('flip')
  expect(await first.answer({ interactionId: 'i1' })).toBe('accepted')
  expect(status()).toBe('Sending /flip to Dicer (bot)…')

  const timeout = { type: 'command-timeout', interactionId: 'i1', channelId: 'talk', command: 'other' } as const
  sync.handle(timeout)
  expect(status()).toBe("Dicer (bot) didn't respond to /roll in time.")
  sync.handle(timeout)
  expect(status()).toBe("The bot (bot) didn't respond to /other in time.")
})

test('a refusal clears itself, but not a newer status; silence is no success', async () => {
  const { clock, invoke, status } = play()
  expect(await (await invoke()).answer({ error: 'invalid-options', detail: 'sides is required' })).toBe('failed')
  expect(status()).toBe('/roll: sides is required')
  const { outcome } = await invoke()
  clock.advance(COMMAND_STATUS_LINGER_MS)
  expect(status()).toContain('Sending')
  clock.advance(RESULT_TIMEOUT_MS - COMMAND_STATUS_LINGER_MS)
  expect([await outcome, status()]).toEqual(['failed', "The server didn't answer. /roll may not have gone through."])
  clock.advance(COMMAND_STATUS_LINGER_MS)
  expect(status()).toBeUndefined()
})

test('offline, nothing is queued', async () => {
  const { sent, invoke, status } = play(false)
  expect([await (await invoke()).outcome, status(), sent]).toEqual([
    'offline',
    "You're offline, so /roll wasn't sent.",
    [],
  ])
})

test('after a reset, a waiting command leaves nothing behind', async () => {
  const { clock, sync, invoke, status } = play()
  const { outcome } = await invoke()
  sync.reset()
  expect([await outcome, status(), clock.pendingTimers()]).toEqual(['failed', undefined, 0])
})

test('private replies: the newest 50, each once, until their channel is gone', () => {
  const { sync } = play()
  const reply = (communityId: string, channelId: string, ts: number) =>
    sync.handle({
      type: 'command-private-reply',
      message: { id: `m${ts}`, fromUserId: 'dice', body: '', communityId, channelId, ts },
    })
  const held = () => sync.state.get().privateReplies
  for (let ts = 51; ts > 0; ts--) reply('yard', 'talk', ts)
  reply('yard', 'talk', 51)
  reply('yard', 'gone', 60)
  reply('club', 'bar', 61)
  expect(held().talk?.map(({ ts }) => ts)).toEqual(Array.from({ length: 50 }, (_, at) => at + 2))

  const community = { id: 'yard', name: 'Yard', ownerId: 'ada', channels: [{ id: 'talk', name: 'talk', kind: 'text' }] }
  const upsert = parseFrame(JSON.stringify({ type: 'community-upsert', community }))
  if (upsert) sync.handle(upsert)
  expect(Object.keys(held())).toEqual(['talk', 'bar'])
  sync.handle({ type: 'community-removed', communityId: 'club' })
  expect(Object.keys(held())).toEqual(['talk'])
  sync.handle({ type: 'community-list', communities: [] })
  expect(held()).toEqual({})
})

test('the list of bots follows changes once it is there, and is asked again only while it is wanted', () => {
  const send = vi.fn(() => true)
  const sync = createBotSync(() => ({ send }))
  const bot = (id: string, name = id) => ({ id, name })
  const authOk: ServerFrame = Object({ type: 'auth-ok' })
  sync.handle({ type: 'bot-upsert', bot: bot('a') })
  expect(sync.state.get().bots).toBeNull()

  sync.actions.requestBots()
  sync.handle(authOk)
  sync.actions.releaseBots()
  sync.handle(authOk)
  expect(send).toHaveBeenCalledTimes(2)

  sync.handle({ type: 'bot-list', bots: [bot('a'), bot('b')] })
  for (const changed of [bot('c'), bot('a', 'renamed')]) sync.handle({ type: 'bot-upsert', bot: changed })
  sync.handle({ type: 'bot-removed', botId: 'b' })
  expect(sync.state.get().bots).toEqual([bot('a', 'renamed'), bot('c')])
})
