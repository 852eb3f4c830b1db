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

/** A member's masks, as the service resolved them. */
export interface CommunityPerms {
  community: number
  channels: Readonly<Record<string, number>>
}

/** Whether the mask holds every one of the bits. */
export const hasPerm = (mask: number | undefined, bits: number): boolean => ((mask ?? 0) & bits) === bits

/** A channel's mask replaces the community's there, even when it is 0. */
export const resolveMask = (perms: CommunityPerms | undefined, channelId?: string): number =>
  (channelId ? perms?.channels[channelId] : undefined) ?? perms?.community ?? 0
