// How much of its markup a body gets. Drawing can't be handed to a worker, so its work is bounded instead.
import type { Nodes, Root } from 'mdast'
import { splitEmoji } from '../../../../shared/emoji/sequences.ts'
import type { MentionEntry } from '../../../../shared/frames/index.ts'
import { SPOILER_MARKER } from '../../../../shared/markup/dialect.ts'
import { findMentionSpans } from '../../../../shared/markup/mentions.ts'
import { walk } from '../../../../shared/markup/tree.ts'

/** A richly formatted document of the greatest length weighs about 2500. */
const MAX_ELEMENTS = 4000
const MAX_EMOJI_PICTURES = 300
const MAX_COLOURED_CHARS = 6000
/** In elements, where it isn't one: a code block is measured and has buttons, and lists nest. */
const WEIGHT: Partial<Record<Nodes['type'], number>> = { text: 0, code: 15, list: 4 }

export function affordable(tree: Root, body: string, mentions: readonly MentionEntry[] = []) {
  let elements = body.split(SPOILER_MARKER).length + findMentionSpans(body, mentions).length
  let codeChars = 0
  walk(tree, undefined, (node) => {
    elements += WEIGHT[node.type] ?? 1
    if (node.type === 'code' && node.lang) codeChars += node.value.length
  })
  return {
    markup: elements <= MAX_ELEMENTS,
    colours: codeChars <= MAX_COLOURED_CHARS,
    emojiPictures:
      body.length <= MAX_EMOJI_PICTURES ||
      splitEmoji(body).filter(({ isEmoji }) => isEmoji).length <= MAX_EMOJI_PICTURES,
  }
}
