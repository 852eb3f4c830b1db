// Communities: their settings, roles, members, invites, bots and audit log.
import type { CommunityKind } from '../communities/kinds.ts'
import {
  auditEntry,
  banEntry,
  botPublicCard,
  channelOverrides,
  communityRecord,
  inviteLink,
  type MemberPosition,
  type RoleRecord,
  roleRecord,
  rosterMember,
  type Seen,
} from './community-records.ts'
import {
  amount,
  type FieldsOf,
  type FrameTable,
  flag,
  id,
  listOf,
  optional,
  orElse,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'

/** A patch holds only what is to change, so that it can't undo what someone else changed meanwhile. */
export interface CommunityPatch {
  name?: string
  iconAccent?: string
  showOwnerCrown?: boolean
  /** The whole list. */
  disabledFeatures?: readonly string[]
  /** 0 or null keeps messages forever. */
  channelRetentionDays?: number | null
}

export type RolePatch = Partial<Pick<RoleRecord, 'name' | 'color' | 'permissions'>>
export type NewRoleOptions = Partial<Pick<RoleRecord, 'permissions' | 'color' | 'rank'>>

/** Null clears a field. */
export type PositionPatch = { [Field in keyof MemberPosition]?: string | null }

/** What is absent has no limit. */
export interface InviteLimits {
  maxUses?: number
  /** In seconds. */
  expiresIn?: number
}

export type CommunityClientFrame =
  | { type: 'community-create'; name?: string; kind?: CommunityKind }
  | ({ type: 'community-update'; communityId: string } & CommunityPatch & Seen<CommunityPatch>)
  | { type: 'community-leave'; communityId: string }
  | { type: 'community-delete'; communityId: string }
  | { type: 'community-transfer-owner'; communityId: string; userId: string }
  | ({ type: 'community-role-create'; communityId: string; name: string } & NewRoleOptions)
  | ({ type: 'community-role-update'; communityId: string; roleId: string } & RolePatch & Seen<RolePatch>)
  | { type: 'community-role-delete'; communityId: string; roleId: string }
  /** Every role but @everyone, highest first. */
  | { type: 'community-roles-reorder'; communityId: string; orderedRoleIds: readonly string[] }
  | { type: 'community-overrides-req'; communityId: string }
  | { type: 'community-roster-req'; communityId: string }
  | {
      type: 'community-member-roles'
      communityId: string
      userId: string
      add?: readonly string[]
      remove?: readonly string[]
    }
  | ({ type: 'community-member-position-set'; communityId: string; userId: string } & PositionPatch)
  /** A kick; with `lockoutMs` the member can't rejoin for that long. */
  | { type: 'community-remove-member'; communityId: string; userId: string; lockoutMs?: number }
  | { type: 'community-ban'; communityId: string; userId: string }
  /** Also ends a timed kick. */
  | { type: 'community-unban'; communityId: string; userId: string }
  | { type: 'community-bans-req'; communityId: string }
  | ({ type: 'community-invite-create'; communityId: string } & InviteLimits)
  | { type: 'community-invite-list'; communityId: string }
  | { type: 'community-invite-revoke'; communityId: string; code: string }
  | { type: 'community-invite-peek'; code: string }
  | { type: 'community-invite-accept'; code: string }
  /** Also changes an installed bot. `channelIds` replaces its whole list; an empty one lifts the limit. */
  | ({
      type: 'community-bot-install'
      communityId: string
      botId: string
      permissions: number
      channelIds?: readonly string[]
    } & Seen<{ permissions: number }>)
  | { type: 'community-bot-uninstall'; communityId: string; botId: string }
  | { type: 'bot-peek-req'; botId: string }
  | { type: 'community-audit-req'; communityId: string; beforeTs?: number; beforeId?: string; action?: string }

const INVITE_INFO = {
  code: id,
  valid: orElse(flag, false),
  communityId: optional(id),
  name: optional(text),
  iconAccent: optional(text),
  iconUrl: optional(text),
  memberCount: optional(amount),
  /** An `InviteRejectReason`. "already-member" comes with `valid` true. */
  reason: optional(id),
  /** The end of a timed kick. */
  lockedUntil: optional(time),
}

/** What an invite code leads to. */
export type InviteInfo = FieldsOf<typeof INVITE_INFO>

export const COMMUNITY_FRAMES = {
  /** Every community of the account: one that isn't listed is gone. */
  'community-list': { communities: uniqueListOf(communityRecord, 'id') },
  'community-upsert': { community: communityRecord },
  'community-removed': { communityId: id },
  /** `error` is shown as it comes. `for` is the refused frame's type, `ref` its `refusalRef`. */
  'community-error': { error: orElse(text, 'Could not complete that.'), for: optional(text), ref: optional(text) },
  'community-roster': { communityId: id, members: listOf(rosterMember) },
  /** `added` also holds members who changed. */
  'community-member-delta': {
    communityId: id,
    added: optional(listOf(rosterMember)),
    removedIds: optional(listOf(id)),
  },
  'community-role-upsert': { communityId: id, role: roleRecord },
  'community-role-removed': { communityId: id, roleId: id },
  'community-overrides': {
    communityId: id,
    channels: listOf(recordOf({ channelId: id, overrides: channelOverrides })),
  },
  'community-invites': { communityId: id, invites: uniqueListOf(inviteLink, 'code') },
  'community-invite-info': INVITE_INFO,
  'community-bans': { communityId: id, bans: uniqueListOf(banEntry, 'userId') },
  /** Newest first; `beforeId` and `action` as they were asked. */
  'community-audit': {
    communityId: id,
    entries: uniqueListOf(auditEntry, 'id'),
    more: orElse(flag, false),
    beforeId: optional(id),
    action: optional(id),
  },
  'community-bot-status': { communityId: id, botId: id, online: flag },
  /** `bot` is null when there is no such bot. */
  'bot-peek': { botId: id, bot: orElse(botPublicCard, null) },
} satisfies FrameTable
