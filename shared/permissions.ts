/** What a member or a bot may do in a community. The numbers are part of the protocol and never change. */
export const PERM = {
  VIEW: 1 << 0,
  POST: 1 << 1,
  MANAGE_MESSAGES: 1 << 2,
  JOIN_CALL: 1 << 3,
  START_CALL: 1 << 4,
  ADD_REACTIONS: 1 << 5,
  INVITE: 1 << 6,
  KICK: 1 << 7,
  MANAGE_CHANNELS: 1 << 8,
  MANAGE_ROLES: 1 << 9,
  MANAGE_COMMUNITY: 1 << 10,
  ADMINISTRATOR: 1 << 11,
  ATTACH_FILES: 1 << 12,
  MANAGE_EVENTS: 1 << 13,
  MANAGE_ORG: 1 << 14,
  MANAGE_SCHEDULE: 1 << 15,
  APPROVE_SCHEDULE: 1 << 16,
  MANAGE_OWN_SCHEDULE: 1 << 17,
  MANAGE_LEAVE: 1 << 18,
  APPROVE_LEAVE: 1 << 19,
  VIEW_AUDIT_LOG: 1 << 20,
  READ_MEMBERS: 1 << 21,
  REMOTE_CONTROL: 1 << 22,
  BAN: 1 << 23,
} as const

export const ALL_PERMS = Object.values(PERM).reduce((all, bit) => all | bit, 0)

/** The bits that a channel's overrides can change. All others are read from the community's mask only. */
export const CHANNEL_SCOPED_PERMS =
  PERM.VIEW |
  PERM.POST |
  PERM.MANAGE_MESSAGES |
  PERM.JOIN_CALL |
  PERM.START_CALL |
  PERM.ADD_REACTIONS |
  PERM.ATTACH_FILES |
  PERM.REMOTE_CONTROL

export const BOT_ALLOWED_PERMS = PERM.VIEW | PERM.POST | PERM.ADD_REACTIONS | PERM.READ_MEMBERS

export const COMPANY_ONLY_PERMS =
  PERM.MANAGE_ORG |
  PERM.MANAGE_SCHEDULE |
  PERM.APPROVE_SCHEDULE |
  PERM.MANAGE_OWN_SCHEDULE |
  PERM.MANAGE_LEAVE |
  PERM.APPROVE_LEAVE

/** Drawn apart from the role editor's sections. */
export const APART_PERMS = PERM.ADMINISTRATOR

/** What @everyone always keeps. */
export const EVERYONE_PINNED_PERMS = PERM.VIEW

/** A member's masks, as the service resolved them. */
export interface CommunityPerms {
  community: number
  channels: Readonly<Record<string, number>>
  /** The community's mask before switched-off features took bits from it: what the member may grant from. */
  authority?: number
}

/** Whether the mask holds every one of the bits. */
export const hasPerm = (mask: number | undefined, bits: number): boolean => ((mask ?? 0) & bits) === bits

/** The bits in `own` come from `wanted`, all others from `held`. */
export const mixedMask = (own: number, wanted: number, held: number): number => (wanted & own) | (held & ~own)

/** A channel's mask replaces the community's there, even when it is 0. */
export const resolveMask = (perms: CommunityPerms | undefined, channelId?: string | null): number =>
  (channelId ? perms?.channels[channelId] : undefined) ?? perms?.community ?? 0

/** What a member may do in a channel, or without one in the community as a whole. */
function flagsOf(place: number, community: number) {
  return {
    canPost: hasPerm(place, PERM.POST),
    canAttach: hasPerm(place, PERM.ATTACH_FILES),
    canReact: hasPerm(place, PERM.ADD_REACTIONS),
    canJoinVoice: hasPerm(place, PERM.JOIN_CALL),
    canManageMessages: hasPerm(place, PERM.MANAGE_MESSAGES),
    canManageChannels: hasPerm(community, PERM.MANAGE_CHANNELS),
    canManageRoles: hasPerm(community, PERM.MANAGE_ROLES),
    canManageCommunity: hasPerm(community, PERM.MANAGE_COMMUNITY),
    canManageEvents: hasPerm(community, PERM.MANAGE_EVENTS),
    canManageOrg: hasPerm(community, PERM.MANAGE_ORG),
    canManageSchedule: hasPerm(community, PERM.MANAGE_SCHEDULE),
    canApproveSchedule: hasPerm(community, PERM.APPROVE_SCHEDULE),
    canManageOwnSchedule: hasPerm(community, PERM.MANAGE_OWN_SCHEDULE),
    canManageLeave: hasPerm(community, PERM.MANAGE_LEAVE),
    canApproveLeave: hasPerm(community, PERM.APPROVE_LEAVE),
    canKick: hasPerm(community, PERM.KICK),
    canBan: hasPerm(community, PERM.BAN),
    canInvite: hasPerm(community, PERM.INVITE),
    canViewAudit: hasPerm(community, PERM.VIEW_AUDIT_LOG),
  }
}

export type ChannelPermFlags = Readonly<ReturnType<typeof flagsOf>>

const NONE: ChannelPermFlags = flagsOf(0, 0)

/** An override can make someone a moderator of one channel, but can neither give nor take a management right. */
export const channelPermsFrom = (perms: CommunityPerms | undefined, channelId?: string | null): ChannelPermFlags =>
  perms ? flagsOf(resolveMask(perms, channelId), perms.community) : NONE
