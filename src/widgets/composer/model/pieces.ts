// From the composer's text to the pieces that draw it. The markers stay in the text: what is typed is what is sent.
import { splitEmoji } from '../../../../shared/emoji/sequences.ts'
import type { MentionIsland } from './islands.ts'

const FMT = ['bold', 'italic', 'underline', 'strikethrough', 'code'] as const

/** A run has one style at most. */
export type RunStyle = (typeof FMT)[number] | 'spoiler' | 'plain'

interface StyledToken {
  text: string
  style: RunStyle
}

export type DesiredPiece =
  | ({ kind: 'text' } & StyledToken)
  | { kind: 'emoji'; char: string }
  | { kind: 'mention'; name: string; userId: string; targetKind?: 'bot' }
  | { kind: 'br' }

const FENCE_RE = /(```[\s\S]*?(?:```|$))/
const INLINE_RE =
  /(\*\*[^*\n]+\*\*|__[^_\n]+__|~~[^~\n]+~~|`[^`\n]+`|\|\|[^\n]+?\|\||\*[^*\s][^*\n]*\*|_[^_\s][^_\n]*_)/

const STYLE_BY_MARKER = [
  ['**', 'bold'],
  ['__', 'underline'],
  ['~~', 'strikethrough'],
  ['`', 'code'],
  ['||', 'spoiler'],
] as const

const tokenFor = (text: string): StyledToken => ({
  text,
  style: STYLE_BY_MARKER.find(([marker]) => text.startsWith(marker))?.[1] ?? 'italic',
})

/** `split` puts what its pattern captured at the odd places. */
const isMatch = (at: number) => at % 2 === 1

const inlineTokens = (text: string): StyledToken[] =>
  text.split(INLINE_RE).map((part, at) => (isMatch(at) ? tokenFor(part) : { text: part, style: 'plain' }))

function mergeAdjacent(tokens: readonly StyledToken[]): StyledToken[] {
  const merged: StyledToken[] = []
  for (const token of tokens) {
    const last = merged.at(-1)
    if (last?.style === token.style) last.text += token.text
    else if (token.text) merged.push(token)
  }
  return merged
}

const tokenize = (text: string): StyledToken[] =>
  mergeAdjacent(text.split(FENCE_RE).flatMap((part, at) => (isMatch(at) ? tokenFor(part) : inlineTokens(part))))

function pushPiece(pieces: DesiredPiece[], line: string, style: RunStyle) {
  for (const { text, isEmoji } of style === 'code' ? [{ text: line, isEmoji: false }] : splitEmoji(line)) {
    pieces.push(isEmoji ? { kind: 'emoji', char: text } : { kind: 'text', text, style })
  }
}

function buildDesired(tokens: readonly StyledToken[]): DesiredPiece[] {
  const pieces: DesiredPiece[] = []
  for (const { text, style } of tokens) {
    text.split('\n').forEach((line, at) => {
      if (at > 0) pieces.push({ kind: 'br' })
      if (line) pushPiece(pieces, line, style)
    })
  }
  return pieces
}

/** Markers never pair across a pill. An island that overlaps another, or doesn't read "@name", stays plain text. */
export function buildDesiredWithIslands(text: string, islands: readonly MentionIsland[]): DesiredPiece[] {
  const stretches: DesiredPiece[][] = []
  let from = 0
  for (const { start, end, name, userId, kind } of islands.toSorted((a, b) => a.start - b.start)) {
    if (start < from || end > text.length || text.slice(start, end) !== `@${name}`) continue
    stretches.push(buildDesired(tokenize(text.slice(from, start))), [
      { kind: 'mention', name, userId, targetKind: kind },
    ])
    from = end
  }
  return stretches.flat().concat(buildDesired(tokenize(text.slice(from))))
}
