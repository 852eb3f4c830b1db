// Slash commands: a bot declares them, a member runs one, and the bot answers once, to all or to that member alone.
import { validateCommandArgs } from '../../shared/commands/arguments.ts'
import { MAX_BOT_COMMAND_NAME_LEN } from '../../shared/commands/limits.ts'
import { botCommand } from '../../shared/frames/bots.ts'
import type {
  ArgValue,
  ClientFrameOf,
  CommandArg,
  CommandInteraction,
  CommandRecent,
} from '../../shared/frames/index.ts'
import { UNSOUND, uniqueListOf } from '../../shared/frames/readers.ts'
import { MAX_TEXT_LEN } from '../../shared/limits.ts'
import { lastTsOf } from '../chat/messages.ts'
import { post } from '../chat/sending.ts'
import { presentIn } from '../communities/access.ts'
import { channelKind, seatHolding } from '../communities/chat.ts'
import { installsOf } from '../communities/records.ts'
import { COMMAND_PERMS, communityRecord } from '../communities/views.ts'
import { attemptLimit } from '../core/attempts.ts'
import { flag, id, listOf, optional, shaped, text, time } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { storedTable, transientTable, updateRow } from '../store/table.ts'
import { bots } from './records.ts'

type Invocation = Pick<ClientFrameOf<'command-invoke'>, 'nonce' | 'channelId' | 'botId' | 'command' | 'options'>

/**
 * An accepted invocation that is still unanswered. Its entry lasts until the bot replies, the
 * timeout fires or the bot's last connection closes.
 */
interface Waiting {
  botId: string
  channelId: string
  interaction: CommandInteraction
  cancelTimeout(): void
}

export const ANSWER_TIMEOUT_MS = 15_000
const MAX_COMMANDS = 100
const MAX_RECENTS = 25
/**
 * Anchored at both ends, so the whole name must fit: "roll-2" passes, "Roll" and "roll it" don't.
 */
const NAME = new RegExp(`^[a-z0-9_-]{1,${MAX_BOT_COMMAND_NAME_LEN}}$`)

/** By interaction id. */
const waiting = transientTable<Waiting>()
/** By person and channel, newest first. */
const recents = storedTable<CommandRecent[]>('command-recents')
const invocations = attemptLimit(60)

const recentsOf = (ctx: Context, userId: string, channelId: string) => recents(ctx).get(`${userId}:${channelId}`) ?? []

function noteUse(ctx: Context, userId: string, { channelId, botId, command }: Invocation) {
  // Taking out the older entry for the same command keeps each one listed once. With a, b, c
  // noted, using c again gives c, a, b.
  const others = recentsOf(ctx, userId, channelId).filter((each) => each.botId !== botId || each.command !== command)
  const all = [{ botId, command, lastUsedAt: ctx.clock.now() }, ...others]
  recents(ctx).set(`${userId}:${channelId}`, all.slice(0, MAX_RECENTS))
}

/**
 * Ends a wait, whether answered or given up. The timer is cancelled too, or the person would get a
 * timeout after a reply. An id that isn't waiting does no harm.
 */
function stopWaiting(ctx: Context, interactionId: string) {
  waiting(ctx).get(interactionId)?.cancelTimeout()
  waiting(ctx).delete(interactionId)
}

/**
 * Takes the entry without cancelTimeout, because `invoke` builds the timer's callback before that
 * function exists.
 */
function giveUp(ctx: Context, interactionId: string, { channelId, interaction }: Omit<Waiting, 'cancelTimeout'>) {
  stopWaiting(ctx, interactionId)
  sendTo(ctx, interaction.userId, { type: 'command-timeout', interactionId, channelId, command: interaction.command })
}

type Checked = { error: string; detail?: string } | { options: CommandArg[]; communityId?: string }

/**
 * The first failure decides the answer: the person's rights, then the bot's, then the command, its
 * options and last the bot's connection. A wrong option for an offline bot is therefore reported
 * as invalid-options. On success, the options returned are those from the validation, not the ones
 * sent.
 */
function check(ctx: Context, userId: string, { channelId, botId, command, options }: Invocation): Checked {
  const seat = channelKind.seatAt(ctx, userId, channelId)
  if (!seat) return { error: 'no-such-channel' }
  if (!seat.rights.includes('post')) return { error: 'forbidden' }
  const bot = bots(ctx).get(botId)
  // The bot needs the command permissions in this very channel. A bot that doesn't exist gets the
  // same answer as one that lacks them.
  if (!bot || !seatHolding(ctx, botId, channelId, COMMAND_PERMS)) return { error: 'bot-unavailable' }
  // Covers two cases with one test: a name that the bot never declared, and a stored command that
  // no longer reads as sound.
  const declared = botCommand(bot.commands.find(({ name }) => name === command))
  if (declared === UNSOUND) return { error: 'unknown-command' }
  const checked = validateCommandArgs(declared, options)
  if (!checked.ok) return { error: 'invalid-options', detail: checked.error }
  if (callersOf(ctx, botId).length === 0) return { error: 'bot-offline' }
  // Asked last, so an invocation refused for another reason never reaches the limiter.
  return invocations.allows(ctx, userId)
    ? { options: checked.args, communityId: seat.communityId }
    : { error: 'rate-limited' }
}

