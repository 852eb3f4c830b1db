import type { Domain } from '../core/domain.ts'
import { auditLog } from './audit.ts'
import { communityBans } from './bans.ts'
import { channelSettings } from './channels.ts'
import { channelChat } from './chat.ts'
import { communityInvites } from './invites.ts'
import { communityLifecycle } from './lifecycle.ts'
import { communityMembers } from './members.ts'
import { channelOverrides } from './overrides.ts'
import { retention } from './retention.ts'
import { communityRoles } from './roles.ts'
import { communitySettings } from './settings.ts'
import { voice } from './voice.ts'

/** The first three greet in this order: old messages go, the list counts what is left, then who is in voice. */
export const COMMUNITY_DOMAINS: readonly Domain[] = [
  retention,
  communityLifecycle,
  voice,
  communitySettings,
  communityMembers,
  communityRoles,
  communityBans,
  communityInvites,
  channelSettings,
  channelOverrides,
  channelChat,
  auditLog,
]
