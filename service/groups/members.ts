// Creating a group, adding to it and leaving it. A newcomer may read all of its history.
import { cleanDisplayName } from '../../shared/display-name.ts'
import { MAX_GROUP_NAME_LEN } from '../../shared/limits.ts'
import { cutText } from '../../shared/text.ts'
import { evictIfBarred } from '../calls/admission.ts'
import { announceGroupCall, leaveGroupCall } from '../calls/group-calls.ts'
import { conversationList } from '../chat/conversations.ts'
import { deleteThread } from '../chat/messages.ts'
import { deleteSide, joinSide } from '../chat/sides.ts'
import { flag, id, listOf, optional, text } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { areFriends } from '../friends/relations.ts'
import { usersInRoom } from '../rooms/members.ts'
import { updateRow } from '../store/table.ts'
import { seatIn } from './chat.ts'
import { type Group, groups, groupsOf, groupWith } from './records.ts'
import { announceGroup, groupRecordsOf } from './views.ts'

const REFUSALS = {
  nobody: 'Choose at least one friend for the group.',
  stranger: 'You can only add your friends to a group.',
  outsider: "You're not in this group any more.",
  notOwner: "Only the group's owner can change that.",
}

const refuse = (caller: Caller, why: keyof typeof REFUSALS) =>
  caller.send({ type: 'group-error', error: REFUSALS[why] })

/**
 * The newcomers' sides must exist before their conversation list is built. The group itself is
 * sent before that list, so a client knows the group by the time a conversation refers to it.
 */
function welcome(ctx: Context, group: Group, newIds: readonly string[]) {
  for (const userId of newIds) joinSide(ctx, seatIn(group.id, userId))
  announceGroup(ctx, group)
  for (const userId of newIds) sendTo(ctx, userId, conversationList(ctx, userId))
  announceGroupCall(ctx, group.id)
}

/**
 * Checks neither friendship nor an empty list, so that's up to the caller. Without a roomId the
 * group gets a new room.
 */
export function openGroup(
  ctx: Context,
  ownerId: string,
  otherIds: readonly string[],
  name = '',
  roomId?: string,
): Group {
  // The set drops repeats and keeps the order of first appearance, with the owner in front: owner
  // a with b, b, a gives a, b. Later the succession depends on that order.
  const group: Group = {
    id: newId(ctx, 'g'),
    name: cutText(cleanDisplayName(name), MAX_GROUP_NAME_LEN),
    ownerId,
    memberIds: [...new Set([ownerId, ...otherIds])],
    roomId: roomId ?? newId(ctx, 'r'),
    aiPosts: false,
  }
  groups(ctx).set(group.id, group)
  welcome(ctx, group, group.memberIds)
  return group
}

/** The unnamed group of exactly these people, or else a new one, with this room. */
export function groupForCall(ctx: Context, ownerId: string, memberIds: readonly string[], roomId: string): Group {
  // Equal length plus every id found means the same people, in whatever order. That holds only if
  // memberIds names nobody twice.
  const held = groupsOf(ctx, ownerId).find(
    (group) =>
      group.name === '' &&
      group.memberIds.length === memberIds.length &&
      memberIds.every((userId) => group.memberIds.includes(userId)) &&
      usersInRoom(ctx, group.roomId).length === 0, // nobody loses a running call
  )
  if (!held) return openGroup(ctx, ownerId, memberIds, '', roomId)
  // The kept group moves to the new call's room. The room is part of the record that members hold,
  // so they have to be sent it again.
  const group = updateRow(groups(ctx), held.id, { roomId })
  announceGroup(ctx, group)
  return group
}

function create(ctx: Context, caller: Caller, { memberIds, name }: { memberIds: string[]; name?: string }) {
  // One's own id is dropped first, so a list with only the caller in it counts as empty and isn't
  // mistaken for a stranger.
  const otherIds = memberIds.filter((userId) => userId !== caller.userId)
  if (otherIds.length === 0) return refuse(caller, 'nobody')
  if (!otherIds.every((userId) => areFriends(ctx, caller.userId, userId))) return refuse(caller, 'stranger')
  openGroup(ctx, caller.userId, otherIds, name)
}

/**
 * Any member may add their own friends, not just the owner. Someone who is already in is passed
 * over silently, before the friendship is looked at.
 */
function addMember(ctx: Context, caller: Caller, { groupId, userId }: { groupId: string; userId: string }) {
  const group = groupWith(ctx, caller.userId, groupId)
  if (!group) return refuse(caller, 'outsider')
  if (group.memberIds.includes(userId)) return
  if (!areFriends(ctx, caller.userId, userId)) return refuse(caller, 'stranger')
  // The new id goes to the end, which keeps memberIds in order of joining. Everyone gets the
  // changed group, but only the newcomer is welcomed with a conversation list.
  welcome(ctx, updateRow(groups(ctx), groupId, { memberIds: [...group.memberIds, userId] }), [userId])
}

/** The longest-standing member follows an owner who leaves. With the last member, the group and its messages go. */
function leave(ctx: Context, { userId }: Caller, { groupId }: { groupId: string }) {
  const group = groupWith(ctx, userId, groupId)
  if (!group) return
  // The call and the member's side of the chat are dealt with while the group row still exists,
  // since the last member's leaving deletes it further down.
  leaveGroupCall(ctx, userId, groupId)
  evictIfBarred(ctx, userId, group.roomId)
  deleteSide(ctx, seatIn(groupId, userId))
  // Sent directly, because the announcement below goes only to those who remain.
  sendTo(ctx, userId, { type: 'group-removed', groupId })
  const memberIds = group.memberIds.filter((each) => each !== userId)
  // When owner a leaves a, b, c, the group passes to b. When the last member leaves, there's no
  // first id, ownerId is undefined, and the group and its thread are deleted instead.
  const ownerId = group.ownerId === userId ? memberIds[0] : group.ownerId
  if (ownerId) return announceGroup(ctx, updateRow(groups(ctx), groupId, { memberIds, ownerId }))
  groups(ctx).delete(groupId)
  deleteThread(ctx, groupId)
}

function setAiPosts(ctx: Context, caller: Caller, { groupId, allow }: { groupId: string; allow: boolean }) {
  // For a non-member or an unknown group the left side is undefined, which equals no user id, so
  // they're refused in the same words as a member who isn't the owner.
  if (groupWith(ctx, caller.userId, groupId)?.ownerId !== caller.userId) return refuse(caller, 'notOwner')
  announceGroup(ctx, updateRow(groups(ctx), groupId, { aiPosts: allow }))
}

export const groupMembers: Domain = {
  frames: [
    on('group-create', { memberIds: listOf(id), name: optional(text) }, create),
    on('group-add-member', { groupId: id, userId: id }, addMember),
    on('group-leave', { groupId: id }, leave),
    on('group-ai-set', { groupId: id, allow: flag }, setAiPosts),
  ],
  greet: (ctx, caller) => caller.send({ type: 'group-list', groups: groupRecordsOf(ctx, caller.userId) }),
}
