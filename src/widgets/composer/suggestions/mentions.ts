import type { MentionIsland } from '../model/islands.ts'
import type { MentionCandidate } from '../types.ts'

const QUERY_MAX = 32
const MENTION_LIMIT = 8
/** A query may hold spaces, as names do. */
const MENTION_RE = new RegExp(`(?:^|\\s)@([^@\\n]{0,${QUERY_MAX}})$`)

/** The name being typed before the caret. `start` is the offset of its at sign. */
export function detectMentionQuery(text: string, caret: number, islands: readonly MentionIsland[]) {
  // Two characters more than a query with its at sign, so that the cut can't pass for the start of the text.
  const query = MENTION_RE.exec(text.slice(Math.max(0, caret - QUERY_MAX - 3), caret))?.[1]
  if (query === undefined) return null
  const start = caret - query.length - 1
  return islands.some((island) => island.start <= start && start < island.end) ? null : { query, start }
}

const collator = new Intl.Collator()
const byName = (a: MentionCandidate, b: MentionCandidate) => collator.compare(a.name, b.name)

export function searchMentions(candidates: readonly MentionCandidate[], typed: string, limit = MENTION_LIMIT) {
  if (!typed) return candidates.toSorted(byName).slice(0, limit)
  if (!typed.trim()) return []
  const query = typed.toLowerCase()
  const scoreOf = ({ name }: MentionCandidate) => (name.toLowerCase().startsWith(query) ? 0 : 1)
  return candidates
    .filter(({ name }) => name.toLowerCase().includes(query))
    .sort((a, b) => scoreOf(a) - scoreOf(b) || a.name.length - b.name.length || byName(a, b))
    .slice(0, limit)
}
