import { EMOJIS, type EmojiEntry } from './catalogue.ts'

// Lower ranks first.
const SCORE_NAME_PREFIX = 0
const SCORE_NAME_SUBSTR = 1
const SCORE_KEYWORD_PREFIX = 2
const SCORE_KEYWORD_SUBSTR = 3

interface Match {
  entry: EmojiEntry
  score: number
  /** Of the term that matched. */
  length: number
}

const byFit = (a: Match, b: Match) => a.score - b.score || a.length - b.length

/** The entry's best match for a lower-case query. */
export function scoreEntry(entry: EmojiEntry, query: string): Match | undefined {
  const matchesIn = (terms: readonly string[], prefixScore: number, substringScore: number) =>
    terms
      .filter((term) => term.includes(query))
      .map((term) => ({ entry, score: term.startsWith(query) ? prefixScore : substringScore, length: term.length }))
  return [
    ...matchesIn(entry.names, SCORE_NAME_PREFIX, SCORE_NAME_SUBSTR),
    ...matchesIn(entry.keywords ?? [], SCORE_KEYWORD_PREFIX, SCORE_KEYWORD_SUBSTR),
  ].sort(byFit)[0]
}

/** Best first; equals keep the catalogue's order. */
export function searchEmoji(text: string, limit = 8): EmojiEntry[] {
  const query = text.trim().toLowerCase()
  if (!query) return []
  return EMOJIS.flatMap((entry) => scoreEntry(entry, query) ?? [])
    .sort((a, b) => byFit(a, b) || a.entry.names[0].length - b.entry.names[0].length)
    .slice(0, limit)
    .map(({ entry }) => entry)
}
