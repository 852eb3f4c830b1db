import type { BotCommand } from '../../../shared/frames/index.ts'
import { botDisplayLabel } from '../communities/index.ts'

export const commandUsage = ({ name, options = [] }: BotCommand): string =>
  [`/${name}`, ...options.map((option) => (option.required ? `<${option.name}>` : `[${option.name}]`))].join(' ')

export const commandSendingLabel = (botName: string, command: string): string =>
  `Sending /${command} to ${botDisplayLabel(botName)}…`

export const commandTimeoutLabel = (botName: string, command: string): string =>
  `${botDisplayLabel(botName)} didn't respond to /${command} in time.`

export function commandFailureLabel(code: string, botName: string, command: string, detail?: string): string {
  const bot = botDisplayLabel(botName)
  const labels = new Map([
    ['invalid-options', detail ? `/${command}: ${detail}` : `/${command} didn't accept those options.`],
    ['bot-offline', `${bot} isn't running right now, so /${command} wasn't sent.`],
    ['bot-unavailable', `${bot} can't answer commands in this channel.`],
    ['unknown-command', `${bot} doesn't have /${command} any more.`],
    ['forbidden', "You can't send messages in this channel."],
    ['no-such-channel', 'This channel is gone.'],
    ['rate-limited', 'Slow down: try that again in a moment.'],
    ['offline', `You're offline, so /${command} wasn't sent.`],
    ['no-reply', `The server didn't answer. /${command} may not have gone through.`],
  ])
  return labels.get(code) ?? `/${command} wasn't sent.`
}
