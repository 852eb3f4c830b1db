// What a member's row says, and what may be done to the member.
import { isolate } from '../../../../shared/bidi.ts'
import type { GrantScope } from '../../../../shared/communities/authority.ts'
import { resolveRoleColor } from '../../../../shared/communities/role-colors.ts'
import type { RoleRecord, RosterMember } from '../../../../shared/frames/index.ts'
import type { ChannelPermFlags } from '../../../../shared/permissions.ts'
import { type WorkLocation, type WorkOffice, workPresenceLabel } from '../../../../shared/time/work-location.ts'
import { absenceAt, absenceLabel, workingHoursAt, workingHoursLabel } from '../../../../shared/time/working-hours.ts'

/**
 * Expects the roles highest first. A held role whose colour doesn't resolve is passed over, so a
 * member with an uncoloured top role takes the colour of the next one down that has one.
 */
export const nameColorOf = ({ roleIds }: RosterMember, rolesByRank: readonly RoleRecord[]): string | undefined =>
  resolveRoleColor(rolesByRank.find(({ id, color }) => roleIds.includes(id) && resolveRoleColor(color))?.color)

/**
 * Empty strings and missing pieces are dropped, so no separator is left dangling: `joined(', ',
 * false, 'Remote')` is just 'Remote'.
 */
export const joined = (separator: string, ...pieces: (string | false | null | undefined)[]): string =>
  pieces.filter(Boolean).join(separator)

/** Leave takes the place of the other two marks. */
export function markersOf(
  { workingHours, absentUntil }: RosterMember,
  now: number,
  workNow: WorkLocation | null,
  offices: readonly WorkOffice[],
) {
  // Compared with `false` on purpose: a member without hours, or any result other than `false`,
  // doesn't count as off hours.
  const offHours = workingHours !== undefined && workingHoursAt(workingHours, now) === false
  // The result carries either `away` or `location`, never both, while `offHours` is given in both
  // cases.
  if (absentUntil && absenceAt(absentUntil, now))
    return { offHours, away: absentUntil, text: absenceLabel(absentUntil) }
  const text = joined(', ', offHours && workingHoursLabel(false), workNow && workPresenceLabel(workNow, offices))
  return { offHours, location: workNow, text }
}

export function rowTooltip(name: string, status: string, marker: string): string {
  // For the status 'Busy' and no marker the tooltip reads "Busy — view Ann's profile"; when both
  // pieces are empty, the sentence starts with "View" instead.
  const before = joined(' — ', isolate(status), marker)
  return `${before ? `${before} — view` : 'View'} ${isolate(name)}'s profile`
}

export interface Actor extends Pick<ChannelPermFlags, 'canManageRoles' | 'canKick' | 'canBan'> {
  selfId: string
  scope: GrantScope
}

/** The owner outranks everyone else, and nobody outranks the owner or themselves. */
export function powersOver(member: RosterMember, { selfId, scope, canManageRoles, canKick, canBan }: Actor) {
  const isSelf = member.userId === selfId
  // Rank is not even asked about for one's own row, which rules out kicking, banning or managing
  // oneself whatever the scope would answer. The three flags below need both the permission and
  // the higher rank, while a transfer depends on ownership alone.
  const outranks = !isSelf && scope.outranksMember(member)
  return {
    canSelfAssignRoles: isSelf && scope.isOwner,
    canManageRoles: canManageRoles && outranks,
    canKick: canKick && outranks,
    canBan: canBan && outranks,
    canTransfer: scope.isOwner && !isSelf,
  }
}

export type Powers = ReturnType<typeof powersOver>
