// The lists for the word under the caret: emoji after a colon, people and bots after an at sign.
import { detectEmojiQuery, type EmojiQuery } from '../../../../shared/emoji/shortcode.ts'
import { applySkinTone } from '../../../../shared/emoji/skin-tones.ts'
import { inFencedBlock, type MarkupSelection } from '../../../domains/markup/index.ts'
import { bumpEmojiUsage, emojiSkinTone } from '../../../ground/prefs/index.ts'
import type { Field } from '../field.ts'
import { $currentIslands } from '../model/document.ts'
import type { MentionIsland } from '../model/islands.ts'
import type { MentionCandidate } from '../types.ts'
import type { SuggestionList } from './list.ts'
import { detectMentionQuery, searchMentions } from './mentions.ts'

const EMOJI_AUTO_LIMIT = 8
const NO_QUERIES = { emoji: null, mention: null }

let catalogue: typeof import('../../../../shared/emoji/search.ts') | undefined

async function loadCatalogue() {
  catalogue = await import('../../../../shared/emoji/search.ts')
}

interface WordListOptions {
  field: Field
  candidates(): readonly MentionCandidate[]
  /** The emoji have arrived, so there may be a list now. */
  onLoaded(): void
}

export function createWordLists({ field, candidates, onLoaded }: WordListOptions) {
  /** Where the query starts whose list was closed with Escape. */
  const dismissedAt: { emoji?: number; mention?: number } = {}

  function queriesAt({ text, start: caret, end }: MarkupSelection) {
    if (caret !== end) return NO_QUERIES
    const emoji = detectEmojiQuery(text, caret)
    // Already at the colon, so that the catalogue is there when two letters are.
    if (!catalogue && (emoji || text[caret - 1] === ':')) {
      loadCatalogue().then(onLoaded, (error) => console.error('[composer]', error))
    }
    const mayMention = candidates().length > 0 && detectMentionQuery(text, caret, [])
    const mention = mayMention ? detectMentionQuery(text, caret, field.read($currentIslands)) : null
    return (emoji || mention) && !inFencedBlock(text, caret) ? { emoji, mention } : NO_QUERIES
  }

  function complete({ text, end }: MarkupSelection, start: number, word: string, islands?: MentionIsland[]) {
    const head = `${text.slice(0, start)}${word} `
    field.replace(head + text.slice(end), head.length, islands)
  }

  function emojiList(selection: MarkupSelection, { query, start }: EmojiQuery): SuggestionList | null {
    const found = start === dismissedAt.emoji ? [] : (catalogue?.searchEmoji(query, EMOJI_AUTO_LIMIT) ?? [])
    if (found.length === 0) return null
    const tone = emojiSkinTone()
    const rows = found.map((entry) => ({ ...entry, char: applySkinTone(entry.char, tone) }))
    return {
      kind: 'emoji',
      label: 'Emoji suggestions',
      rows,
      pick(index) {
        const char = rows[index]?.char
        if (!char) return
        complete(selection, start, char)
        bumpEmojiUsage(char)
      },
      dismiss() {
        dismissedAt.emoji = start
      },
    }
  }

  function mentionList(selection: MarkupSelection, query: string, start: number): SuggestionList | null {
    const rows = start === dismissedAt.mention ? [] : searchMentions(candidates(), query)
    if (rows.length === 0) return null
    return {
      kind: 'mentions',
      label: 'Mention suggestions',
      rows,
      pick(index) {
        const row = rows[index]
        if (!row) return
        const { name, userId, kind } = row
        complete(selection, start, `@${name}`, [{ start, end: start + 1 + name.length, name, userId, kind }])
      },
      dismiss() {
        dismissedAt.mention = start
      },
    }
  }

  /** The list for this selection. `null` stands for a selection at which another list is open. */
  return function listAt(selection: MarkupSelection | null): SuggestionList | null {
    const { emoji, mention } = selection ? queriesAt(selection) : NO_QUERIES
    if (!emoji) dismissedAt.emoji = undefined
    if (!mention) dismissedAt.mention = undefined
    if (!selection) return null
    return (emoji && emojiList(selection, emoji)) ?? (mention && mentionList(selection, mention.query, mention.start))
  }
}
