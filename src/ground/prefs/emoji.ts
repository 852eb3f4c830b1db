import { asSkinTone, stripSkinTone } from '../../../shared/emoji/skin-tones.ts'
import { SK } from './keys.ts'
import { between, mapOf, recordOf } from './readers.ts'
import { readStored, readText, writeStored, writeText } from './storage.ts'

export const EMOJI_FREQ_MAX = 2500 // more than there are emoji, or a full table would never take another

export const emojiSkinTone = () => asSkinTone(Number.parseInt(readText(SK.emojiSkinTone) ?? '', 10))
export const setEmojiSkinTone = (index: number) => writeText(SK.emojiSkinTone, String(asSkinTone(index)))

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
