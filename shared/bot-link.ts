// The text with which a bot's owner offers it to a community.

export interface BotLink {
  botId: string
  /** The permission bits that the bot asks for. */
  perms?: number
}

const BOT_ID_RE = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
const ID_IN_LINK = /(?:^|\/)bot\/([^/?#\s]+)/i
const PERMS_IN_LINK = /[?&]perms=([^&#\s]*)/i
const ALL_PERMS = 2 ** 32 - 1

function parseRequestedPerms(text: string | undefined): number | null {
  if (!text) return null
  const perms = Number(text)
  return Number.isInteger(perms) && perms >= 0 && perms <= ALL_PERMS ? perms : null
}

/** Reads a bare id, or a link of any scheme. Permissions that make no sense are left out; the link still counts. */
export function parseBotInstallLink(input: string): BotLink | null {
  const text = input.trim()
  const botId = (ID_IN_LINK.exec(text)?.[1] ?? text).toLowerCase()
  if (!BOT_ID_RE.test(botId)) return null
  const perms = parseRequestedPerms(PERMS_IN_LINK.exec(text)?.[1])
  return perms === null ? { botId } : { botId, perms }
}
