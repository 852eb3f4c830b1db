// What a community is made of. Each member gets their own view of it, with their rights already resolved.
import { type CommunityKind, parseCommunityKind } from '../communities/kinds.ts'
import type { CommunityPerms } from '../permissions.ts'
import { type BotCommand, botCommand } from './bots.ts'
import { PRESENCE, type Presence } from './friends.ts'
import {
  amount,
  between,
  byId,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'
import {
  type AbsenceWindow,
  absenceWindow,
  type LeaveCarryPolicy,
  leaveCarryPolicy,
  type SickRetentionGrace,
  sickRetentionGrace,
  type WorkingHoursProjection,
  type WorkLimit,
  workingHoursProjection,
  workLimit,
} from './time-records.ts'

const mask = orElse(amount, 0)
const place = orElse(between(Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER), 0)

interface Avatar {
  avatarUrl?: string
  avatarAccent?: string
}

const AVATAR = { avatarUrl: optional(text), avatarAccent: optional(text) }

export type ChannelKind = 'text' | 'voice'

export interface ChannelRecord {
  /** Unique across communities. */
  id: string
  /** The page goes by the community that lists the channel. */
  communityId?: string
  kind: ChannelKind
  name: string
  topic?: string
  /** Ascending among the channels of the same kind. */
  position: number
  private?: boolean
  /** The room of a voice channel's call. */
  roomId?: string
  /** Members' AI tools may post here. */
  aiPosts?: boolean
  /** Both only in "community-list". The page keeps the current counts apart from the record. */
  unread?: number
  mentionUnread?: number
}

const channelRecord = recordOf<ChannelRecord>({
  id,
  communityId: optional(id),
  kind: oneOf('text', 'voice'),
  name: orElse(text, ''),
  topic: optional(text),
  position: place,
  private: optional(flag),
  roomId: optional(text),
  aiPosts: optional(flag),
  unread: optional(amount),
  mentionUnread: optional(amount),
})

export interface RoleRecord {
  id: string
  name: string
  /** The id of one of the `ROLE_COLOR_PRESETS`. */
  color: string
  /** A higher rank outranks a lower one. */
  rank: number
  permissions: number
  /** True for @everyone, which every member holds whether or not their `roleIds` list it. */
  managed: boolean
}

export const roleRecord = recordOf<RoleRecord>({
  id,
  name: orElse(text, ''),
  color: orElse(text, 'default'),
  rank: place,
  permissions: mask,
  managed: orElse(flag, false),
})

/** A bit in neither mask is inherited. */
/** What the sender saw of the values that it sets. Only what differs from it is meant; without it, everything is. */
export interface Seen<Values> {
  base?: Partial<Values>
}

export interface ChannelOverride {
  roleId: string
  allow: number
  deny: number
}

export const channelOverrides = listOf(recordOf<ChannelOverride>({ roleId: id, allow: mask, deny: mask }))

export interface InstalledBotRecord extends Avatar {
  botId: string
  name: string
  description?: string
  online: boolean
  permissions: number
  /** A scoped bot acts only in its `channelIds`; any other also in every channel that isn't private. */
  scoped: boolean
  channelIds?: readonly string[]
  commands?: readonly BotCommand[]
  /** Where its commands are offered. */
  commandChannelIds?: readonly string[]
}

const installedBot = recordOf<InstalledBotRecord>({
  botId: id,
  name: text,
  description: optional(text),
  ...AVATAR,
  online: orElse(flag, false),
  permissions: mask,
  scoped: orElse(flag, false),
  channelIds: optional(listOf(id)),
  commands: optional(uniqueListOf(botCommand, 'name')),
  commandChannelIds: optional(listOf(id)),
})

/** What anyone with a bot's link may know of it. */
export interface BotPublicCard extends Avatar {
  id: string
  name: string
  description?: string
  ownerHandle?: string
}

export const botPublicCard = recordOf<BotPublicCard>({
  id,
  name: text,
  description: optional(text),
  ...AVATAR,
  ownerHandle: optional(text),
})

export interface CommunityRecord {
  id: string
  name: string
  kind: CommunityKind
  ownerId: string
  /** Only those that the member may see. */
  channels: readonly ChannelRecord[]
  roles: readonly RoleRecord[]
  bots?: readonly InstalledBotRecord[]
  myPerms: CommunityPerms
  /** May hold names that this version doesn't know; a change sends them back as they are. */
  disabledFeatures?: readonly string[]
  iconUrl?: string
  iconAccent?: string
  showOwnerCrown?: boolean
  /** Absent when messages are kept forever. */
  channelRetentionDays?: number
  /** How far ahead a company's people may plan. */
  scheduleHorizonDays?: number
  workLocationsOff?: boolean
  workLimit?: WorkLimit
  leaveCarry?: LeaveCarryPolicy
  sickRetainYears?: number
  sickRetainGrace?: SickRetentionGrace
}

const communityPerms = recordOf<CommunityPerms>({
  community: mask,
  channels: orElse(byId(mask), {}),
  authority: optional(amount),
})

export const communityRecord = recordOf<CommunityRecord>({
  id,
  name: orElse(text, ''),
  kind: parseCommunityKind,
  ownerId: orElse(id, ''),
  channels: uniqueListOf(channelRecord, 'id'),
  roles: orElse(uniqueListOf(roleRecord, 'id'), []),
  bots: optional(uniqueListOf(installedBot, 'botId')),
  myPerms: orElse(communityPerms, { community: 0, channels: {} }),
  disabledFeatures: optional(listOf(text)),
  iconUrl: optional(text),
  iconAccent: optional(text),
  showOwnerCrown: optional(flag),
  channelRetentionDays: optional(between(1, Number.MAX_SAFE_INTEGER)),
  scheduleHorizonDays: optional(amount),
  workLocationsOff: optional(flag),
  workLimit: optional(workLimit),
  leaveCarry: optional(leaveCarryPolicy),
  sickRetainYears: optional(amount),
  sickRetainGrace: optional(sickRetentionGrace),
})

/** A member's job in a company. */
export interface MemberPosition {
  title?: string
  department?: string
  managerId?: string
  /** "YYYY-MM-DD" */
  startDate?: string
}

const memberPosition = recordOf<MemberPosition>({
  title: optional(text),
  department: optional(text),
  managerId: optional(id),
  startDate: optional(text),
})

export interface RosterMember extends Avatar, Omit<Presence, 'mobile'> {
  userId: string
  displayName: string
  /** The four digits of the handle. */
  discriminator?: string
  roleIds: readonly string[]
  position?: MemberPosition
  workingHours?: WorkingHoursProjection
  /** The current or the next absence. */
  absentUntil?: AbsenceWindow
}

export const rosterMember = recordOf<RosterMember>({
  userId: id,
  displayName: text,
  discriminator: optional(text),
  ...AVATAR,
  status: PRESENCE.status,
  lastSeen: PRESENCE.lastSeen,
  customStatus: PRESENCE.customStatus,
  roleIds: orElse(listOf(id), []),
  position: optional(memberPosition),
  workingHours: optional(workingHoursProjection),
  absentUntil: optional(absenceWindow),
})

export interface CommunityInviteLink {
  code: string
  uses: number
  /** Both absent for no limit. */
  maxUses?: number
  expiresAt?: number
  createdAt: number
}

export const inviteLink = recordOf<CommunityInviteLink>({
  code: id,
  uses: orElse(amount, 0),
  maxUses: optional(amount),
  expiresAt: optional(time),
  createdAt: orElse(time, 0),
})

export interface CommunityBanEntry extends Avatar {
  userId: string
  displayName: string
  discriminator?: string
  createdAt: number
  /** When a timed kick ends; null for a ban that lasts until it is lifted. */
  expiresAt: number | null
}

export const banEntry = recordOf<CommunityBanEntry>({
  userId: id,
  displayName: orElse(text, ''),
  discriminator: optional(text),
  ...AVATAR,
  createdAt: orElse(time, 0),
  expiresAt: orElse(time, null),
})

export interface AuditLogEntry {
  id: string
  ts: number
  /** An `AuditAction`, or one that this version doesn't know; likewise `targetKind`. */
  action: string
  actorId?: string
  /** Absent for a deleted account. */
  actorName?: string
  targetKind?: string
  targetId?: string
  targetName?: string
  /** Shown as it comes. */
  detail?: string
}

export const auditEntry = recordOf<AuditLogEntry>({
  id,
  ts: time,
  action: text,
  actorId: optional(id),
  actorName: optional(text),
  targetKind: optional(id),
  targetId: optional(id),
  targetName: optional(text),
  detail: optional(text),
})
