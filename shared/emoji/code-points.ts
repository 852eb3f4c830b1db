// Whether a body is emoji alone, and how large it is drawn. The phone client follows the same rules.
import { DICE_KIND_EMOJI } from './dice.ts'
import { FIRST_CODE_POINTS } from './tables.generated.js'

/** The most emoji that a body may hold and still be drawn large. */
export const JUMBO_MAX = 8

export const ZWJ = '\u200d'

const ZWJ_CP = 0x200d
const TEXT_SELECTOR_CP = 0xfe0e
const EMOJI_SELECTOR_CP = 0xfe0f
const KEYCAP_CP = 0x20e3
/** Below it stand digits and signs, which are emoji only with a selector or keycap after them. */
const FIRST_PLAIN_BASE_CP = 0x2000

const codePointOf = (char: string) => char.codePointAt(0) ?? 0
const isRegionalIndicatorCp = (cp: number) => cp >= 0x1f1e6 && cp <= 0x1f1ff

const JOINER_CP = new Set([ZWJ_CP, TEXT_SELECTOR_CP, EMOJI_SELECTOR_CP, KEYCAP_CP])
const WHITESPACE_CP = new Set([0x20, 0x09, 0x0a, 0x0d, 0xa0, 0x200b])
const HAIR_COMPONENT_CP = new Set([0x1f9b0, 0x1f9b1, 0x1f9b2, 0x1f9b3])

const FIRST_CP = [...FIRST_CODE_POINTS, ...Object.values(DICE_KIND_EMOJI)].map(codePointOf)
const EMOJI_BASE_CP = new Set(FIRST_CP.filter((cp) => cp >= FIRST_PLAIN_BASE_CP && !isRegionalIndicatorCp(cp)))
const AMBIGUOUS_BASE_CP = new Set(FIRST_CP.filter((cp) => cp < FIRST_PLAIN_BASE_CP))

/** What belongs to the emoji before it: joiner, selectors, keycap, skin tones and the tags of a flag. */
const isEmojiJoinerCp = (cp: number): boolean =>
  JOINER_CP.has(cp) || (cp >= 0x1f3fb && cp <= 0x1f3ff) || (cp >= 0xe0020 && cp <= 0xe007f)

const isWhitespaceCp = (cp: number): boolean => WHITESPACE_CP.has(cp)

const isQualifierCp = (cp: number) => cp === EMOJI_SELECTOR_CP || cp === KEYCAP_CP

/** How many emoji the text holds if it holds nothing else but white space, and at most `max` of them. Else 0. */
export function emojiOnlyCount(text: string, max = 30): number {
  let count = 0
  let previous = 0
  /** What the next code point must be, to complete a flag or a keycap. */
  let completes: ((cp: number) => boolean) | undefined

  for (const char of text) {
    const cp = codePointOf(char)
    if (completes) {
      if (!completes(cp)) return 0
      completes = undefined
      count++
    } else if (isRegionalIndicatorCp(cp)) completes = isRegionalIndicatorCp
    else if (AMBIGUOUS_BASE_CP.has(cp)) completes = isQualifierCp
    else if (EMOJI_BASE_CP.has(cp)) count += previous === ZWJ_CP ? 0 : 1
    else if (!isWhitespaceCp(cp) && !isEmojiJoinerCp(cp) && !(HAIR_COMPONENT_CP.has(cp) && previous === ZWJ_CP))
      return 0

    if (count > max) return 0
    previous = cp
  }
  return completes ? 0 : count
}

export type JumboTier = 'lg' | 'md' | 'sm'

export function jumboTier(count: number): JumboTier {
  if (count <= 3) return 'lg'
  return count <= 6 ? 'md' : 'sm'
}
