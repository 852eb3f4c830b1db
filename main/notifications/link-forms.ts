// The links of the program's own scheme. Any web page can open one, so nothing in them is believed.
import type { CallLinkAction } from '../../bridge/records.ts'
import { type BotLink, parseBotInstallLink } from '../../shared/bot-link.ts'

export type DeepLink =
  | { kind: 'call'; call: CallLinkAction; token: string | null }
  | { kind: 'invite'; code: string }
  | { kind: 'bot'; bot: BotLink }

const LINK_PREFIX = 'palvorin://'
const CALL_ACTIONS = ['accept', 'accept-video', 'decline', 'open'] as const
const INVITE_CODE_LENGTH = 16

/**
 * The ids are escaped so that a character such as & can't end its field: room "a&b" travels as
 * "a%26b", and searchParams.get turns it back.
 */
export const callLinkOf = ({ action, roomId, fromUserId }: CallLinkAction, token: string): string =>
  `${LINK_PREFIX}call/${action}?room=${encodeURIComponent(roomId)}&from=${encodeURIComponent(fromUserId)}&token=${token}`

const pathOf = (url: URL) => url.pathname.replace(/^\/+/, '')

function parseCallLink(url: URL): DeepLink | null {
  const action = CALL_ACTIONS.find((known) => known === pathOf(url))
  const roomId = url.searchParams.get('room')
  const fromUserId = url.searchParams.get('from')
  // An empty room or sender is refused like a missing one. A missing token passes as null, and the
  // receiver of the link decides what that allows.
  if (!action || !roomId || !fromUserId) return null
  return { kind: 'call', call: { action, roomId, fromUserId }, token: url.searchParams.get('token') }
}

function parseInviteLink(url: URL): DeepLink | null {
  // Decoding comes before the checks, and a broken escape throws to the catch in linkIn. The cut
  // comes before the pattern, so a code of 20 letters is shortened to its first 16, not refused.
  const code = decodeURIComponent(pathOf(url)).trim().toUpperCase().slice(0, INVITE_CODE_LENGTH)
  return /^[A-Z0-9]+$/.test(code) ? { kind: 'invite', code } : null
}

function parseLink(text: string): DeepLink | null {
  const url = new URL(text)
  if (url.host === 'call') return parseCallLink(url)
  if (url.host === 'invite') return parseInviteLink(url)
  const bot = url.host === 'bot' && parseBotInstallLink(text)
  return bot ? { kind: 'bot', bot } : null
}

/** Only the first link on a command line counts. */
export function linkIn(commandLine: readonly string[]): DeepLink | null {
  // When this argument turns out to be unusable the result is null; later arguments aren't tried.
  const text = commandLine.find((argument) => argument.startsWith(LINK_PREFIX))
  try {
    return text ? parseLink(text) : null
  } catch {
    return null // no address, or a broken percent escape
  }
}
