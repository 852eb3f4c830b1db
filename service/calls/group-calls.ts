// Who is in a group's call. It doesn't ring: its start leaves a notice in the thread.
import { UPDATE_RECONNECT_HOLD_MS } from '../../shared/limits.ts'
import { post } from '../chat/sending.ts'
import { id } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { seatIn } from '../groups/chat.ts'
import { type Group, groups, groupsOf, groupWith } from '../groups/records.ts'
import { transientTable } from '../store/table.ts'

/** By group: each participant's connection, and when one last dropped. Coming back after a drop starts no new call. */
const calls = transientTable<{ callers: Map<string, Caller>; droppedAt: number }>()

const stateOf = (ctx: Context, group: Group) => ({
  type: 'group-call-state' as const,
  groupId: group.id,
  participantIds: [...(calls(ctx).get(group.id)?.callers.keys() ?? [])],
})

/** Also for a change of the group's members. */
export function announceGroupCall(ctx: Context, groupId: string): void {
  const group = groups(ctx).get(groupId)
  if (!group || !calls(ctx).has(groupId)) return
  for (const userId of group.memberIds) sendTo(ctx, userId, stateOf(ctx, group))
}

function join(ctx: Context, caller: Caller, { groupId }: { groupId: string }) {
  if (!groupWith(ctx, caller.userId, groupId)) return
  const call = calls(ctx).get(groupId) ?? { callers: new Map<string, Caller>(), droppedAt: -Infinity }
  const starts = call.callers.size === 0 && ctx.clock.monotonic() - call.droppedAt > UPDATE_RECONNECT_HOLD_MS
  call.callers.set(caller.userId, caller)
  calls(ctx).set(groupId, call)
  if (starts) post(ctx, seatIn(groupId, caller.userId), { body: '', kind: 'call' })
  announceGroupCall(ctx, groupId)
}

export function leaveGroupCall(ctx: Context, userId: string, groupId: string): void {
  const call = calls(ctx).get(groupId)
  if (!call?.callers.delete(userId)) return
  announceGroupCall(ctx, groupId)
  if (call.callers.size === 0) calls(ctx).delete(groupId)
}

export const groupCalls: Domain = {
  frames: [
    on('group-call-join', { groupId: id }, join),
    on('group-call-leave', { groupId: id }, (ctx, caller, { groupId }) => {
      // The call may have moved on to another device of this person.
      if (calls(ctx).get(groupId)?.callers.get(caller.userId) === caller) leaveGroupCall(ctx, caller.userId, groupId)
    }),
  ],
  greet(ctx, { userId, send }) {
    const states = groupsOf(ctx, userId).map((group) => stateOf(ctx, group))
    for (const state of states) if (state.participantIds.length > 0) send(state)
  },
  farewell(ctx, caller) {
    for (const [groupId, call] of calls(ctx)) {
      if (call.callers.get(caller.userId) !== caller) continue
      call.callers.delete(caller.userId)
      call.droppedAt = ctx.clock.monotonic()
      announceGroupCall(ctx, groupId)
    }
  },
}
