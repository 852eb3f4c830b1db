/*
 * Applies the server's news about members, roles and presence to the records, returning records
 * instead of changing the ones it gets. Full member lists and deltas both pass through `rosterOf`,
 * which keeps the objects of unchanged members, so that comparing by identity tells what really
 * changed. Removing a role touches the roster and the community's role list, and presence touches
 * each loaded roster that holds the user.
 */
import { sameCustomStatus } from '../../../shared/custom-status.ts'
import type { RosterMember, ServerFrameOf } from '../../../shared/frames/index.ts'
import { filterKept, keptIfEqual } from '../../ground/chat/identity.ts'
import { patched, withKey } from '../../ground/state/records.ts'
import { withCommunityPatched } from './records.ts'
import type { Records, Roster } from './types.ts'

/** Unchanged members keep their objects, and an unchanged roster its own. Of two copies of a member the later counts. */
function rosterOf(held: Roster | undefined, members: readonly RosterMember[]): Roster {
  const roster = Object.fromEntries(
    members.map((member) => [member.userId, keptIfEqual(held?.[member.userId], member)]),
  )
  if (!held) return roster
  // The lengths must be compared too: going from members a and b to a alone, every remaining id
  // matches, and the removal would be missed.
  const ids = Object.keys(roster)
  return ids.length === Object.keys(held).length && ids.every((id) => roster[id] === held[id]) ? held : roster
}

const withRoster = (records: Records, communityId: string, roster: Roster) =>
  patched(records, { communityRosters: withKey(records.communityRosters, communityId, roster) })

export const withMembers = (records: Records, communityId: string, members: readonly RosterMember[]): Records =>
  withRoster(records, communityId, rosterOf(records.communityRosters[communityId], members))

/** Does nothing while the roster isn't loaded. */
function withMembersChanged(
  records: Records,
  communityId: string,
  change: (members: RosterMember[]) => RosterMember[],
) {
  const held = records.communityRosters[communityId]
  // Building a roster from a delta alone would give one with just the added members, which would
  // then pass for loaded.
  return held ? withMembers(records, communityId, change(Object.values(held))) : records
}

export function withMemberDelta(records: Records, delta: ServerFrameOf<'community-member-delta'>): Records {
  // Added members go behind the held ones, so a new copy replaces the old. Removal comes last, so
  // an id in both lists ends up removed.
  const removed = new Set(delta.removedIds)
  return withMembersChanged(records, delta.communityId, (members) =>
    members.concat(delta.added ?? []).filter(({ userId }) => !removed.has(userId)),
  )
}

export function withoutRole(
  records: Records,
  { communityId, roleId }: ServerFrameOf<'community-role-removed'>,
): Records {
  const stripped = withMembersChanged(records, communityId, (members) =>
    members.map((member) => patched(member, { roleIds: filterKept(member.roleIds, (id) => id !== roleId) })),
  )
  // Continues from `stripped`, since starting from `records` would lose the change to the roster.
  // The role leaves the community even when no roster is loaded.
  return withCommunityPatched(stripped, communityId, ({ roles }) => ({
    roles: filterKept(roles, ({ id }) => id !== roleId),
  }))
}

export function withPresence(
  records: Records,
  { userId, status, lastSeen, customStatus }: ServerFrameOf<'presence'>,
): Records {
  // Reading the rosters from the original records is fine here, because each step replaces only
  // the roster of its own community.
  return Object.entries(records.communityRosters).reduce((changed, [communityId, roster]) => {
    const held = roster[userId]
    if (!held) return changed
    // An equal custom status gives false, which spreads to nothing, so the member keeps the status
    // object it already has.
    const custom = !sameCustomStatus(held.customStatus, customStatus) && { customStatus }
    return withRoster(changed, communityId, withKey(roster, userId, patched(held, { status, lastSeen, ...custom })))
  }, records)
}
