// What is said and offered about a token.
import { AI_CAP, AI_CAP_DEFAULT, MAX_AI_SCOPE_TARGETS } from '../../../shared/ai.ts'
import { HOUR_MS, relativeSince, shortDate } from '../../../shared/days.ts'
import type { AiTokenRecord } from '../../../shared/frames/index.ts'
import { plural } from '../../../shared/text.ts'

/**
 * Each capability is a bit flag; the presets below combine them with a bitwise or into one number.
 */
const { SEND_DM, SEE_FRIENDS, SEE_PRESENCE, SEE_SCHEDULE, SET_STATUS, POST } = AI_CAP

export const AI_CAP_ROWS = [
  {
    cap: SEE_FRIENDS,
    group: 'see',
    label: 'Your friend list',
    hint: 'Your friends’ names and tags, and whether your AI can message each one.',
  },
  {
    cap: SEE_PRESENCE,
    group: 'see',
    label: 'Who’s online',
    hint: 'Only friends who allowed your AI and let it see when they’re online.',
  },
  {
    cap: SEE_SCHEDULE,
    group: 'see',
    label: 'Your own schedule',
    hint: 'Your working hours, leave and events. Never anyone else’s.',
  },
  {
    cap: SEND_DM,
    group: 'do',
    label: 'Send direct messages',
    hint: 'To friends who allow it. The first message to someone asks them first.',
  },
  { cap: SET_STATUS, group: 'do', label: 'Set your status', hint: 'Online, away or busy, and your custom status.' },
  {
    cap: POST,
    group: 'do',
    label: 'Post in groups and channels you pick',
    hint: 'Only where the group’s owner or a community manager allows members’ AIs. Every post has the AI tag.',
  },
] as const

export const AI_PRESET_LABEL = 'Starts with'
/**
 * 'messages' and 'custom' grant the same caps, so a preset can't be recognised from its caps; only
 * the value tells them apart.
 */
export const AI_PRESETS = [
  {
    value: 'messages',
    label: 'Just messages',
    hint: 'It can send direct messages to friends who allow it. Nothing else.',
    caps: SEND_DM,
  },
  {
    value: 'assistant',
    label: 'Assistant',
    hint: 'Messages, plus your friend list, who’s online, your own schedule, and setting your status.',
    caps: SEND_DM | SEE_FRIENDS | SEE_PRESENCE | SEE_SCHEDULE | SET_STATUS,
  },
  {
    value: 'custom',
    label: 'Custom',
    hint: 'Starts with just messages and opens its settings, so you pick each switch.',
    caps: SEND_DM,
  },
] as const

/**
 * A value that is not in the table gets the default capabilities instead of undefined.
 */
export const aiPresetCaps = (preset: string): number =>
  AI_PRESETS.find(({ value }) => value === preset)?.caps ?? AI_CAP_DEFAULT

/**
 * 'never' exists only on the page: when a token is created, it is sent as an absent expiry.
 */
export const AI_TOKEN_EXPIRIES = [
  { value: 'never', label: 'Never' },
  { value: 'day', label: 'A day' },
  { value: 'week', label: 'A week' },
  { value: 'month', label: 'A month' },
] as const

export const AI_WHO_LABEL = 'Who it may message'
export const AI_WHO_CHOICES = [
  { value: 'all', label: 'Everyone who allows it' },
  { value: 'picked', label: 'Only people I pick' },
] as const
export const AI_WHO_PICKED_HINT = `Up to ${MAX_AI_SCOPE_TARGETS} friends, once they allow it. Switching back to everyone forgets this list.`
export const AI_PEOPLE_EMPTY = 'You have no friends to pick yet.'
export const AI_PLACES_LABEL = 'Places it may post'
export const AI_PLACES_EMPTY = 'You aren’t in any group, or any channel you can post in, yet.'
export const AI_PLACES_HINT = `Up to ${MAX_AI_SCOPE_TARGETS}. A place it may post only once its owner or a manager allows members’ AIs.`
export const AI_PLACE_NOT_ALLOWED = 'doesn’t allow members’ AIs yet'
export const AI_ASK_FIRST_LABEL = 'Ask me first'
export const AI_ASK_FIRST_HINT = 'Its messages and posts wait as drafts in your app, and go out only when you tap Send.'

/**
 * Keyed by the problem held in aiTokenProblem. 'timeout' is set by the page itself when a create
 * gets no answer, while other codes come from the server's error frame. The type is partial
 * because a code may have no text here, so a caller must handle undefined.
 */
export const PROBLEM_TEXT: Partial<Record<string, string>> = {
  'invalid-name': 'Give the token a name — the tool you will use it in.',
  'token-limit': 'You have the most tokens an account may hold. Revoke one you no longer use first.',
  'no-such-token': 'That token was already revoked.',
  timeout: 'The server didn’t answer. Check your connection and press Create again.',
}

/**
 * Rounds up, so a token with a minute left reads "1 hour" and never "0 hours". The switch to days
 * uses the rounded hours: 23.5 hours becomes 24 and reads "1 day", and 49 hours reads "3 days".
 */
export function aiExpiryText(expiresAt: number, now: number): string {
  // The exact moment of expiry already counts as expired.
  if (expiresAt <= now) return 'Expired'
  const hours = Math.ceil((expiresAt - now) / HOUR_MS)
  return `Expires in ${hours < 24 ? plural(hours, 'hour') : plural(Math.ceil(hours / 24), 'day')}`
}

/**
 * Joins two or three parts with dots. A token without an expiry simply ends after its use, and one
 * without lastUsedAt reads "never used".
 */
export function tokenMeta({ createdAt, lastUsedAt, expiresAt }: AiTokenRecord, now: number): string {
  const use = lastUsedAt === undefined ? 'never used' : relativeSince('last used', lastUsedAt, now)
  return `Added ${shortDate(createdAt)} · ${use}${expiresAt === undefined ? '' : ` · ${aiExpiryText(expiresAt, now)}`}`
}

/**
 * The values are written unchanged into the command's --scope option, so they must be words that
 * the command accepts.
 */
export const AI_MCP_SCOPES = [
  { value: 'user', label: 'Everywhere' },
  { value: 'local', label: 'This folder only' },
] as const

/**
 * Derived from the table, so a new choice there widens this type as well.
 */
export type AiMcpScope = (typeof AI_MCP_SCOPES)[number]['value']

/**
 * Anything other than 'user' gets the folder text, so a third scope would need its own case here.
 */
export const aiMcpScopeHint = (scope: AiMcpScope): string =>
  scope === 'user'
    ? 'Claude Code can use it from any folder.'
    : 'Claude Code can use it only from the folder you run the command in.'

/**
 * Anchored at both ends, so one foreign character anywhere rejects the secret, a trailing line
 * break included. The plus also rejects an empty one. Quotes, dollar signs, backticks and
 * exclamation marks must stay out, because a shell can act on them even inside the double quotes
 * of the header.
 */
const PLAIN_SECRET = /^[\w.~+/=-]+$/
const PLAIN_ADDRESS = /^https?:\/\/[\w.~:/-]+$/

/** The person pastes this into a shell, so there is none for a secret or an address that a shell would act on. */
export const aiMcpAddCommand = (mcpUrl: string, secret: string, scope: AiMcpScope): string | null =>
  PLAIN_SECRET.test(secret) && PLAIN_ADDRESS.test(mcpUrl)
    ? `claude mcp add --transport http --scope ${scope} palvorin ${mcpUrl} --header "Authorization: Bearer ${secret}"`
    : null
