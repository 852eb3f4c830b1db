import type { Parent, RootContent, Text } from 'mdast'
import { splitEmoji } from './sequences.ts'

export const EMOJI_CLASS = 'md-emoji'

/** The renderer draws it as a span that holds the emoji. */
export const emojiSpan = (emoji: string) => ({
  type: 'text' as const,
  value: emoji,
  data: { hName: 'span', hProperties: { className: [EMOJI_CLASS] } },
})

function markedPieces(node: Text): Text[] {
  const pieces = splitEmoji(node.value)
  if (!pieces.some(({ isEmoji }) => isEmoji)) return [node]
  return pieces.map(({ text, isEmoji }) => (isEmoji ? emojiSpan(text) : { type: 'text', value: text }))
}

function markEmoji(parent: Parent): void {
  parent.children = parent.children.flatMap((node): RootContent[] => {
    if ('children' in node) markEmoji(node)
    return node.type === 'text' ? markedPieces(node) : [node]
  })
}

/** The last step over a body's markdown tree. Code is no text node, so its emoji stay characters. */
export const remarkTwemoji = () => markEmoji
