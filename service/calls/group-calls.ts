// Who is in a group's call. It doesn't ring: its start leaves a notice in the thread.
import { post } from '../chat/sending.ts'
import { id } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { seatIn } from '../groups/chat.ts'
import { type Group, groups, groupsOf, groupWith } from '../groups/records.ts'
import { transientTable } from '../store/table.ts'

/** A client joins again by itself as soon as it is connected. */
const RETURN_MS = 5000

/** By group: the connections, by login. */
const calls = transientTable<Map<string, Caller>>()

/** By login: the group from whose call its connection dropped. */
const dropped = transientTable<string>()
const connectedAt = new WeakMap<Caller, number>()

/** A person is listed for as long as any of their devices is in the call. */
const participantsOf = (ctx: Context, groupId: string) => [
  ...new Set([...(calls(ctx).get(groupId)?.values() ?? [])].map(({ userId }) => userId)),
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

function returns(ctx: Context, caller: Caller, groupId: string): boolean {
  const age = ctx.clock.monotonic() - (connectedAt.get(caller) ?? Number.NEGATIVE_INFINITY)
  return dropped(ctx).get(caller.sessionId) === groupId && age < RETURN_MS
}

function join(ctx: Context, caller: Caller, { groupId }: { groupId: string }) {
  if (!groupWith(ctx, caller.userId, groupId)) return
  const call = calls(ctx).get(groupId) ?? new Map<string, Caller>()
  const starts = call.size === 0 && !returns(ctx, caller, groupId)
  dropped(ctx).delete(caller.sessionId)
  call.set(caller.sessionId, caller)
  calls(ctx).set(groupId, call)
  if (starts) post(ctx, seatIn(groupId, caller.userId), { body: '', kind: 'call' })
  announceGroupCall(ctx, groupId)
}

function removeDevice(ctx: Context, groupId: string, { sessionId, userId }: Caller) {
  if (!calls(ctx).get(groupId)?.delete(sessionId)) return
  if (!participantsOf(ctx, groupId).includes(userId)) announceGroupCall(ctx, groupId)
}

function hangUp(ctx: Context, groupId: string, caller: Caller) {
  dropped(ctx).delete(caller.sessionId)
  removeDevice(ctx, groupId, caller)
  if (calls(ctx).get(groupId)?.size === 0) calls(ctx).delete(groupId)
}

/** With all devices. */
export function leaveGroupCall(ctx: Context, userId: string, groupId: string): void {
  const callers = [...(calls(ctx).get(groupId)?.values() ?? [])]
  for (const caller of callers) if (caller.userId === userId) hangUp(ctx, groupId, caller)
}

export const groupCalls: Domain = {
  frames: [
    on('group-call-join', { groupId: id }, join),
    on('group-call-leave', { groupId: id }, (ctx, caller, { groupId }) => hangUp(ctx, groupId, caller)),
  ],
  greet(ctx, caller) {
    const { userId, send } = caller
    connectedAt.set(caller, ctx.clock.monotonic())
    const states = groupsOf(ctx, userId).map((group) => stateOf(ctx, group))
    for (const state of states) if (state.participantIds.length > 0) send(state)
  },
  farewell(ctx, caller) {
    for (const [groupId, call] of calls(ctx)) {
      // The login may have a newer connection, which has joined again.
      if (call.get(caller.sessionId) !== caller) continue
      dropped(ctx).set(caller.sessionId, groupId)
      removeDevice(ctx, groupId, caller)
    }
  },
}
