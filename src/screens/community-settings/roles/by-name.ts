/*
 * Sorts members by display name and picks out those who hold a role; case and accents make no
 * difference, so "Zoe" equals "zoë".
 */
import type { Roster, RosterMember } from '../../../domains/communities/index.ts'

const collator = new Intl.Collator(undefined, { sensitivity: 'base' })

export const byName = (a: RosterMember, b: RosterMember): number => collator.compare(a.displayName, b.displayName)

export const holdersOf = (roster: Roster, roleId: string): RosterMember[] =>
  Object.values(roster)
    .filter(({ roleIds }) => roleIds.includes(roleId))
    .sort(byName)
