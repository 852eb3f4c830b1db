// What each value of a game means.
import type { DiceKind } from '../../../../shared/emoji/dice.ts'

interface Outcome {
  text: string
  won: boolean
}

const win = (text: string): Outcome => ({ text, won: true })
const miss = (text: string): Outcome => ({ text, won: false })

export const scoresBasket = (value: number): boolean => value >= 4
export const scoresGoal = (value: number): boolean => value >= 3

/** In a box of 100 by 100, whose centre is the bull. */
export function dartHit(value: number) {
  const distance = ((6 - value) / 6) * 40
  const angle = (value * 137.5 * Math.PI) / 180
  return { x: 50 + distance * Math.cos(angle), y: 50 + distance * Math.sin(angle) }
}

// biome-ignore format: laid out as the pins stand
export const PIN_POS = [
  [50, 16],
  [42, 30], [58, 30],
  [34, 44], [50, 44], [66, 44],
  [26, 58], [42, 58], [58, 58], [74, 58],
] as const

const BOWL_PINS = [0, 3, 5, 7, 9, 10]
const PINS_FROM_BOWLER = PIN_POS.map(([, y], index) => ({ y, index })).sort((a, b) => b.y - a.y)

/** Indexes into `PIN_POS`. */
export const pinsDown = (value: number): number[] =>
  PINS_FROM_BOWLER.slice(0, BOWL_PINS[value - 1] ?? 0).map(({ index }) => index)

export const SLOT_GLYPHS = ['7\ufe0f\u20e3', '🍇', '🍋', '🔔'] as const
export const SLOT_SYMBOLS = SLOT_GLYPHS.length

/** The symbols on the reels, left to right. A value that no machine gives shows three different ones. */
export function decodeSlot(value: number): [number, number, number] {
  if (!Number.isInteger(value) || value < 1) return [1, 2, 3]
  const symbolOn = (reel: number) => Math.floor((value - 1) / SLOT_SYMBOLS ** reel) % SLOT_SYMBOLS
  return [symbolOn(0), symbolOn(1), symbolOn(2)]
}

export const winsSlot = (value: number): boolean => new Set(decodeSlot(value)).size === 1

const BOWL_OUTCOMES: Record<number, Outcome> = { 1: miss('Gutter'), 6: win('Strike!') }

export const OUTCOMES: Record<DiceKind, (value: number) => Outcome | undefined> = {
  die: () => undefined,
  dart: (value) => (value === 6 ? win('Bullseye!') : undefined),
  bowl: (value) => BOWL_OUTCOMES[value],
  basketball: (value) => (scoresBasket(value) ? win('Score!') : miss('Miss')),
  soccer: (value) => (scoresGoal(value) ? win('GOAL!') : miss('Saved!')),
  slot: (value) => (winsSlot(value) ? win(value === 1 || value === 64 ? 'JACKPOT!' : 'Winner!') : undefined),
}
