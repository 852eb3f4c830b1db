import {
  EMOJI_BY_CHAR,
  EMOJI_GROUP_ICONS,
  EMOJI_GROUPS,
  EMOJIS_BY_GROUP,
  RECENT_ICON,
} from '../../../../shared/emoji/catalogue.ts'
import { searchEmoji } from '../../../../shared/emoji/search.ts'
import { topEmoji } from '../../../ground/prefs/index.ts'
import type { Section } from './layout.ts'

const RECENT_LIMIT = 40
const SEARCH_LIMIT = 160
// A category's key is its index.
const RECENT_GROUP = -1
const SEARCH_GROUP = -2

const CATEGORIES: Section[] = EMOJI_GROUPS.map((label, key) => ({ key, label, items: EMOJIS_BY_GROUP[key] ?? [] }))

export function loadSections(): Section[] {
  const items = topEmoji(RECENT_LIMIT).flatMap((char) => EMOJI_BY_CHAR.get(char) ?? [])
  return items.length > 0 ? [{ key: RECENT_GROUP, label: 'Frequently used', items }, ...CATEGORIES] : CATEGORIES
}

/** One section of results, or none when nothing is found. */
export function searchSections(query: string): Section[] {
  const items = searchEmoji(query, SEARCH_LIMIT)
  return items.length > 0 ? [{ key: SEARCH_GROUP, label: `Results for “${query}”`, items }] : []
}

export const iconOf = ({ key }: Section): string => EMOJI_GROUP_ICONS[key] ?? RECENT_ICON
