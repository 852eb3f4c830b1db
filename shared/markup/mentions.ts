/*
 * Finds the places where a text mentions known entries by at sign and name, and tells whether two
 * mention lists amount to the same set. The search runs left to right over plain text, so the
 * spans come out ascending and without overlap, while the comparison reduces both lists to keys.
 */
import type { MentionEntry } from '../frames/index.ts'

interface MentionSpan {
  /** The index of the at sign. */
  start: number
  end: number
  entry: MentionEntry
}

const WORD_CHAR = /[\p{L}\p{N}_]/u

/** Where a text names the entries. Of two names that fit, the longer wins. */
export function findMentionSpans(value: string, mentions: readonly MentionEntry[]): MentionSpan[] {
  // An empty name would fit behind a bare at sign, so it goes first. The filter also makes a new
  // array, which keeps the sort off the caller's list.
  const longestFirst = mentions.filter(({ name }) => name).sort((a, b) => b.name.length - a.name.length)
  const isWordAt = (index: number) => WORD_CHAR.test(value.charAt(index))
  const namedAt = (index: number) =>
    longestFirst.find(({ name }) => value.startsWith(name, index) && !isWordAt(index + name.length))

  const spans: MentionSpan[] = []
  for (let start = value.indexOf('@'); start >= 0; ) {
    // In "me@Anna" the "e" before the sign rules the mention out. At index 0, charAt(-1) gives an
    // empty string, which is no word character, so a mention may open the text.
    const entry = isWordAt(start - 1) ? undefined : namedAt(start + 1)
    const end = start + 1 + (entry?.name.length ?? 0)
    if (entry) spans.push({ start, end, entry })
    start = value.indexOf('@', end)
  }
  return spans
}

const keysOf = (mentions: readonly MentionEntry[] = []) =>
  new Set(mentions.map(({ kind, userId, name }) => `${kind === 'bot' ? 'bot' : 'user'}:${userId}|${name}`))

/** Order and repeats don't count. */
export function sameMentions(one?: readonly MentionEntry[], other?: readonly MentionEntry[]): boolean {
  const [keys, otherKeys] = [keysOf(one), keysOf(other)]
  return keys.size === otherKeys.size && [...keys].every((key) => otherKeys.has(key))
}
