/*
 * Turns members and bots into one flat array of rows, with a heading row before each group that
 * has anyone in it. Members are dealt into one bucket per role, a plain bucket and an offline
 * bucket, and the buckets are then joined in that order. Dealing keeps the order of the input, so
 * the names are sorted beforehand, while bots are sorted here.
 */
import type { InstalledBotRecord, RoleRecord, RosterMember } from '../../../../shared/frames/index.ts'

/**
 * Built once and shared, since making a collator costs far more than comparing with it.
 */
const { compare } = new Intl.Collator()

/** The list is flat, so that it can be virtual, and a row that changes its section stays the same row. */
export type Entry =
  | { kind: 'heading'; key: string; title: string; count: number }
  | { kind: 'note'; key: string; text: string }
  | { kind: 'member'; key: string; member: RosterMember }
  | { kind: 'bot'; key: string; bot: InstalledBotRecord }

export const sortedByName = <Named extends { displayName: string }>(people: Iterable<Named>): Named[] =>
  [...people].sort((a, b) => compare(a.displayName, b.displayName))

/** Highest first, without @everyone. */
export const rolesByRankOf = (roles: readonly RoleRecord[]): RoleRecord[] =>
  roles.filter(({ managed }) => !managed).sort((a, b) => b.rank - a.rank)

/**
 * Only the name is lowered here, so a query with capitals in it would match nothing. An empty
 * query matches everyone.
 */
const matches = (name: string, query: string) => !query || name.toLowerCase().includes(query)

/**
 * An empty group gives no heading either. The count is of the rows left after the search, not of
 * the whole group.
 */
const section = (key: string, title: string, rows: Entry[]): Entry[] =>
  rows.length === 0 ? rows : [{ kind: 'heading', key, title, count: rows.length }, ...rows]

/** `members` come sorted, `query` in lower case. Whoever is here stands under the highest of their roles. */
export function memberEntries(
  members: readonly RosterMember[],
  rolesByRank: readonly RoleRecord[],
  query: string,
  presenceLive: boolean,
): Entry[] {
  const ofRoles = rolesByRank.map((role): { role: RoleRecord; rows: Entry[] } => ({ role, rows: [] }))
  const plain: Entry[] = []
  const offline: Entry[] = []
  const placeOf = new Map(rolesByRank.map(({ id }, place) => [id, place]))
  function rowsFor({ status, roleIds }: RosterMember) {
    // Without live presence an 'offline' status is not acted on, and the member is placed by role
    // like the rest.
    if (presenceLive && status === 'offline') return offline
    // Starts one past the last role, and the smallest place wins. With three roles, a member
    // holding places 2 and 0 goes to 0; one with no listed role stays at 3, finds no bucket there
    // and falls to `plain`. Role ids that aren't listed change nothing.
    let highest = ofRoles.length
    for (const id of roleIds) highest = Math.min(highest, placeOf.get(id) ?? highest)
    return ofRoles[highest]?.rows ?? plain
  }

  for (const member of members) {
    if (matches(member.displayName, query))
      rowsFor(member).push({ kind: 'member', key: `member:${member.userId}`, member })
  }
  return [
    ...ofRoles.flatMap(({ role, rows }) => section(`role:${role.id}`, role.name, rows)),
    ...section('members', 'Members', plain),
    ...section('offline', 'Offline', offline),
  ]
}

export function botEntries(bots: readonly InstalledBotRecord[], query: string): Entry[] {
  // `filter` has already made a new array, so sorting in place leaves the caller's `bots` as they
  // were.
  const listed = bots.filter(({ name }) => matches(name, query)).sort((a, b) => compare(a.name, b.name))
  return section(
    'bots',
    'Bots',
    listed.map((bot) => ({ kind: 'bot', key: `bot:${bot.botId}`, bot })),
  )
}
