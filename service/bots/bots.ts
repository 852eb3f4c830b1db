// A person's bots, and the connections of those bots. A bot can send only the frames that a domain lists in `forBots`.

import { randomUUID } from 'node:crypto'
import { accountOf, handleOf } from '../accounts/accounts.ts'
import { presentIn } from '../communities/access.ts'
import { changeCommunity } from '../communities/changes.ts'
import { installs, installsOf, keyIn } from '../communities/records.ts'
import { id, text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on, onAnySocket } from '../core/domain.ts'
import { admit, type Caller, callersOf, type Peer, sendTo } from '../core/peers.ts'
import { hashToken, newToken } from '../core/secrets.ts'
import { removePicture } from '../pictures/uploads.ts'
import { updateRow } from '../store/table.ts'
import { type Bot, bots, botsOf, ownBotRecord } from './records.ts'

export interface BotLogin {
  botId: string
  /** Only its hash is kept. */
  token: string
}

const tellOwner = (ctx: Context, bot: Bot) => sendTo(ctx, bot.ownerId, { type: 'bot-upsert', bot: ownBotRecord(bot) })

function disconnect(ctx: Context, botId: string) {
  // A bot may have several connections, so the loop goes through them all. Peers that haven't
  // logged in have no caller and are passed over.
  for (const peer of ctx.peers) if (peer.caller?.userId === botId) peer.close()
}

export function addBot(ctx: Context, fields: Pick<Bot, 'ownerId' | 'name' | 'description' | 'commands'>): BotLogin {
  const token = newToken()
  const bot = { ...fields, id: randomUUID(), tokenHash: hashToken(token), createdAt: ctx.clock.now() }
  bots(ctx).set(bot.id, bot)
  tellOwner(ctx, bot)
  // The plain token leaves through this return value and can't be read back from the stored row.
  return { botId: bot.id, token }
}

export function replaceToken(ctx: Context, botId: string): BotLogin {
  const token = newToken()
  // The hash changes before the connections close, so a bot that reconnects at once with the old
  // token is turned down.
  updateRow(bots(ctx), botId, { tokenHash: hashToken(token) })
  disconnect(ctx, botId)
  return { botId, token }
}

/** Its messages stay. */
export function deleteBot(ctx: Context, { id: botId, ownerId, avatarUrl }: Bot): void {
  removePicture(ctx, avatarUrl)
  disconnect(ctx, botId)
  for (const { communityId } of installsOf(ctx, botId)) {
    changeCommunity(ctx, communityId, () => installs(ctx).delete(keyIn(communityId, botId)))
  }
  // The row goes after its installs, so at no step does an install point to a bot that is gone.
  // The owner's id comes from the argument, so they can still be told afterwards.
  bots(ctx).delete(botId)
  sendTo(ctx, ownerId, { type: 'bot-removed', botId })
}

function answerHello(ctx: Context, peer: Peer, { botToken }: { botToken: string }) {
  // A peer that is already logged in can't change who it is with a second hello.
  if (peer.caller) return
  const tokenHash = hashToken(botToken)
  const botId = [...bots(ctx).values()].find((bot) => bot.tokenHash === tokenHash)?.id
  if (!botId) return peer.send({ type: 'auth-failed', reason: 'invalid' })
  // Records the login and sends the owner the row that results, so their list shows the new time
  // of use.
  tellOwner(ctx, updateRow(bots(ctx), botId, { lastUsedAt: ctx.clock.now() }))
  // The bot's id serves as both user and session id. That lets `callersOf` and `sendTo` find a bot
  // just as they find a person, and gives all its connections the same session.
  const caller = {
    userId: botId,
    isBot: true,
    sessionId: botId,
    platform: 'bot',
    rotatesTokens: false,
    tokenOffers: [],
  }
  admit(ctx, peer, { ...caller, send: peer.send }, { type: 'bot-ready', botId })
}

function announceStatus(ctx: Context, { userId: botId }: Caller) {
  // Serves both arrival and departure by counting connections: if one of two closes, the bot is
  // still reported as online. A departing connection must already be out of that count.
  const online = callersOf(ctx, botId).length > 0
  for (const { communityId } of installsOf(ctx, botId)) {
    for (const { userId } of presentIn(ctx, communityId)) {
      sendTo(ctx, userId, { type: 'community-bot-status', communityId, botId, online })
    }
  }
}

function peek(ctx: Context, caller: Caller, { botId }: { botId: string }) {
  const bot = bots(ctx).get(botId)
  if (!bot) return caller.send({ type: 'bot-peek', botId, bot: null })
  // Picks the few fields meant for strangers, so the token hash and the time of last use stay
  // behind. The owner is given by handle, not by id.
  const { name, description, avatarUrl, ownerId } = bot
  const ownerHandle = handleOf(accountOf(ctx, ownerId))
  caller.send({ type: 'bot-peek', botId, bot: { id: botId, name, description, avatarUrl, ownerHandle } })
}

export const botAccounts: Domain = {
  frames: [
    on('bot-list-req', {}, (ctx, caller) =>
      caller.send({ type: 'bot-list', bots: botsOf(ctx, caller.userId).map(ownBotRecord) }),
    ),
    on('bot-peek-req', { botId: id }, peek),
  ],
  forBots: {
    frames: [
      onAnySocket('hello', { botToken: text }, answerHello),
      onAnySocket('ping', {}, (_, peer) => peer.send({ type: 'pong' })),
    ],
    greet: announceStatus,
    farewell: announceStatus,
  },
}
