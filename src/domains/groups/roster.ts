import { sameCustomStatus } from '../../../shared/custom-status.ts'
import type { GroupMember, GroupRecord, ServerFrameOf } from '../../../shared/frames/index.ts'
import { keptIfEqual, mapKept, reconciled } from '../../ground/chat/identity.ts'
import { pruneWhere } from '../../ground/chat/prune.ts'
import { type ByKey, patched, withKey, without } from '../../ground/state/records.ts'

/** The account's groups, and what it is doing about them. */
export interface Roster {
  groups: ByKey<GroupRecord>
  calls: ByKey<readonly string[]>
  /** The group whose call this account is in. */
  ownCall: string | null
  /** `createGroup` has had no answer yet, or waits for a connection. */
  creating: 'sent' | 'waiting' | null
}

export const NO_ROSTER: Roster = { groups: {}, calls: {}, ownCall: null, creating: null }

/** Unchanged members keep their objects: they are the senders of memoised rows. */
export function withGroup(roster: Roster, fresh: GroupRecord): Roster {
  const held = roster.groups[fresh.id]
  const members = reconciled(held?.members, fresh.members, (member) => member.userId)
  return patched(roster, { groups: withKey(roster.groups, fresh.id, keptIfEqual(held, { ...fresh, members })) })
}

export const prunedRoster = (roster: Roster, keep: (groupId: string) => boolean): Roster =>
  patched(roster, { groups: pruneWhere(roster.groups, keep), calls: pruneWhere(roster.calls, keep) })

export function withCallState(roster: Roster, { groupId, participantIds }: ServerFrameOf<'group-call-state'>): Roster {
  const { calls } = roster
  const participants = keptIfEqual(calls[groupId], participantIds)
  return patched(roster, {
    calls: participants.length > 0 ? withKey(calls, groupId, participants) : without(calls, groupId),
  })
}

export function withPresence(roster: Roster, presence: ServerFrameOf<'presence'>): Roster {
  const { userId, status, lastSeen, customStatus } = presence
  const isCurrent = (member: GroupMember) =>
    member.status === status && member.lastSeen === lastSeen && sameCustomStatus(member.customStatus, customStatus)
  const update = (member: GroupMember) =>
    member.userId !== userId || isCurrent(member) ? member : { ...member, status, lastSeen, customStatus }

  const groups = Object.values(roster.groups).reduce(
    (all, group) => withKey(all, group.id, patched(group, { members: mapKept(group.members, update) })),
    roster.groups,
  )
  return patched(roster, { groups })
}