function invoke(ctx: Context, { userId, send }: Caller, invocation: Invocation) {
  const { nonce, channelId, botId, command } = invocation
  const checked = check(ctx, userId, invocation)
  if ('error' in checked) return send({ type: 'command-invoke-result', nonce, ...checked })
  const interactionId = newId(ctx, 'i')
  const asked = { botId, channelId, interaction: { userId, command, options: checked.options } }
  const cancelTimeout = ctx.clock.after(ANSWER_TIMEOUT_MS, () => giveUp(ctx, interactionId, asked))
  // The entry must be in place before the bot is told below, or a quick reply would find nothing
  // to answer.
  waiting(ctx).set(interactionId, { ...asked, cancelTimeout })
  noteUse(ctx, userId, invocation)
  // Sent ahead of the bot's frame, so the person knows the interaction id before an answer to it
  // can come.
  send({ type: 'command-invoke-result', nonce, interactionId })
  sendTo(ctx, botId, { type: 'command-invoked', interactionId, channelId, userId, command, ...checked })
}

/** A private reply is never stored. */
function reply(ctx: Context, { userId: botId, send }: Caller, frame: Omit<ClientFrameOf<'command-reply'>, 'type'>) {
  const { interactionId, body } = frame
  const asked = waiting(ctx).get(interactionId)
  // The interaction id takes the place of the nonce, so the bot can tell which reply was turned
  // down.
  const reject = (reason: string) => send({ type: 'channel-rejected', clientNonce: interactionId, reason })
  // An unknown id, one already answered or timed out, and one that belongs to another bot all get
  // the same reason.
  if (asked?.botId !== botId) return reject('not-found')
  const { channelId, interaction } = asked
  // Looked up again, since the bot may have lost its rights between the invocation and the reply.
  const seat = seatHolding(ctx, botId, channelId, COMMAND_PERMS)
  if (!seat) return reject('no-permission')
  // Emptiness is judged on the trimmed body and length on the raw one, so a very long run of
  // spaces is reported as empty.
  if (body.trim() === '' || body.length > MAX_TEXT_LEN) return reject(body.trim() ? 'too-long' : 'empty')
  // Comes after the rejections, so a bot whose reply was turned down can try again until the
  // timeout. From here on a second reply is not found.
  stopWaiting(ctx, interactionId)
  if (!frame.private) return void post(ctx, seat, { body, interaction })
  // The person may have lost the channel while waiting. The reply is then dropped without a word
  // to the bot, and the wait stays ended.
  if (!channelKind.seatAt(ctx, interaction.userId, channelId)) return
  // Keeps the reply behind the newest stored message even if the clock lags: at 1000 with a last
  // message at 1005, it gets 1006.
  const ts = Math.max(ctx.clock.now(), lastTsOf(ctx, channelId) + 1)
  const message = {
    id: interactionId,
    fromUserId: botId,
    body,
    ts,
    interaction,
    channelId,
    communityId: seat.communityId,
  }
  sendTo(ctx, interaction.userId, { type: 'command-private-reply', message: { ...message, fromKind: 'bot' } })
}

/** Replaces the bot's commands. One that is unsound, or whose name or option names can't be typed, is left out. */
function declare(ctx: Context, { userId: botId }: Caller, frame: { commands: unknown }) {
  const read = uniqueListOf(botCommand, 'name')(frame.commands)
  // A list that can't be read changes nothing, so the earlier commands stay.
  if (read === UNSOUND) return
  const typable = read.filter((command) => [command, ...(command.options ?? [])].every(({ name }) => NAME.test(name)))
  // The cut comes after the filter, so commands that were left out don't use up places among the
  // hundred.
  updateRow(bots(ctx), botId, { commands: typable.slice(0, MAX_COMMANDS) })
  // The record is built anew for each viewer, because what they see of the community depends on
  // their own access.
  for (const viewer of installsOf(ctx, botId).flatMap(({ communityId }) => presentIn(ctx, communityId))) {
    sendTo(ctx, viewer.userId, { type: 'community-upsert', community: communityRecord(ctx, viewer) })
  }
}

const argValue = (value: unknown): value is ArgValue => text(value) || flag(value) || time(value)

export const commands: Domain = {
  frames: [
    on(
      'command-invoke',
      {
        nonce: id,
        channelId: id,
        botId: id,
        command: id,
        options: listOf(shaped<CommandArg>({ name: text, value: argValue })),
      },
      invoke,
    ),
    on('command-recents-req', { channelId: id }, (ctx, caller, { channelId }) =>
      caller.send({ type: 'command-recents', channelId, recents: recentsOf(ctx, caller.userId, channelId) }),
    ),
  ],
  forBots: {
    frames: [
      on('commands-set', { commands: Array.isArray }, declare),
      on('command-reply', { interactionId: id, body: text, private: optional(flag) }, reply),
    ],
    farewell(ctx, { userId: botId }) {
      // Another connection of the same bot can still answer. Only when the last one closes are its
      // open interactions given up, which spares the askers the rest of the timeout.
      if (callersOf(ctx, botId).length > 0) return
      for (const [interactionId, asked] of waiting(ctx)) if (asked.botId === botId) giveUp(ctx, interactionId, asked)
    },
  },
}
