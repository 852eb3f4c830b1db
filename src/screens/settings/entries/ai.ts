/*
 * Holds the wording of the AI rows and the search entries built from it. AI_ROWS gives each row
 * its id, label and hint; AI_ENTRIES spreads those records into sections and adds the gate and the
 * keywords, so a changed label reaches the pane and the search together. The gates carry the same
 * feature names that decide which parts the AI models contain.
 */
import {
  AI_ALLOW_ALL_HINT,
  AI_ALLOW_ALL_LABEL,
  AI_REACH_HINT,
  AI_REACH_LABEL,
  AI_REMOVED_ACTIVITY_HINT,
  AI_REMOVED_ACTIVITY_LABEL,
} from '../../../domains/ai/index.ts'
import { section } from './entry.ts'

/**
 * Serves as the hint of the token list, so it has to stay true for sign-out, password change and
 * bots alike.
 */
const AI_TOKENS_SIGN_OUT_NOTE =
  'Revoking one cuts that tool off immediately. Signing out everywhere else, or changing your password, revokes them all. Bots keep working.'

/** The panes draw these rows from the same records. */
export const AI_ROWS = {
  people: {
    id: 'privacy.aiPeople',
    label: 'People whose AI can message you',
    hint: 'Switch someone off and their AI’s next message is refused. You can switch them back on here, or allow someone you declined.',
  },
  allowAll: { id: 'privacy.aiAllowAll', label: AI_ALLOW_ALL_LABEL, hint: AI_ALLOW_ALL_HINT },
  create: {
    id: 'aiAccess.create',
    label: 'Create a token',
    hint: 'Name it after the tool you’ll paste it into. The first time it messages someone, they’re asked whether to allow it; every message it sends carries a small AI tag.',
  },
  tokens: { id: 'aiAccess.tokens', label: 'AI tools with access', hint: AI_TOKENS_SIGN_OUT_NOTE },
  reach: { id: 'aiAccess.reach', label: AI_REACH_LABEL, hint: AI_REACH_HINT },
  pastActivity: { id: 'aiAccess.pastActivity', label: AI_REMOVED_ACTIVITY_LABEL, hint: AI_REMOVED_ACTIVITY_HINT },
}

/**
 * These rows bring their own hints: section looks the id up in HINTS first, but spreads the row
 * afterwards, so the row's hint wins. 'Your tokens' comes twice because past activity stands after
 * 'Your friends', and array order is also the order among equally good hits. Merging the two calls
 * would move that row ahead of the reach row.
 */
export const AI_ENTRIES = [
  ...section('privacy', 'AI messages', [
    {
      ...AI_ROWS.people,
      gate: 'aiDms',
      keywords: [
        ...['ai', 'artificial intelligence', 'claude', 'bot', 'assistant', 'allow', 'stop ai messages', 'block ai'],
        ...['switch off', 'permission', 'deliver quietly', 'quiet', 'silent', 'can see when i’m online', 'online'],
        ...['declined', 'undo', 'changed my mind'],
      ],
    },
    { ...AI_ROWS.allowAll, gate: 'aiReach', keywords: ['ai', 'allow all', 'everyone', 'anyone', 'no request'] },
  ]),
  ...section('aiAccess', 'Your tokens', [
    {
      ...AI_ROWS.create,
      gate: 'aiDms',
      keywords: [
        ...['new token', 'ai', 'claude', 'claude code', 'mcp', 'token', 'assistant', 'agent', 'notify', 'send for me'],
        ...['preset', 'just messages', 'custom'],
      ],
    },
    {
      ...AI_ROWS.tokens,
      gate: 'aiDms',
      keywords: [
        // The drafts have no entry of their own: they are drawn only while some wait.
        ...['draft', 'drafts', 'approve', 'ask me first', 'waiting'],
        ...['ai', 'token', 'revoke', 'last used', 'access', 'connected', 'compromised', 'hacked', 'disconnect', 'mcp'],
        ...['what it can see', 'what it can do', 'friend list', 'schedule', 'status', 'post', 'groups', 'channels'],
        ...['activity', 'log', 'expiry', 'expires'],
      ],
    },
  ]),
  ...section('aiAccess', 'Your friends', [
    {
      ...AI_ROWS.reach,
      gate: 'aiReach',
      keywords: [
        'ai',
        'reach',
        'ask',
        'ask ahead',
        'permission',
        'allowed',
        'friends',
        'can message',
        'update palvorin',
        'request',
      ],
    },
  ]),
  ...section('aiAccess', 'Your tokens', [
    {
      ...AI_ROWS.pastActivity,
      gate: 'aiSettings',
      keywords: ['ai', 'activity', 'log', 'history', 'revoked', 'expired'],
    },
  ]),
]
