// Large: import it only from code that loads on first use.
import { GENERATED_EMOJI } from './catalogue.generated.js'

export interface EmojiEntry {
  /** Without a skin tone. */
  char: string
  /** In lower case; the first is the one that is shown. */
  names: readonly [string, ...string[]]
  keywords?: readonly string[]
}

/** `source` is the category's name in the generated rows. */
const CATEGORIES = [
  { source: 'Smileys & Emotion', label: 'Smileys & emotion', icon: '😀' },
  { source: 'People & Body', label: 'People & body', icon: '👋' },
  { source: 'Animals & Nature', label: 'Animals & nature', icon: '🐻' },
  { source: 'Food & Drink', label: 'Food & drink', icon: '🍔' },
  { source: 'Travel & Places', label: 'Travel & places', icon: '🚗' },
  { source: 'Activities', label: 'Activities', icon: '🏀' },
  { source: 'Objects', label: 'Objects', icon: '💡' },
  { source: 'Symbols', label: 'Symbols', icon: '🔣' },
  { source: 'Flags', label: 'Flags', icon: '🚩' },
]

export const RECENT_ICON = '🕘'
export const EMOJI_GROUPS: readonly string[] = CATEGORIES.map(({ label }) => label)
export const EMOJI_GROUP_ICONS: readonly string[] = CATEGORIES.map(({ icon }) => icon)

export const EMOJIS_BY_GROUP: readonly (readonly EmojiEntry[])[] = CATEGORIES.map(({ source }) =>
  GENERATED_EMOJI.filter(([, category]) => category === source).map(([char, , names, keywords]) => ({
    char,
    names,
    keywords,
  })),
)

export const EMOJIS: readonly EmojiEntry[] = EMOJIS_BY_GROUP.flat()
export const EMOJI_BY_CHAR: ReadonlyMap<string, EmojiEntry> = new Map(EMOJIS.map((entry) => [entry.char, entry]))
