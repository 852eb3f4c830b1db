import { type ByKey, patched, withKey, without } from '../state/records.ts'
import { keptIfEqual } from './identity.ts'
import { pruneWhere } from './prune.ts'

/** By conversation key; absent reads as 0. */
export type Counts = ByKey<number>

/** A conversation never counts more mentions than unread messages. */
export interface Badges {
  unread: Counts
  mentionUnread: Counts
}

/** The server's counts for one conversation. */
export interface ServerCounts {
  id: string
  unread?: number
  mentionUnread?: number
}

export const NO_BADGES: Badges = { unread: {}, mentionUnread: {} }

const countOf = (counts: Counts, key: string) => counts[key] ?? 0
const positiveCounts = (entries: (readonly [string, number])[]): Counts =>
  Object.fromEntries(entries.filter(([, count]) => count > 0))

export function clampMentionUnread(unread: Counts, mentions: Counts): Counts {
  const entries = Object.entries(mentions)
  if (entries.every(([key, count]) => count <= countOf(unread, key))) return mentions
  return positiveCounts(entries.map(([key, count]) => [key, Math.min(count, countOf(unread, key))]))
}

function withMentionCount(counts: Counts, key: string, count: number): Counts {
  if (count === countOf(counts, key)) return counts
  return count > 0 ? withKey(counts, key, count) : without(counts, key)
}

const lowerCount = (counts: Counts, key: string, count: number | undefined): Counts =>
  count !== undefined && count < countOf(counts, key) ? withMentionCount(counts, key, count) : counts

/** What a read on any device leaves; a server that sends no counts means "all read". */
function badgesAfterRead({ unread = 0, mentionUnread = unread }: Omit<ServerCounts, 'id'>) {
  return { unread, mention: Math.min(mentionUnread, unread) }
}

/** Forgets the read marks of conversations that the server still counts as unread, so that they are sent again. */
export const sentReadsToKeep = (marks: ByKey<number>, serverUnread: ReadonlySet<string>): ByKey<number> =>
  pruneWhere(marks, (key) => !serverUnread.has(key))

const withCounts = (badges: Badges, unread: Counts, mentions: Counts): Badges =>
  patched(badges, { unread, mentionUnread: clampMentionUnread(unread, mentions) })

export function oneMoreUnread(badges: Badges, key: string, mentionsMe: boolean): Badges {
  const raised = (counts: Counts) => withKey(counts, key, countOf(counts, key) + 1)
  return withCounts(badges, raised(badges.unread), mentionsMe ? raised(badges.mentionUnread) : badges.mentionUnread)
}

export function markedRead(badges: Badges, key: string): Badges {
  const zeroed = (counts: Counts) => (counts[key] ? withKey(counts, key, 0) : counts)
  return withCounts(badges, zeroed(badges.unread), zeroed(badges.mentionUnread))
}

export function readElsewhere(badges: Badges, read: ServerCounts): Badges {
  const { unread, mention } = badgesAfterRead(read)
  return withCounts(
    badges,
    lowerCount(badges.unread, read.id, unread),
    lowerCount(badges.mentionUnread, read.id, mention),
  )
}

export function mentionsRecounted(badges: Badges, key: string, count: number): Badges {
  const clamped = Math.min(count, countOf(badges.unread, key))
  return withCounts(badges, badges.unread, withMentionCount(badges.mentionUnread, key, clamped))
}

/** Conversations that aren't listed lose their counts. */
export function withServerCounts(badges: Badges, listed: readonly ServerCounts[]): Badges {
  const unread = positiveCounts(listed.map((counts) => [counts.id, counts.unread ?? 0]))
  const mentions = positiveCounts(listed.map((counts) => [counts.id, counts.mentionUnread ?? 0]))
  return patched(badges, {
    unread: keptIfEqual(badges.unread, unread),
    mentionUnread: keptIfEqual(badges.mentionUnread, clampMentionUnread(unread, mentions)),
  })
}

export const prunedBadges = (badges: Badges, keep: (key: string) => boolean): Badges =>
  withCounts(badges, pruneWhere(badges.unread, keep), pruneWhere(badges.mentionUnread, keep))
