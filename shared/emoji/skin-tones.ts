import { LIGHT_FORMS } from './tables.generated.js'

/** A tone is an index into this list. */
export const SKIN_TONES = ['Default', 'Light', 'Medium-light', 'Medium', 'Medium-dark', 'Dark'] as const
const DEFAULT_SKIN_TONE = 0
export const SKIN_TONE_SWATCH = '✋'

const MODIFIERS = ['\u{1f3fb}', '\u{1f3fc}', '\u{1f3fd}', '\u{1f3fe}', '\u{1f3ff}'] as const

/** Tones 1 to 5. Two people in one emoji get the same tone. */
const TONED_BY_BASE = new Map(
  LIGHT_FORMS.map(([base, light]) => [base, MODIFIERS.map((modifier) => light.replaceAll(MODIFIERS[0], modifier))]),
)
const BASE_BY_TONED = new Map([...TONED_BY_BASE].flatMap(([base, forms]) => forms.map((form) => [form, base])))

export const asSkinTone = (value: unknown): number =>
  typeof value === 'number' && Object.hasOwn(SKIN_TONES, value) ? value : DEFAULT_SKIN_TONE

export const stripSkinTone = (emoji: string): string => BASE_BY_TONED.get(emoji) ?? emoji

/** An emoji that takes no tone is returned as it is. */
export function applySkinTone(emoji: string, tone: number): string {
  const base = stripSkinTone(emoji)
  return TONED_BY_BASE.get(base)?.[tone - 1] ?? base
}
