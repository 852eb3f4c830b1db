import { connection } from './accounts/connection.ts'
import { handOff } from './accounts/hand-off.ts'
import { mailbox } from './accounts/mailbox.ts'
import { mailedLinks } from './accounts/mailed-links.ts'
import { sessions } from './accounts/sessions.ts'
import { signIn } from './accounts/sign-in.ts'
import { aiAccess } from './ai/ai.ts'
import { botAccounts } from './bots/bots.ts'
import { commands } from './bots/commands.ts'
import { botInstalls } from './bots/installs.ts'
import { portal } from './bots/portal.ts'
import { CALL_DOMAINS } from './calls/domains.ts'
import { conversations } from './chat/conversations.ts'
import { chat } from './chat/reading.ts'
import { COMMUNITY_DOMAINS } from './communities/domains.ts'
import type { Domain } from './core/domain.ts'
import { diagnostics } from './diagnostics/crash-reports.ts'
import { dms } from './dms/dms.ts'
import { communityEvents } from './events/events.ts'
import { friends } from './friends/friends.ts'
import { presence } from './friends/presence.ts'
import { profile } from './friends/profile.ts'
import { groupChat } from './groups/chat.ts'
import { groupMembers } from './groups/members.ts'
import { MEDIA_DOMAINS } from './media/domains.ts'
import { pictures } from './pictures/pictures.ts'
import { fileRooms } from './rooms/file-rooms.ts'
import { roomRelay } from './rooms/relay.ts'
import { search } from './search/search.ts'
import { secretChats } from './secret/secret.ts'
import { storage } from './storage/routes.ts'
import { TIME_DOMAINS } from './time/domains.ts'
import { fileOffers } from './transfers/offers.ts'
import { peerToPeer } from './transfers/peer-to-peer.ts'
import { fileRelay } from './transfers/relay.ts'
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
  secretChats,
  groupChat,
  ...CALL_DOMAINS,
  communityEvents,
  ...TIME_DOMAINS,
  aiAccess,
  botAccounts,
  botInstalls,
  commands,
  portal,
  storage,
  ...MEDIA_DOMAINS,
  fileOffers,
  peerToPeer,
  fileRelay,
  pictures,
  fileRooms,
  roomRelay,
  search,
  diagnostics,
  updates,
]
