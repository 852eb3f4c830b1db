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

/** By group: the connections, by login, and when one last dropped. Coming back after a drop starts no new call. */
const calls = transientTable<{ callers: Map<string, Caller>; droppedAt: number }>()

/** A person is listed for as long as any of their devices is in the call. */
const participantsOf = (ctx: Context, groupId: string) => [
  ...new Set([...(calls(ctx).get(groupId)?.callers.values() ?? [])].map(({ userId }) => userId)),
]

const stateOf = (ctx: Context, { id: groupId }: Group) => ({
  type: 'group-call-state' as const,
  groupId,
  participantIds: participantsOf(ctx, groupId),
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
  call.callers.set(caller.sessionId, caller)
  calls(ctx).set(groupId, call)
  if (starts) post(ctx, seatIn(groupId, caller.userId), { body: '', kind: 'call' })
  announceGroupCall(ctx, groupId)
}

function removeDevice(ctx: Context, groupId: string, { sessionId, userId }: Caller) {
  if (!calls(ctx).get(groupId)?.callers.delete(sessionId)) return
  if (!participantsOf(ctx, groupId).includes(userId)) announceGroupCall(ctx, groupId)
}

function hangUp(ctx: Context, groupId: string, caller: Caller) {
  removeDevice(ctx, groupId, caller)
  if (calls(ctx).get(groupId)?.callers.size === 0) calls(ctx).delete(groupId)
}

/** With all devices. */
export function leaveGroupCall(ctx: Context, userId: string, groupId: string): void {
  const callers = [...(calls(ctx).get(groupId)?.callers.values() ?? [])]
  for (const caller of callers) if (caller.userId === userId) hangUp(ctx, groupId, caller)
}

export const groupCalls: Domain = {
  frames: [
    on('group-call-join', { groupId: id }, join),
    on('group-call-leave', { groupId: id }, (ctx, caller, { groupId }) => hangUp(ctx, groupId, caller)),
  ],
  greet(ctx, { userId, send }) {
    const states = groupsOf(ctx, userId).map((group) => stateOf(ctx, group))
    for (const state of states) if (state.participantIds.length > 0) send(state)
  },
  farewell(ctx, caller) {
    for (const [groupId, call] of calls(ctx)) {
      // The login may have a newer connection, which has joined again.
      if (call.callers.get(caller.sessionId) !== caller) continue
      call.droppedAt = ctx.clock.monotonic()
      removeDevice(ctx, groupId, caller)
    }
  },
}
