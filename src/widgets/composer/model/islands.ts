import type { MentionEntry } from '../../../../shared/frames/index.ts'
import { findMentionSpans } from '../../../../shared/markup/mentions.ts'

/** Where a mention's pill stands in the text. */
export interface MentionIsland extends MentionEntry {
  start: number
  end: number
}

export const mentionKey = ({ kind, userId }: MentionEntry): string => `${kind ?? 'user'}:${userId}`

export const seedIslands = (text: string, seed: readonly MentionEntry[] = []): MentionIsland[] | undefined =>
  seed.length > 0 ? findMentionSpans(text, seed).map(({ start, end, entry }) => ({ ...entry, start, end })) : undefined

/** How many items at the start, and then at the end, two lists have in common. */
export function commonEnds<A, B>(a: ArrayLike<A>, b: ArrayLike<B>, same: (one: A, other: B) => boolean) {
  const shorter = Math.min(a.length, b.length)
  const sameAt = (inA: number, inB: number) => {
    const [one, other] = [a[inA], b[inB]]
    return one !== undefined && other !== undefined && same(one, other)
  }
  let head = 0
  while (head < shorter && sameAt(head, head)) head++
  let tail = 0
  while (head + tail < shorter && sameAt(a.length - 1 - tail, b.length - 1 - tail)) tail++
  return { head, tail }
}

/** Keeps the islands that lie before or after the changed stretch. */
export function mapIslandsThroughEdit(oldText: string, newText: string, islands: readonly MentionIsland[]) {
  if (islands.length === 0) return islands
  const { head, tail } = commonEnds(oldText, newText, Object.is)
  const shift = newText.length - oldText.length
  return islands.flatMap((island) => {
    if (island.end <= head) return island
    if (island.start < oldText.length - tail) return []
    return { ...island, start: island.start + shift, end: island.end + shift }
  })
}
