// One function for each request that keeps no state. A field that is `undefined` doesn't reach the wire.
import type {
  AuditLogEntry,
  ChannelKind,
  ChannelPatch,
  CommunityPatch,
  InviteLimits,
  MentionEntry,
  NewRoleOptions,
  PositionPatch,
  RolePatch,
} from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'

type Ids = readonly string[]

/** Each returns whether its frame was written just now. Nothing changes here until the server's answer comes. */
export const communityRequests = (send: Send) => ({
  ...settingsRequests(send),
  ...channelRequests(send),
  ...messageRequests(send),
  ...roleRequests(send),
  ...memberRequests(send),
  ...accessRequests(send),
})

/** The fields of `draft` that differ from `held`, so that a save can't undo what someone else changed meanwhile. */
export function changedFields<Draft extends object>(held: NoInfer<Partial<Draft>>, draft: Draft): Partial<Draft> {
  // With name "Crew" and colour 1 held, a draft of "Crew" and colour 2 gives just the colour. Only
  // the draft's own fields are looked at, so a field that it lacks is never reported.
  const changed: Partial<Draft> = {}
  // Compares by identity: an array or object that was rebuilt with equal content counts as
  // changed. Keep the held reference for such fields when they weren't edited.
  for (const field in draft) if (draft[field] !== held[field]) changed[field] = draft[field]
  return changed
}

/**
 * `communityRequests` names these groups before they are defined, which works because it runs only
 * when called, after the module has loaded. It spreads them into one object, so a function name
 * must be unique across the groups, or the later group replaces the earlier one. For the audit
 * log, `cursor` has to be the last held entry of the same filter, because `applyCommunityAudit`
 * drops an older page that doesn't continue from it.
 */
const settingsRequests = (send: Send) => ({
  leaveCommunity: (communityId: string) => send({ type: 'community-leave', communityId }),
  // The patch is spread last and lies flat beside `type` and `communityId`, so it must not have
  // fields with those names.
  updateCommunity: (communityId: string, patch: CommunityPatch) =>
    send({ type: 'community-update', communityId, ...patch }),
  deleteCommunity: (communityId: string) => send({ type: 'community-delete', communityId }),
  transferCommunityOwner: (communityId: string, userId: string) =>
    send({ type: 'community-transfer-owner', communityId, userId }),
  /** `cursor`: the last entry that is held, for the next older page. */
  requestCommunityAudit: (
    communityId: string,
    cursor?: Pick<AuditLogEntry, 'id' | 'ts'> | null,
    action?: string | null,
  ) =>
    send({
      type: 'community-audit-req',
      communityId,
      beforeTs: cursor?.ts,
      beforeId: cursor?.id,
      action: action || undefined,
    }),
})

const channelRequests = (send: Send) => ({
  createChannel: (communityId: string, kind: ChannelKind, name: string, topic?: string) =>
    send({ type: 'channel-create', communityId, kind, name, topic }),
  updateChannel: (communityId: string, channelId: string, patch: ChannelPatch) =>
    send({ type: 'channel-update', communityId, channelId, ...patch }),
  setChannelAiPosts: (communityId: string, channelId: string, allow: boolean) =>
    send({ type: 'channel-ai-set', communityId, channelId, allow }),
  deleteChannel: (communityId: string, channelId: string) => send({ type: 'channel-delete', communityId, channelId }),
  // Takes the ids in their new order, not a move of one channel.
  reorderChannels: (communityId: string, orderedChannelIds: Ids) =>
    send({ type: 'channel-reorder', communityId, orderedChannelIds }),
})

