import type { Reaction } from '../../../shared/frames/index.ts'
import { stripSkinTone } from '../../ground/prefs/index.ts'

export const REACTION_EMOJIS = ['👍', '❤️', '😂', '🎉', '👏', '😮', '🔥', '😢']

export interface ReactionChip {
  emoji: string
  count: number
  mine: boolean
}

/** A row's reactions, and the way to add or take back one's own. */
export interface RowReactions {
  chips: readonly ReactionChip[]
  isMine(emoji: string): boolean
  toggle(emoji: string): void
}

function positionOf({ emoji }: ReactionChip): number {
  const index = REACTION_EMOJIS.indexOf(stripSkinTone(emoji))
  return index < 0 ? REACTION_EMOJIS.length : index
}

/** The quick reactions in their own order, then all others as they were first used. */
export function tallyReactions(reactions: readonly Reaction[] | undefined, selfId: string): ReactionChip[] {
  const chips = new Map<string, ReactionChip>()
  for (const { emoji, userId } of reactions ?? []) {
    const { count = 0, mine = false } = chips.get(emoji) ?? {}
    chips.set(emoji, { emoji, count: count + 1, mine: mine || userId === selfId })
  }
  return [...chips.values()].sort((a, b) => positionOf(a) - positionOf(b))
}
