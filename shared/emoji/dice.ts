// The six games of chance. Only the service rolls; a client draws the result.

export const DICE_KIND_EMOJI = {
  die: '🎲',
  dart: '🎯',
  bowl: '🎳',
  basketball: '🏀',
  soccer: '⚽',
  slot: '🎰',
} as const

export type DiceKind = keyof typeof DICE_KIND_EMOJI

/** What a message carries. The kind may be one that only a newer client knows. */
export interface DiceResult {
  kind: string
  value: number
}

/** A roll is a whole number from 1 to this, each as likely as the others. */
export const DICE_MAX: Record<DiceKind, number> = { die: 6, dart: 6, bowl: 6, basketball: 5, soccer: 5, slot: 64 }

export const isDiceKind = (kind: string): kind is DiceKind => Object.hasOwn(DICE_KIND_EMOJI, kind)

const DICE_KINDS = Object.keys(DICE_KIND_EMOJI).filter(isDiceKind)

/** The game that a body asks for by being exactly its emoji. Some keyboards add the selector U+FE0F. */
export const diceKindOf = (body: string): DiceKind | undefined =>
  DICE_KINDS.find((kind) => body === DICE_KIND_EMOJI[kind] || body === `${DICE_KIND_EMOJI[kind]}\ufe0f`)
