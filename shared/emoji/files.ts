// The names of an emoji's picture and animation, and where a single play of the animation stops.
import { isRecord } from '../json.ts'
import { ZWJ } from './code-points.ts'
import { ANIMATED_NAMES } from './tables.generated.js'

/** A rest point earlier than this would cut the play off before it is seen. */
const REST_MIN_SECONDS = 0.4
const DEFAULT_FRAME_RATE = 60

export const ANIMATED_EMOJI: ReadonlySet<string> = new Set(ANIMATED_NAMES)

const toCodePoint = (text: string): string => [...text].map((char) => char.codePointAt(0)?.toString(16)).join('-')

export const twemojiFilename = (emoji: string): string =>
  toCodePoint(emoji.includes(ZWJ) ? emoji : emoji.replaceAll('\ufe0f', ''))

export const hasAnimatedEmoji = (emoji: string): boolean => ANIMATED_EMOJI.has(twemojiFilename(emoji))

const positiveOr = (value: unknown, fallback: number) => (typeof value === 'number' && value > 0 ? value : fallback)

const isRestMarker = ({ cm }: Record<string, unknown>) => typeof cm === 'string' && cm.trim().toLowerCase() === 'rest'

/** The frame at which a single play stops, or 0 to play to the end. */
export function animatedEmojiStopFrame(animation: unknown): number {
  if (!isRecord(animation) || !Array.isArray(animation.markers)) return 0
  const rest = positiveOr(animation.markers.filter(isRecord).find(isRestMarker)?.tm, 0)
  const seconds = rest / positiveOr(animation.fr, DEFAULT_FRAME_RATE)
  return seconds >= REST_MIN_SECONDS && rest < positiveOr(animation.op, Number.POSITIVE_INFINITY) ? rest : 0
}
