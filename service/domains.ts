import { connection } from './accounts/connection.ts'
import { handOff } from './accounts/hand-off.ts'
import { mailbox } from './accounts/mailbox.ts'
import { mailedLinks } from './accounts/mailed-links.ts'
import { sessions } from './accounts/sessions.ts'
import { signIn } from './accounts/sign-in.ts'
import { botAccounts } from './bots/bots.ts'
import { commands } from './bots/commands.ts'
import { botInstalls } from './bots/installs.ts'
import { portal } from './bots/portal.ts'
import { conversations } from './chat/conversations.ts'
import { chat } from './chat/reading.ts'
import { COMMUNITY_DOMAINS } from './communities/domains.ts'
import type { Domain } from './core/domain.ts'
import { diagnostics } from './diagnostics/crash-reports.ts'
import { dms } from './dms/dms.ts'
import { friends } from './friends/friends.ts'
import { presence } from './friends/presence.ts'
import { profile } from './friends/profile.ts'
import { groupChat } from './groups/chat.ts'
import { groupMembers } from './groups/members.ts'
import { search } from './search/search.ts'
import { updates } from './updates/feed.ts'

/** A new domain is one more line here. `greet` runs in this order: a client needs friends and groups first. */
export const DOMAINS: readonly Domain[] = [
  connection,
  sessions,
  signIn,
  mailedLinks,
  mailbox,
  handOff,
  profile,
  friends,
  presence,
  ...COMMUNITY_DOMAINS,
  groupMembers,
  conversations,
  chat,
  dms,
  groupChat,
  botAccounts,
  botInstalls,
  commands,
  portal,
  search,
  diagnostics,
  updates,
]
