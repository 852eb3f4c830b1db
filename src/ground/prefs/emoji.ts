import { SK } from './keys.ts'
import { between, mapOf, recordOf } from './readers.ts'
import { readStored, readText, writeStored, writeText } from './storage.ts'

/** The modifiers by index; the first is the emoji without one. */
export const SKIN_TONES = ['', '\u{1f3fb}', '\u{1f3fc}', '\u{1f3fd}', '\u{1f3fe}', '\u{1f3ff}'] as const
export const DEFAULT_SKIN_TONE = 0
export const EMOJI_FREQ_MAX = 100

export const asSkinTone = (value: unknown): number =>
  typeof value === 'number' && Object.hasOwn(SKIN_TONES, value) ? value : DEFAULT_SKIN_TONE

export const emojiSkinTone = () => asSkinTone(Number.parseInt(readText(SK.emojiSkinTone) ?? '', 10))
export const setEmojiSkinTone = (index: number) => writeText(SK.emojiSkinTone, String(asSkinTone(index)))

/** A modifier takes the place of the selector that a base drawn as text by default needs; that one comes back. */
export const stripSkinTone = (emoji: string): string =>
  emoji.replace(/(\p{Emoji_Modifier_Base})\p{Emoji_Modifier}/gu, (_, base: string) =>
    /\p{Emoji_Presentation}/u.test(base) ? base : `${base}\ufe0f`,
  )

export interface EmojiUsage {
  n: number
  last: number
}

const count = between(0, Number.MAX_SAFE_INTEGER, 0)

export const loadEmojiFreq = () => readStored(SK.emojiFreq, mapOf(recordOf<EmojiUsage>({ n: count, last: count })))

const mostUsed = (usage: Record<string, EmojiUsage>, limit: number) =>
  Object.entries(usage)
    .sort(([, a], [, b]) => b.n - a.n || b.last - a.last)
    .slice(0, limit)

export const topEmoji = (limit: number): string[] => mostUsed(loadEmojiFreq(), limit).map(([emoji]) => emoji)

export function bumpEmojiUsage(emoji: string, now = Date.now()): void {
  const base = stripSkinTone(emoji)
  const usage = loadEmojiFreq()
  usage[base] = { n: (usage[base]?.n ?? 0) + 1, last: now }
  writeStored(SK.emojiFreq, Object.fromEntries(mostUsed(usage, EMOJI_FREQ_MAX)))
}
