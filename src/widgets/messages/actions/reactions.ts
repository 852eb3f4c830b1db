/*
 * Supplies the quick emoji in a chosen skin tone, and counts a message's reactions into one chip
 * per emoji, in the order of that same list.
 */
import { applySkinTone, stripSkinTone } from '../../../../shared/emoji/skin-tones.ts'
import type { Reaction } from '../../../../shared/frames/index.ts'

const REACTION_EMOJIS = ['👍', '❤️', '😂', '🎉', '👏', '😮', '🔥', '😢']

export const quickReactions = (tone: number): string[] => REACTION_EMOJIS.map((emoji) => applySkinTone(emoji, tone))

export interface ReactionChip {
  emoji: string
  count: number
  mine: boolean
}

function positionOf({ emoji }: ReactionChip): number {
  // The tone is stripped only to find the place: 👍 and 👍🏽 both get 0, yet remain two chips. An
  // emoji outside the list gets 8.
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
  // The sort is stable, so chips of equal position keep the order in which the map first met them.
  return [...chips.values()].sort((a, b) => positionOf(a) - positionOf(b))
}
