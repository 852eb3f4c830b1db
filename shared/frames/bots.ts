// A person's own bots, and the slash commands that bots offer in a community's channels.
import { chatMessage } from './messages.ts'
import {
  between,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Reader,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'

export type ArgValue = string | number | boolean

const finite = between(-Number.MAX_VALUE, Number.MAX_VALUE)
const argValue: Reader<ArgValue> = (value) =>
  typeof value === 'string' || typeof value === 'boolean' ? value : finite(value)

export interface CommandArg {
  name: string
  value: ArgValue
}

export interface CommandChoice {
  /** The label. */
  name: string
  value: ArgValue
}

export interface CommandOption {
  name: string
  description: string
  type: 'string' | 'integer' | 'number' | 'boolean'
  required?: boolean
  /** Unless it is empty, only these values are accepted. */
  choices?: CommandChoice[]
  min?: number
  max?: number
}

const commandOption = recordOf<CommandOption>({
  name: text,
  description: orElse(text, ''),
  // A type of a newer server is typed as text, and the server checks it.
  type: orElse(oneOf('string', 'integer', 'number', 'boolean'), 'string'),
  required: optional(flag),
  choices: optional(listOf(recordOf<CommandChoice>({ name: text, value: argValue }))),
  min: optional(finite),
  max: optional(finite),
})

export interface BotCommand {
  name: string
  description: string
  options?: CommandOption[]
}

export const botCommand = recordOf<BotCommand>({
  name: text,
  description: orElse(text, ''),
  options: optional(uniqueListOf(commandOption, 'name')),
})

export interface CommandRecent {
  botId: string
  command: string
  lastUsedAt: number
}

export interface OwnBotRecord {
  id: string
  name: string
  createdAt?: number
  /** Absent when it was never used. */
  lastUsedAt?: number
}

const ownBot = recordOf<OwnBotRecord>({
  id,
  name: orElse(text, ''),
  createdAt: optional(time),
  lastUsedAt: optional(time),
})

export type BotClientFrame =
  | { type: 'bot-list-req' }
  | { type: 'command-recents-req'; communityId: string; channelId: string }
  | {
      type: 'command-invoke'
      nonce: string
      communityId: string
      channelId: string
      botId: string
      command: string
      options: CommandArg[]
    }
  /** These two are sent by bots. */
  | { type: 'commands-set'; commands: BotCommand[] }
  | { type: 'command-reply'; interactionId: string; body: string; private?: boolean }

export const BOT_FRAMES = {
  'bot-list': { bots: uniqueListOf(ownBot, 'id') },
  'bot-upsert': { bot: ownBot },
  'bot-removed': { botId: id },
  /** Has `interactionId` when the command was accepted, else `error`. */
  'command-invoke-result': { nonce: text, interactionId: optional(id), error: optional(id), detail: optional(text) },
  'command-timeout': { interactionId: id, channelId: id, command: orElse(text, '') },
  'command-private-reply': { message: chatMessage },
  'command-recents': {
    channelId: id,
    recents: listOf(recordOf<CommandRecent>({ botId: id, command: text, lastUsedAt: time })),
  },
  /** These two are sent to bots. The first stands for "auth-ok". */
  'bot-ready': { botId: id },
  'command-invoked': {
    interactionId: id,
    communityId: optional(id),
    channelId: id,
    userId: id,
    command: text,
    options: listOf(recordOf<CommandArg>({ name: text, value: argValue })),
  },
} satisfies FrameTable
