// Roles being given and taken. One change is on the wire at a time, and is done when the roster shows it.
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { filterKept } from '../../../ground/chat/identity.ts'
import { patched } from '../../../ground/state/records.ts'
import type { Roster } from '../types.ts'

interface Target {
  roleId: string
  userId: string
}

export interface MemberRoleOp extends Target {
  add: boolean
}

interface QueueState {
  queue: readonly MemberRoleOp[]
  /** Set while the head of the queue is on the wire. */
  sent: { at: number } | null
  failed: readonly MemberRoleOp[]
  /** For screen readers. `seq` grows with each sentence, so that the same one can be said twice. */
  note: { text: string; seq: number }
}

export const EMPTY_QUEUE: QueueState = { queue: [], sent: null, failed: [], note: { text: '', seq: 0 } }

export const sameTarget = (a: Target) => (b: Target) => a.roleId === b.roleId && a.userId === b.userId

const withoutTarget = (ops: readonly MemberRoleOp[], target: Target) => ops.filter((op) => !sameTarget(target)(op))

const holds = (roster: Roster | undefined, { roleId, userId }: Target) =>
  roster?.[userId]?.roleIds.includes(roleId) ?? false

const nameIn = (roster: Roster | undefined, { userId }: Target) => roster?.[userId]?.displayName ?? 'this member'

const withoutHead = (state: QueueState, said?: string): QueueState => ({
  ...state,
  queue: state.queue.slice(1),
  sent: null,
  note: said ? { text: said, seq: state.note.seq + 1 } : state.note,
})

/** What the target's checkbox shows. */
export const shownIn = ({ queue }: QueueState, roster: Roster | undefined, target: Target): boolean =>
  queue.findLast(sameTarget(target))?.add ?? holds(roster, target)

/** Drops what the roster shows as done, and what has lost its role or its member. */
export function settled(state: QueueState, roster: Roster | undefined, roles: readonly RoleRecord[]): QueueState {
  const isLive = (op: MemberRoleOp) => roles.some(({ id }) => id === op.roleId) && (!roster || op.userId in roster)
  const isDone = (op: MemberRoleOp) => roster !== undefined && holds(roster, op) === op.add
  const [head] = state.queue
  if (head && !isLive(head)) return settled(withoutHead(state), roster, roles)
  if (head && isDone(head)) {
    const said = `${head.add ? 'Added' : 'Removed'} ${nameIn(roster, head)}.`
    return settled(withoutHead(state, state.sent ? said : undefined), roster, roles)
  }
  return patched(state, {
    queue: filterKept(state.queue, isLive),
    failed: filterKept(state.failed, (op) => isLive(op) && !isDone(op)),
  })
}

export function withHeadFailed(state: QueueState, roster: Roster | undefined): QueueState {
  const [head] = state.queue
  if (!head || !state.sent) return state
  const said = `Couldn’t ${head.add ? 'add' : 'remove'} ${nameIn(roster, head)}. Try again.`
  return { ...withoutHead(state, said), failed: [...withoutTarget(state.failed, head), head] }
}

export const unsent = ({ queue, sent }: QueueState): readonly MemberRoleOp[] => (sent ? queue.slice(1) : queue)

/** A change that wasn't sent yet is cancelled; one on the wire gets its reverse queued behind it. */
export function toggled(state: QueueState, roster: Roster | undefined, target: Target): QueueState {
  const add = !shownIn(state, roster, target)
  const kept = {
    ...state,
    queue: [...state.queue.slice(0, state.sent ? 1 : 0), ...withoutTarget(unsent(state), target)],
    failed: withoutTarget(state.failed, target),
  }
  return shownIn(kept, roster, target) === add ? kept : { ...kept, queue: [...kept.queue, { ...target, add }] }
}

export function retried(state: QueueState, target: Target): QueueState {
  const op = state.failed.find(sameTarget(target))
  return op ? { ...state, failed: withoutTarget(state.failed, op), queue: [...state.queue, op] } : state
}
