/*
 * Lists the search entries of the bans, audit log, invites and bots tabs, with one maker for each
 * tab. The page test requires each id to match a row that is shown in the same tab.
 */
import { entryOn } from './entry.ts'

/**
 * The maker fixes only the tab; the first argument gives the id. `bots('botInstall', …)` becomes
 * `community.botInstall` on the tab `bots`.
 */
const bans = entryOn('bans')
const audit = entryOn('audit')
const invites = entryOn('invites')
const bots = entryOn('bots')

/**
 * None of these entries has a gate, so whoever can open the tab can also find its rows.
 */
export const MEMBERSHIP_ENTRIES = [
  bans('bans', 'Bans and timed kicks', [
    'ban',
    'banned',
    'unban',
    'kicked',
    'kick',
    'timeout',
    'kept out',
    'lift',
    'let back in',
    'rejoin',
  ]),
  audit('auditLog', 'Audit log', [
    'audit',
    'log',
    'history',
    'who',
    'changed',
    'trail',
    'record',
    'deleted',
    'kicked',
    'removed',
    'roles',
    'accountability',
  ]),
  invites('inviteFriends', 'Send it to a friend', ['invite', 'add people', 'friend', 'dm', 'ask', 'join'], {
    section: 'Invite a friend',
  }),
  invites(
    'inviteLinks',
    'Invite links',
    ['link', 'code', 'share', 'expires', 'max uses', 'revoke', 'never', '7 days'],
    { section: 'Share a link' },
  ),
  bots('botInstall', 'Bot link or id', ['bot', 'install', 'add bot', 'install link', 'developer', 'integration'], {
    section: 'Install a bot',
  }),
  bots(
    'botsInstalled',
    'Installed bots',
    ['bot', 'installed', 'remove bot', 'uninstall', 'scope', 'permissions', 'channels'],
    { section: 'Installed' },
  ),
]
