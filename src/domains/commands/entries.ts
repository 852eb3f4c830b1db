// The commands that a channel offers, and their order in the list.
import type { BotCommand, CommandRecent } from '../../../shared/frames/index.ts'

const SLASH_PICK_LIMIT = 25

/** What is read of a bot that is installed in a community. */
interface CommandBot {
  botId: string
  name: string
  avatarAccent?: string
  avatarUrl?: string | null
  online?: boolean
  commands?: readonly BotCommand[]
  commandChannelIds?: readonly string[]
}

export interface SlashEntry {
  botId: string
  botName: string
  botAvatarAccent?: string
  botAvatarUrl?: string
  online?: boolean
  command: BotCommand
}

export interface PickerRow {
  entry: SlashEntry
  /** The person has used it in this channel. */
  recent: boolean
}

export const slashEntriesForChannel = (bots: readonly CommandBot[] | undefined, channelId: string): SlashEntry[] =>
  (bots ?? [])
    .filter((bot) => bot.commandChannelIds?.includes(channelId))
    .flatMap(({ botId, name, avatarAccent, avatarUrl, online, commands = [] }) =>
      commands.map((command) => ({
        botId,
        botName: name,
        botAvatarAccent: avatarAccent,
        ...(avatarUrl && { botAvatarUrl: avatarUrl }),
        ...(online !== undefined && { online }),
        command,
      })),
    )

/** Lower is better; -1 is no match. */
const tierOf = ({ command, botName }: SlashEntry, query: string): number =>
  [
    command.name.startsWith(query),
    command.name.includes(query),
    command.description.toLowerCase().includes(query),
    botName.toLowerCase().startsWith(query),
  ].indexOf(true)

export function rankSlashCommands(
  entries: readonly SlashEntry[],
  recents: readonly CommandRecent[],
  query: string,
  limit = SLASH_PICK_LIMIT,
): PickerRow[] {
  const botTimes = new Map<string, number>()
  const pairTimes = new Map<string, number>()
  for (const { botId, command, lastUsedAt } of recents) {
    botTimes.set(botId, Math.max(lastUsedAt, botTimes.get(botId) ?? 0))
    pairTimes.set(`${botId}/${command}`, lastUsedAt)
  }
  return entries
    .map((entry) => ({
      entry,
      tier: tierOf(entry, query.toLowerCase()),
      botTime: botTimes.get(entry.botId) ?? 0,
      pairTime: pairTimes.get(`${entry.botId}/${entry.command.name}`) ?? 0,
    }))
    .filter(({ tier }) => tier >= 0)
    .sort((a, b) => a.tier - b.tier || b.botTime - a.botTime || b.pairTime - a.pairTime || byName(a.entry, b.entry))
    .slice(0, limit)
    .map(({ entry, pairTime }) => ({ entry, recent: pairTime > 0 }))
}

const byName = (a: SlashEntry, b: SlashEntry) =>
  a.botName.localeCompare(b.botName) || a.botId.localeCompare(b.botId) || a.command.name.localeCompare(b.command.name)
