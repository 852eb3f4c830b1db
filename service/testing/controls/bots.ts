import type { BotCommand } from '../../../shared/frames/index.ts'
import { BOT_ALLOWED_PERMS } from '../../../shared/permissions.ts'
import { addBot } from '../../bots/bots.ts'
import { installBot } from '../../bots/installs.ts'
import type { Context } from '../../core/context.ts'
import { asOwner } from './owner.ts'

export const botControls = (ctx: Context) => ({
  /** Returns its id, and the `botToken` for its hello. */
  createBot: (ownerId: string, bot: { name: string; description?: string; commands?: readonly BotCommand[] }) =>
    addBot(ctx, { ...bot, ownerId, commands: structuredClone(bot.commands ?? []) }),
  /** Unless told otherwise: with all four permissions, in every public channel. */
  installBot: (
    communityId: string,
    botId: string,
    how: { permissions?: number; channelIds?: readonly string[] } = {},
  ) => asOwner(ctx, communityId, installBot, { botId, permissions: BOT_ALLOWED_PERMS, ...how }),
})