const messageRequests = (send: Send) => ({
  // `baseEditedAt` goes along only when the caller gives it. The new body and its mentions travel
  // together, so a caller that changes the text has to pass the mentions that belong to it.
  editChannelMessage: (
    communityId: string,
    channelId: string,
    messageId: string,
    newBody: string,
    mentions: MentionEntry[],
    baseEditedAt?: number,
  ) => send({ type: 'channel-edit', communityId, channelId, messageId, newBody, mentions, baseEditedAt }),
  deleteChannelMessage: (communityId: string, channelId: string, messageId: string) =>
    send({ type: 'channel-delete-msg', communityId, channelId, messageId }),
  // `add` states which way the reaction goes, so the caller decides that from what it shows.
  // Nothing here looks up whether the person has reacted already.
  reactChannelMessage: (communityId: string, channelId: string, messageId: string, emoji: string, add: boolean) =>
    send({ type: 'channel-react', communityId, channelId, messageId, emoji, add }),
  // Pinning and unpinning are one frame, told apart by `pinned`.
  pinChannelMessage: (communityId: string, channelId: string, messageId: string, pinned: boolean) =>
    send({ type: 'channel-pin', communityId, channelId, messageId, pinned }),
  requestChannelPins: (communityId: string, channelId: string) =>
    send({ type: 'channel-pins-req', communityId, channelId }),
  sendChannelTyping: (communityId: string, channelId: string, isTyping: boolean) =>
    send({ type: 'channel-typing', communityId, channelId, isTyping }),
})

const roleRequests = (send: Send) => ({
  createRole: (communityId: string, name: string, options?: NewRoleOptions) =>
    send({ type: 'community-role-create', communityId, name, ...options }),
  updateRole: (communityId: string, roleId: string, patch: RolePatch) =>
    send({ type: 'community-role-update', communityId, roleId, ...patch }),
  deleteRole: (communityId: string, roleId: string) => send({ type: 'community-role-delete', communityId, roleId }),
  // Sends differences, not the member's full list of roles: to swap one role for another, put the
  // new id in `add` and the old one in `remove`. Either can be left out.
  setMemberRoles: (communityId: string, userId: string, add?: Ids, remove?: Ids) =>
    send({ type: 'community-member-roles', communityId, userId, add, remove }),
  reorderRoles: (communityId: string, orderedRoleIds: Ids) =>
    send({ type: 'community-roles-reorder', communityId, orderedRoleIds }),
  // Both masks are sent each time, so a caller that changes one bit of `allow` must pass the
  // `deny` it wants to keep.
  setChannelOverride: (communityId: string, channelId: string, roleId: string, allow: number, deny: number) =>
    send({ type: 'channel-set-override', communityId, channelId, roleId, allow, deny }),
  requestChannelOverrides: (communityId: string, channelId: string) =>
    send({ type: 'channel-overrides-req', communityId, channelId }),
})

const memberRequests = (send: Send) => ({
  // `lockoutMs` is a length of time and not the moment of its end: ten minutes is 600_000. Without
  // it the frame carries no lockout.
  removeCommunityMember: (communityId: string, userId: string, lockoutMs?: number) =>
    send({ type: 'community-remove-member', communityId, userId, lockoutMs }),
  setMemberPosition: (communityId: string, userId: string, patch: PositionPatch) =>
    send({ type: 'community-member-position-set', communityId, userId, ...patch }),
  banCommunityMember: (communityId: string, userId: string) => send({ type: 'community-ban', communityId, userId }),
  unbanCommunityMember: (communityId: string, userId: string) => send({ type: 'community-unban', communityId, userId }),
  requestCommunityBans: (communityId: string) => send({ type: 'community-bans-req', communityId }),
})

const accessRequests = (send: Send) => ({
  // The limits lie flat in the frame; without them it names only the community.
  createCommunityInvite: (communityId: string, limits?: InviteLimits) =>
    send({ type: 'community-invite-create', communityId, ...limits }),
  requestCommunityInvites: (communityId: string) => send({ type: 'community-invite-list', communityId }),
  revokeCommunityInvite: (communityId: string, code: string) =>
    send({ type: 'community-invite-revoke', communityId, code }),
  // Leaving `channelIds` out and passing an empty list are different frames: the first has no such
  // field, the second has an empty one.
  installCommunityBot: (communityId: string, botId: string, permissions: number, channelIds?: Ids) =>
    send({ type: 'community-bot-install', communityId, botId, permissions, channelIds }),
  uninstallCommunityBot: (communityId: string, botId: string) =>
    send({ type: 'community-bot-uninstall', communityId, botId }),
})
